/** What the page reads aloud, and what of an utterance is only that, heard back: the rest is the pupil's. */
import { asksNothing } from './meaning'

interface Reading {
  words: string
  from: number
  until: number
}

/** A sound is so long on its way through loudspeaker, room and microphone. */
const ECHO_MS = 250
/** No turn lasts longer. */
const KEPT_MS = 600_000
/** No letter is read faster. */
const LETTER_MS = 60
/** Who begins just before the end doesn't talk over it. */
const OVERLAP_MS = 100

let readings: readonly Reading[] = []

/** A sentence begins to sound; call the answer when it ends. */
export function readingAloud(words: string): () => void {
  const from = performance.now()
  const reading = { words, from, until: Infinity }
  // Whoever begins has silenced the others.
  readings = [...readings.filter(({ until }) => until <= from && until > from - KEPT_MS), reading]
  return () => (reading.until = performance.now())
}

/** Whether somebody who began to speak then talked over a reading. */
export const wasReading = (time: number): boolean =>
  readings.some(({ from, until }) => from <= time && until > time + OVERLAP_MS)

/** Whether nothing was read yet that could come back to who began to speak then. */
export const isBeforeReadings = (time: number): boolean => readings.every(({ from }) => from > time + ECHO_MS)

/** The words whose echo may be in what was heard since then, and until `end`: nobody repeats what is still to come. */
export const readSince = (time: number, end = performance.now()): string =>
  readings
    .filter(({ until }) => until >= time)
    .map(({ words, from, until }) =>
      words.slice(0, Math.max(0, Math.ceil((Math.min(end, until) - from) / LETTER_MS))),
    )
    .join('')

/** Below it nothing is understood. */
const AUDIBLE = 0.008
/** Until it is known, an echo may be so loud. */
export const LOUDEST_ECHO = 0.08
/** Six seconds of readings, or at least one, tell how loud they come back: most moments are no louder. */
const MEASURED = 48
const KNOWN = 8
const MOST = 0.75
const REMEMBERED = 480
/** Who speaks up is louder than an echo by so much, which his first moments tell. */
const LOUDER = 1.4
const FIRST_MS = 300

/** Where a reading comes back, so many characters of it are misheard in a row. */
export const SCRAP = 2

interface Moment {
  at: number
  loudness: number
}

/** How loud the microphone of a call heard the last minute. */
let moments: readonly Moment[] = []

export function noteLoudness(loudness: number): void {
  const at = performance.now()
  moments = [...moments.slice(1 - REMEMBERED), { at, loudness }]
}

/** A call begins in silence, and maybe in another room. */
export function listenAnew(): void {
  readings = []
  moments = []
}

/** How loud readings came back before that time; unknown until one could be heard for a while. */
function echoBefore(time: number): number | undefined {
  const isEcho = (at: number) => readings.some(({ from, until }) => from + ECHO_MS <= at && at <= until)
  const echo = moments
    .filter(({ at }) => at < time && isEcho(at))
    .slice(-MEASURED)
    .map(({ loudness }) => loudness)
    .toSorted((a, b) => a - b)
  return echo.length >= KNOWN ? echo[Math.floor(echo.length * MOST)] : undefined
}

/** Whether a reading had been heard for a while by then. */
export const knowsEcho = (time: number): boolean => echoBefore(time) !== undefined

/** How loud somebody must be to be told from a reading, if there was one. */
export function voiceLevel(): number | undefined {
  const echo = echoBefore(performance.now())
  if (echo !== undefined) return echo * LOUDER
  return readings.some(({ until }) => until === Infinity) ? LOUDEST_ECHO : undefined
}

/** Whether it was surely the pupil who began to speak then, and no reading that comes back. */
export function isVoice(time: number): boolean {
  const level = (echoBefore(time) ?? Infinity) * LOUDER
  return moments.some(({ at, loudness }) => at >= time && at < time + FIRST_MS && loudness >= level)
}

/** So few characters of somebody who began to speak then may be a scrap of a reading, misheard. */
export const scrapSince = (time: number): number => (isVoice(time) ? 0 : knowsEcho(time) ? SCRAP : 1)

const DIGITS = '零一二三四五六七八九'
const soundsOf = (text: string) =>
  text
    .replace(/[^\p{L}\p{N}]/gu, '')
    .toLowerCase()
    .replace(/\d/g, (digit) => DIGITS[Number(digit)]!)

/** With how many sounds of a reading, be some of them misheard, an utterance begins. */
function echoIn(heard: string, read: string): number {
  let row = new Array<number>(read.length + 1).fill(0)
  let [best, length] = [0, 0]
  for (let i = 1; i <= heard.length; i++) {
    const next = [-i]
    for (let j = 1; j <= read.length; j++) {
      const isSame = heard[i - 1] === read[j - 1]
      const both = row[j - 1]! + (isSame ? 1 : -1)
      next[j] = Math.max(both, row[j]! - 3, next[j - 1]! - 3)
      // Its last sound may be misheard as well.
      if (isSame ? both > 0 && both >= best : j === read.length && both > 2 && both >= best - 1)
        [best, length] = [both, i]
    }
    row = next
  }
  return length
}

/** What the pupil said of an utterance that began and ended then. */
export function ownWords(heard: string, since: number, end?: number): string {
  const read = soundsOf(readSince(since, end))
  if (!read || (echoBefore(since) ?? AUDIBLE) < AUDIBLE) return heard
  const sounds = soundsOf(heard)
  const isOwn = isVoice(since) || isBeforeReadings(since)
  const echoOf = (text: string) => (isOwn ? 0 : echoIn(text, read))
  // Beneath a nod or a command the reading goes on for a sound or two.
  const word = [0, 1, 2]
    .map((more) => sounds.slice(0, sounds.length - more))
    .filter((text) => read.includes(sounds.slice(text.length)))
    .map((text) => text.slice(echoOf(text)))
    .find(asksNothing)
  if (word) return word === sounds ? heard : word
  let left = echoOf(sounds)
  return left ? [...heard].filter((char) => (left -= soundsOf(char).length) < 0).join('') : heard
}

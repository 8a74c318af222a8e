/** What the page reads aloud, and what of an utterance is only that, heard back: the rest is the pupil's. */
import { asksNothing } from './meaning'

interface Reading {
  words: string
  from: number
  until: number
}

/** On its way through loudspeaker, room and microphone a sound takes no longer. */
const ECHO_MS = 500
/** No turn lasts longer. */
const KEPT_MS = 600_000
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

/** The words whose echo may be in what was heard since then. */
export const readSince = (time: number): string =>
  readings
    .filter(({ until }) => until >= time)
    .map(({ words }) => words)
    .join('')

/** Below it nothing is understood. */
const AUDIBLE = 0.008
/** So many moments of a reading, about ten seconds, tell how loud it comes back. */
const MEASURED = 80
const KNOWN = 4
const REMEMBERED = 480
/** Who speaks over a reading is heard in so much of its end. */
const INTERRUPTING_MS = 700
/** Who speaks up is louder than an echo by so much, which his first moments tell. */
const LOUDER = 1.5
const FIRST_MS = 300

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

/** Only a reading can have been heard then. */
const isEcho = ({ at }: Moment) =>
  readings.some(({ from, until }) => from + ECHO_MS <= at && at <= until - INTERRUPTING_MS)

/** A call begins in silence, and maybe in another room. */
export function listenAnew(): void {
  readings = []
  moments = []
}

const loudest = (heard: readonly Moment[]) => Math.max(...heard.map(({ loudness }) => loudness))

/** How loud readings came back before that time; unknown until one could be heard for a while. */
function echoBefore(time: number): number | undefined {
  const echo = moments.filter((moment) => moment.at < time && isEcho(moment)).slice(-MEASURED)
  return echo.length >= KNOWN ? loudest(echo) : undefined
}

/** Whether a reading had been heard for a while by then. */
export const knowsEcho = (time: number): boolean => echoBefore(time) !== undefined

/** Whether it was surely the pupil who began to speak then, and no reading that comes back. */
export function isVoice(time: number): boolean {
  const first = moments.filter(({ at }) => at >= time && at < time + FIRST_MS)
  return loudest(first) >= (echoBefore(time) ?? Infinity) * LOUDER
}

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
      const both = row[j - 1]! + (heard[i - 1] === read[j - 1] ? 1 : -1)
      next[j] = Math.max(both, row[j]! - 3, next[j - 1]! - 3)
      if (heard[i - 1] === read[j - 1] && both > 0 && both >= best) [best, length] = [both, i]
    }
    row = next
  }
  return length
}

/** Nods and commands are shorter. */
const SHORT = 8

/** A nod or a command behind an echo, beneath which the reading goes on for a sound or two. */
function shortWordIn(heard: string, read: string, isEcho: (text: string) => boolean): string | undefined {
  for (const end of [0, 1, 2].map((more) => heard.length - more))
    for (let begin = end - 1; begin >= Math.max(0, end - SHORT); begin--) {
      const word = heard.slice(begin, end)
      // In its place the reading itself has the same word.
      const isRead = read.includes(heard.slice(Math.max(0, begin - 2), end))
      if (!isRead && asksNothing(word) && read.includes(heard.slice(end)) && isEcho(heard.slice(0, begin)))
        return word
    }
  return undefined
}

/** What the pupil said of an utterance that began then. */
export function ownWords(heard: string, since: number): string {
  const read = soundsOf(readSince(since))
  const sounds = soundsOf(heard)
  if (!read || !sounds || (echoBefore(since) ?? AUDIBLE) < AUDIBLE) return heard
  const echoOf = (text: string) => (isVoice(since) ? 0 : echoIn(text, read))
  const word = shortWordIn(sounds, read, (text) => echoOf(text) === text.length)
  if (word) return word === sounds ? heard : word
  let left = echoOf(sounds)
  return left ? [...heard].filter((char) => (left -= soundsOf(char).length) < 0).join('') : heard
}

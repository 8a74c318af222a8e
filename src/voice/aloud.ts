/** What the page has read aloud, for as long as a microphone may still hear it come back. */

interface Reading {
  words: string
  from: number
  until: number
  isWhole: boolean
}

/** On its way through loudspeaker, room and microphone a sound takes no longer. */
const ECHO_MS = 500
/** No turn lasts longer, and each is compared at its end once more. */
const KEPT_MS = 3_600_000
/** Who begins just before the end doesn't talk over it. */
const OVERLAP_MS = 100

let readings: readonly Reading[] = []

/** A sentence begins to sound; call the answer when it ends, with whether it was read whole. */
export function readingAloud(words: string): (isWhole: boolean) => void {
  const from = performance.now()
  const reading = { words, from, until: Infinity, isWhole: false }
  // Whoever begins has silenced the others.
  const ended = readings.filter(({ until }) => until <= from && until > from - KEPT_MS)
  readings = [...ended, reading]
  return (isWhole) => Object.assign(reading, { until: performance.now(), isWhole })
}

/** Nobody reads a character or a letter in less. */
const [CHARACTER_MS, LETTER_MS] = [120, 40]

/** What was said of a sentence until it broke off. */
function spoken({ words, from, until, isWhole }: Reading): string {
  let left = isWhole || until === Infinity ? Infinity : until - from
  return [...words].filter((char) => (left -= /[a-z\s]/i.test(char) ? LETTER_MS : CHARACTER_MS) > 0).join('')
}

/** The words whose echo may be in what was heard since then. */
export const readSince = (time: number): string =>
  readings
    .filter(({ until }) => until + ECHO_MS >= time)
    .map(spoken)
    .join('')

/** Whether somebody who began to speak then talked over a reading. */
export const wasReading = (time: number): boolean =>
  readings.some(({ from, until }) => from <= time && until > time + OVERLAP_MS)

/** How loud the microphone of a call heard a moment, in which a reading may have come back. */
interface Moment {
  at: number
  loudness: number
  isEcho: boolean
}

const REMEMBERED_MS = 60_000
/** So much of a reading tells how loud it comes back. */
const MEASURED = { moments: 8, ms: 10_000 }
/** Who speaks over the last words or right behind them is louder by so much. */
const LOUDER = 1.5
const LAST_WORDS_MS = 600
/** Below it nothing is understood. */
const AUDIBLE = 0.008

let moments: readonly Moment[] = []

export function noteLoudness(loudness: number): void {
  const at = performance.now()
  const isEcho = readings.some(({ from, until }) => from <= at && until + ECHO_MS >= at)
  moments = [
    ...moments.filter((moment) => moment.at > at - REMEMBERED_MS && moment.at < at),
    { at, loudness, isEcho },
  ]
}

/** How many audible moments the pupil spoke, and how many went before and came after. */
export interface Turn {
  before: number
  own: number
  after: number
}

/**
 * When the pupil spoke in what was heard between two times, if that was at the end of a reading: he is louder than it
 * came back before. While it goes on, or where he broke it off, his words tell him from it.
 */
export function turnIn(since: number, until: number): Turn | undefined {
  const last = readings.at(-1)
  if (!last?.isWhole || last.until > until) return undefined
  let [loudest, measured] = [0, 0]
  const turn = { before: 0, own: 0, after: 0 }
  for (const { at, loudness, isEcho } of moments) {
    if (at < since - MEASURED.ms || at >= until) continue
    const isOwn = measured >= MEASURED.moments && loudness >= Math.max(AUDIBLE, loudest * LOUDER)
    if (at >= since && isOwn) {
      if (!turn.own && at < last.until - LAST_WORDS_MS) return undefined
      turn.own += turn.after + 1
      turn.after = 0
    } else if (at >= since && loudness >= AUDIBLE) turn[turn.own ? 'after' : 'before']++
    if (isEcho && !turn.own) [loudest, measured] = [Math.max(loudest, loudness), measured + 1]
  }
  return turn.own ? turn : undefined
}

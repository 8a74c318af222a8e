/** What the page has read aloud, for as long as a microphone may still hear it come back. */

interface Reading {
  words: string
  from: number
  until: number
}

/** On its way through loudspeaker, room and microphone a sound takes no longer. */
const ECHO_MS = 500
/** No turn lasts longer, and each is compared at its end once more. */
const KEPT_MS = 3_600_000
/** Who begins just before the end doesn't talk over it. */
const OVERLAP_MS = 100

let readings: readonly Reading[] = []

/** A sentence begins to sound; call the answer when it ends. */
export function readingAloud(words: string): () => void {
  const from = performance.now()
  const reading = { words, from, until: Infinity }
  // Whoever begins has silenced the others.
  const ended = readings.filter(({ until }) => until <= from && until > from - KEPT_MS)
  readings = [...ended, reading]
  return () => void (reading.until = Math.min(reading.until, performance.now()))
}

/** The words whose echo may be in what was heard since then. */
export const readSince = (time: number): string =>
  readings
    .filter(({ until }) => until + ECHO_MS >= time)
    .map(({ words }) => words)
    .join('')

/** Whether somebody who began to speak then talked over a reading. */
export const wasReading = (time: number): boolean =>
  readings.some(({ from, until }) => from <= time && until > time + OVERLAP_MS)

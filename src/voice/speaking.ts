/** Every speaker of the page that has something to say. */
interface Voice {
  stop(): void
  /** Falls silent in a way that lets it read on. */
  interrupt?(): void
}
const speaking = new Set<Voice>()

/** Of two voices at once nobody understands either, so whoever begins silences the others. */
export function startedSpeaking(speaker: Voice): void {
  for (const other of [...speaking]) if (other !== speaker) other.stop()
  speaking.add(speaker)
}

export const fellSilent = (speaker: Voice): void => void speaking.delete(speaker)

/** Silences the whole page at once. */
export function stopAllSpeakers(): void {
  for (const speaker of [...speaking]) speaker.stop()
}

/** The same for somebody who seems to speak; what he interrupted may be read on. */
export function interruptAllSpeakers(): void {
  for (const speaker of [...speaking]) {
    if (speaker.interrupt) speaker.interrupt()
    else speaker.stop()
  }
}

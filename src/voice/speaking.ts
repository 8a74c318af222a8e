/** Every speaker of the page that has something to say. */
const speaking = new Set<{ stop(): void }>()

/** Of two voices at once nobody understands either, so whoever begins silences the others. */
export function startedSpeaking(speaker: { stop(): void }): void {
  for (const other of [...speaking]) if (other !== speaker) other.stop()
  speaking.add(speaker)
}

export const fellSilent = (speaker: { stop(): void }): void => void speaking.delete(speaker)

/** Silences the whole page at once. */
export function stopAllSpeakers(): void {
  for (const speaker of [...speaking]) speaker.stop()
}

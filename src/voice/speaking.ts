/** Every speaker of the page that has something to say. */
const speaking = new Set<{ stop(): void }>()

export const startedSpeaking = (speaker: { stop(): void }): void => void speaking.add(speaker)
export const fellSilent = (speaker: { stop(): void }): void => void speaking.delete(speaker)

/** Silences the whole page at once. */
export function stopAllSpeakers(): void {
  for (const speaker of [...speaking]) speaker.stop()
}

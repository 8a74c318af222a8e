/** One piece of sound that plays once. */
export interface Clip {
  /** Settles when it ended, could not play, or was finished. */
  done: Promise<void>
  finish(): void
  setVolume(volume: number): void
}

export type PlayClip = (bytes: Uint8Array, volume: number) => Clip

export const playClip: PlayClip = (bytes, volume) => {
  const address = URL.createObjectURL(new Blob([bytes.slice()], { type: 'audio/mp3' }))
  const audio = new Audio(address)
  audio.volume = volume
  let settle = () => {}
  const done = new Promise<void>((resolve) => (settle = resolve))
  const finish = () => {
    audio.onended = audio.onerror = null
    audio.pause()
    URL.revokeObjectURL(address)
    settle()
  }
  audio.onended = audio.onerror = finish
  audio.play().catch(finish)
  return { done, finish, setVolume: (value) => void (audio.volume = value) }
}

/** Who speaks over so little of the end has heard it all. */
const LAST_WORDS = 0.6

/** One piece of sound that plays once. */
export interface Clip {
  /** Whether it played to its end, but for a last word; otherwise it could not play or was finished. */
  done: Promise<boolean>
  finish(): void
  setVolume(volume: number): void
}

export type PlayClip = (bytes: Uint8Array, volume: number) => Clip

export const playClip: PlayClip = (bytes, volume) => {
  const address = URL.createObjectURL(new Blob([bytes.slice()], { type: 'audio/mp3' }))
  const audio = new Audio(address)
  audio.volume = volume
  let settle = (_: boolean) => {}
  const done = new Promise<boolean>((resolve) => (settle = resolve))
  const leave = (played: boolean) => {
    audio.onended = audio.onerror = null
    audio.pause()
    URL.revokeObjectURL(address)
    settle(played)
  }
  const finish = () => leave(audio.currentTime > 0 && audio.duration - audio.currentTime < LAST_WORDS)
  audio.onended = () => leave(true)
  audio.onerror = () => leave(false)
  audio.play().catch(() => leave(false))
  return { done, finish, setVolume: (value) => void (audio.volume = value) }
}

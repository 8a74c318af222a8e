/** A recording doesn't say how long it is until its end was seen; without that it can't be wound either. */
export function findLength(media: HTMLMediaElement): void {
  if (media.duration !== Infinity) return
  media.addEventListener('timeupdate', () => (media.currentTime = 0), { once: true })
  media.currentTime = Number.MAX_SAFE_INTEGER
}

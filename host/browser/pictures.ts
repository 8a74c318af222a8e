/** So many are decoded before the old ones have to go. */
const MOST = 40
/** Nobody should wait for it who is just looking at one. */
const PAUSE_MS = 2000

/**
 * Without a graphics card the browser keeps every picture that it has drawn, up to half a gigabyte. Answers what to call
 * for each new one; `forget` then makes the browser let go of those that no page shows.
 */
export function countPictures(forget: () => void): () => void {
  let count = 0
  return () => {
    if (++count !== MOST) return
    setTimeout(() => {
      count = 0
      forget()
    }, PAUSE_MS).unref()
  }
}

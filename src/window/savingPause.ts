/** Nothing is written by itself while the data is being replaced: a save would put the old into the new. */
let pauses = 0

export const isSavingPaused = (): boolean => pauses > 0

/** Answers the function that ends this pause. */
export function pauseSaves(): () => void {
  pauses++
  return () => void pauses--
}

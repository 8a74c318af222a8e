/** Limits of an image sent to a model. */
const MODEL_MAX_PIXELS = 20_000_000
/** Not 4000, so that the common phone size of 4032 × 3024 stays unscaled. */
const MODEL_MAX_SIDE = 4096
export const MODEL_MAX_BYTES = 4 * 1024 * 1024
/** Tried in this order; the last one is used whatever its size. */
export const MODEL_JPEG_QUALITIES = [82, 70, 58] as const
/** The provider refuses images above this size. */
export const PROVIDER_MAX_PIXELS = 36_000_000

/** The factor, never above 1, by which an image has to shrink. */
export function modelImageScale(w: number, h: number): number {
  if (!(w > 0) || !(h > 0)) return 1
  return Math.min(1, Math.sqrt(MODEL_MAX_PIXELS / (w * h)), MODEL_MAX_SIDE / Math.max(w, h))
}

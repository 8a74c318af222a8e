/** What can be done to a picture: the page does it to its own ones, the main process to those that are stored. */

/** What is painted white, in pixels of the picture. */
export type Cover =
  | { kind: 'area'; x: number; y: number; w: number; h: number }
  | { kind: 'stroke'; width: number; points: readonly { x: number; y: number }[] }

/** Longest side and quality. */
export type Step = readonly [side: number, quality: number]

export interface ImageEdit {
  covers?: readonly Cover[]
  /** The part that stays, in pixels of the picture. */
  crop?: { x: number; y: number; w: number; h: number }
  /** Tried in turn until the data URL is no longer than `limit`; the last result counts in any case. */
  steps: readonly Step[]
  limit?: number
}

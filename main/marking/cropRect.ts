import type { MarkPoint } from '../../common/records/assignment'

/** Pixels: the least margin on each side, and the least side of a crop. */
const LEAST = 8

interface Rect {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The part of an image that shows one question. Pupils write past the box, so it gets a margin; the result lies
 * inside the image, and is nothing where too little is left.
 */
export function cropRect(points: MarkPoint[], width: number, height: number, ratio = 0.06): Rect | null {
  if (!Array.isArray(points) || !(width > 0 && width < Infinity) || !(height > 0 && height < Infinity))
    return null
  const across = span(
    points.map(({ x }) => x),
    width,
    ratio,
  )
  const down = span(
    points.map(({ y }) => y),
    height,
    ratio,
  )
  if (!across || !down) return null
  return { x: across.from, y: down.from, width: across.length, height: down.length }
}

/** One axis of the rectangle. */
function span(values: number[], side: number, ratio: number): { from: number; length: number } | null {
  const known = values.filter(Number.isFinite)
  if (known.length < 3) return null
  const least = Math.max(0, Math.min(...known))
  const greatest = Math.max(...known)
  const margin = Math.max(LEAST, (greatest - least) * ratio)
  const from = Math.max(0, Math.floor(least - margin))
  const length = Math.min(side, Math.ceil(greatest + margin)) - from
  return length < LEAST ? null : { from, length }
}

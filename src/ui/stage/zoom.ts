/**
 * Arithmetic of zooming and panning. A view shows a picture moved by (x, y) and scaled by k. It holds for any origin,
 * as long as points are measured from the same one about which the picture is scaled.
 */
export type View = { k: number; x: number; y: number }
export type Point = { x: number; y: number }

export const FITTED: View = { k: 1, x: 0, y: 0 }

export const isFitted = ({ k, x, y }: View) => k === 1 && x === 0 && y === 0

export const clampZoom = (k: number) => Math.min(12, Math.max(0.2, k))

/** Zooms to k while the part of the picture under the point stays there. */
export function zoomTo(view: View, k: number, { x, y }: Point): View {
  const ratio = k / view.k
  return { k, x: x - ratio * (x - view.x), y: y - ratio * (y - view.y) }
}

/** The factor for one turn of the wheel, in pixels. */
export const wheelFactor = (deltaY: number) => Math.exp(-0.0016 * deltaY)

export const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)
export const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 })

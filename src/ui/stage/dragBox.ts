/** Arithmetic of a box that is drawn, moved and resized on a stage, in pixels from the stage's top left. */
import type { Rect } from '../chrome/windowMode'

type Corner = 'tl' | 'tr' | 'bl' | 'br'
type BoxHit = Corner | 'inside' | 'outside'

const within = (value: number, high: number) => Math.min(Math.max(value, 0), Math.max(high, 0))

export const rectFromPoints = (x1: number, y1: number, x2: number, y2: number): Rect => ({
  x: Math.min(x1, x2),
  y: Math.min(y1, y2),
  w: Math.abs(x1 - x2),
  h: Math.abs(y1 - y2),
})

/** What a press takes hold of; corners answer within a square around them. */
export function hitTestRect({ x, y, w, h }: Rect, px: number, py: number, radius = 16): BoxHit {
  const near = (cx: number, cy: number) => Math.abs(px - cx) <= radius && Math.abs(py - cy) <= radius
  if (near(x, y)) return 'tl'
  if (near(x + w, y)) return 'tr'
  if (near(x, y + h)) return 'bl'
  if (near(x + w, y + h)) return 'br'
  return px >= x && px <= x + w && py >= y && py <= y + h ? 'inside' : 'outside'
}

export const moveRect = (box: Rect, dx: number, dy: number, width: number, height: number): Rect => ({
  ...box,
  x: within(box.x + dx, width - box.w),
  y: within(box.y + dy, height - box.h),
})

/** The opposite corner stays; dragging past it turns the box over. */
export function resizeRect(box: Rect, corner: Corner, x: number, y: number, width: number, height: number) {
  const fixedX = corner === 'tl' || corner === 'bl' ? box.x + box.w : box.x
  const fixedY = corner === 'tl' || corner === 'tr' ? box.y + box.h : box.y
  return rectFromPoints(fixedX, fixedY, within(x, width), within(y, height))
}

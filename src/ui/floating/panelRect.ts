/** Where floating panels stand and how far they can be moved and resized, in pixels of the page. */
import type { Rect } from '../chrome/windowMode'

export type Size = { w: number; h: number }
export type PanelLimits = {
  /** What stays within reach at the right and lower edge. */
  keep: Size
  min: Size
}

export const within = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))

/** Each further window of a list opens a little lower and further right. */
export const firstWindowRect = (index: number, page: Size): Rect => ({
  x: within(70 + 26 * index, 12, page.w - 360),
  y: within(64 + 26 * index, 12, page.h - 200),
  w: within(Math.round(0.9 * page.w), 360, 1100),
  h: within(Math.round(0.86 * page.h), 320, 760),
})

export const movedRect = (rect: Rect, dx: number, dy: number, page: Size, { keep }: PanelLimits): Rect => ({
  ...rect,
  x: Math.min(Math.max(0, rect.x + dx), page.w - keep.w),
  y: Math.min(Math.max(0, rect.y + dy), page.h - keep.h),
})

/** All of it in the page again, smaller if it must be. */
export function fittedRect({ x, y, w, h }: Rect, page: Size): Rect {
  const fitted = { w: Math.min(w, page.w), h: Math.min(h, page.h) }
  return { x: within(x, 0, page.w - fitted.w), y: within(y, 0, page.h - fitted.h), ...fitted }
}

export const resizedRect = (rect: Rect, dx: number, dy: number, page: Size, { min }: PanelLimits): Rect => ({
  ...rect,
  w: within(rect.w + dx, min.w, Math.round(0.96 * page.w)),
  h: within(rect.h + dy, min.h, Math.round(0.94 * page.h)),
})

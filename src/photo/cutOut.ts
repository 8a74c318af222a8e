/** The part of a photo that lies under a box on the screen. */
import type { Rect } from '../ui/chrome/windowMode'
import type { Size } from '../ui/floating/panelRect'
import { contained } from '../ui/stage/contained'

/** A box in parts of a picture as whole pixels of it; rounding never leads over the picture's edge. */
export function pixelBox({ x, y, w, h }: Rect, size: Size): Rect {
  const left = Math.round(x * size.w)
  const top = Math.round(y * size.h)
  return {
    x: left,
    y: top,
    w: Math.min(Math.round(w * size.w), size.w - left),
    h: Math.min(Math.round(h * size.h), size.h - top),
  }
}

/**
 * In pixels of the photo, which is fitted whole into `place`; `box` and `place` are measured on the page. None when the
 * box misses the photo.
 */
export function cutOut(box: Rect, place: Rect, photo: Size): Rect | undefined {
  const shown = contained(place, photo)
  const left = Math.max(box.x, shown.x)
  const top = Math.max(box.y, shown.y)
  const w = Math.min(box.x + box.w, shown.x + shown.w) - left
  const h = Math.min(box.y + box.h, shown.y + shown.h) - top
  if (w < 2 || h < 2) return undefined
  const scale = photo.w / Math.max(shown.w, 1)
  const x = Math.min(Math.round((left - shown.x) * scale), photo.w - 1)
  const y = Math.min(Math.round((top - shown.y) * scale), photo.h - 1)
  return {
    x,
    y,
    w: Math.max(1, Math.min(photo.w - x, Math.round(w * scale))),
    h: Math.max(1, Math.min(photo.h - y, Math.round(h * scale))),
  }
}

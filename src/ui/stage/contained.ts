import type { Rect } from '../chrome/windowMode'
import type { Size } from '../floating/panelRect'

/** Where a picture lies that is fitted whole into the middle of a box. */
export function contained({ x, y, w, h }: Rect, picture: Size): Rect {
  const scale = Math.min(w / Math.max(picture.w, 1), h / Math.max(picture.h, 1))
  const [width, height] = [picture.w * scale, picture.h * scale]
  return { x: x + (w - width) / 2, y: y + (h - height) / 2, w: width, h: height }
}

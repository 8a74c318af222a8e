/** The part of the camera's picture that the pupil drew a box around. */
import { compressImage } from '../images/encode'
import { cutOut } from '../photo/cutOut'
import type { Rect } from '../ui/chrome/windowMode'
import type { Size } from '../ui/floating/panelRect'

/** In whole pixels of the canvas, which fills its place on the screen; `box` is in parts of that place. */
export const screenshotRect = (box: Rect, place: Size, canvas: Size): Rect | undefined =>
  cutOut(
    { x: box.x * place.w, y: box.y * place.h, w: box.w * place.w, h: box.h * place.h },
    { x: 0, y: 0, ...place },
    canvas,
  )

/** As data URL; none when nothing lies under the box. */
export async function cutScreenshot(canvas: HTMLCanvasElement, box: Rect): Promise<string | undefined> {
  const place = { w: canvas.clientWidth, h: canvas.clientHeight }
  const part = screenshotRect(box, place, { w: canvas.width, h: canvas.height })
  return part && compressImage(await createImageBitmap(canvas, part.x, part.y, part.w, part.h), 1280, 0.85)
}

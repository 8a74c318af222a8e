/** Photos in windows of their own, side by side with the page. */
import { late } from '../ui/late'
import { openOverlay, useOverlays } from '../window/overlays'
import type { PhotoStageItem } from './PhotoStage'

const PhotoFloatWindow = late(async () => (await import('./PhotoFloatWindow')).PhotoFloatWindow)

/** The second half of a double click: the windows lie side by side with the page, so nothing covers the photo. */
const DOUBLE_CLICK_MS = 500

let opened = 0
let last = { src: '', at: -Infinity }

/** `group` are the photos that the window pages through. */
export function openPhotoFloat(src: string, alt?: string, group?: readonly PhotoStageItem[]): void {
  const at = performance.now()
  if (last.src === src && at - last.at < DOUBLE_CLICK_MS) return
  last = { src, at }
  const index = useOverlays.getState().list.filter(({ key }) => key.startsWith('photo:')).length
  openOverlay(PhotoFloatWindow, { index, src, alt, group }, `photo:${++opened}`)
}

/** Photos in windows of their own, side by side with the page. */
import { late } from '../ui/late'
import { openOverlay, useOverlays } from '../window/overlays'
import type { PhotoStageItem } from './PhotoStage'

const PhotoFloatWindow = late(async () => (await import('./PhotoFloatWindow')).PhotoFloatWindow)

let opened = 0

/** `group` are the photos that the window pages through. */
export function openPhotoFloat(src: string, alt?: string, group?: readonly PhotoStageItem[]): void {
  const index = useOverlays.getState().list.filter(({ key }) => key.startsWith('photo:')).length
  openOverlay(PhotoFloatWindow, { index, src, alt, group }, `photo:${++opened}`)
}

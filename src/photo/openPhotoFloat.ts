/** Photos in windows of their own, side by side with the page. */
import { openViewer } from '../viewer/open'
import type { PhotoStageItem } from './PhotoStage'

/** `group` are the photos that the window pages through. */
export const openPhotoFloat = (src: string, alt?: string, _group?: readonly PhotoStageItem[]): void =>
  openViewer({ kind: 'image', src, alt })

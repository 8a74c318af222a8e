import { type ComponentProps } from 'react'
import { late } from '../ui/late'
import { openOverlay } from '../window/overlays'

const CaptureDialog = late(async () => (await import('./CaptureDialog')).CaptureDialog)

type Options = Omit<ComponentProps<typeof CaptureDialog>, 'onDone' | 'onCancel'>

/** The photos as the dialog hands them over; none when the pupil leaves without handing any in. */
export function takePhotos(options: Options = {}): Promise<string[]> {
  return new Promise((resolve) => {
    const end = (photos: string[]) => {
      close()
      resolve(photos)
    }
    const close = openOverlay(CaptureDialog, { ...options, onDone: end, onCancel: () => end([]) })
  })
}

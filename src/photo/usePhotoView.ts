import { useRef } from 'react'
import { editPicture } from '../images/editPicture'
import { compressSteps, COMPRESS_LIMIT } from '../images/encode'
import { useImageRotation } from '../images/useImageRotation'
import type { Rect } from '../ui/chrome/windowMode'
import { useDrawnBox } from '../ui/stage/useDrawnBox'
import { useZoomPan } from '../ui/stage/useZoomPan'
import { FITTED } from '../ui/stage/zoom'
import { cutOut } from './cutOut'

/** The smallest side of a box around a question. */
const LEAST_BOX = 18

type Options = Pick<Parameters<typeof useZoomPan>[1], 'clamp' | 'rests' | 'slop' | 'wheelBy'> & {
  /** Presses draw a box instead of moving the photo. */
  boxing: boolean
}

const rectOf = (element: Element): Rect => {
  const { x, y, width, height } = element.getBoundingClientRect()
  return { x, y, w: width, h: height }
}

/** A photo on a stage that is zoomed, moved and turned, and from which a question can be cut out. */
export function usePhotoView(src: string, { boxing, ...zoom }: Options) {
  const stage = useRef<HTMLDivElement>(null)
  const rotation = useImageRotation(src)
  const { box, setBox, draw } = useDrawnBox(stage, { least: () => ({ w: LEAST_BOX, h: LEAST_BOX }) })
  const { view, setView, zoomBy } = useZoomPan(stage, {
    ...zoom,
    pans: !boxing,
    onPinch: () => setBox(null),
  })

  /** For another photo. */
  const reset = () => {
    setView(FITTED)
    setBox(null)
  }

  /** Answers the part in the box at the photo's own resolution; nothing when the box misses the photo. */
  async function cut(): Promise<string | undefined> {
    const image = rotation.imgRef.current
    if (!box || !stage.current || !image?.naturalWidth) return undefined
    const area = rectOf(stage.current)
    const onPage = {
      x: area.x + box.x * area.w,
      y: area.y + box.y * area.h,
      w: box.w * area.w,
      h: box.h * area.h,
    }
    setBox(null)
    const crop = cutOut(onPage, rectOf(image), { w: image.naturalWidth, h: image.naturalHeight })
    if (!crop) return undefined
    return editPicture(rotation.url, { crop, steps: compressSteps(1280, 0.82), limit: COMPRESS_LIMIT })
  }

  return { stage, rotation, view, setView, zoomBy, box, setBox, draw, reset, cut }
}

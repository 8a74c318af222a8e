import { cameraFrameSize } from '../../common/camera/view'
import type { CameraView } from '../../common/records/settings'

const HAVE_CURRENT_DATA = 2

/**
 * Draws the video's current frame as the view wants it, its longest side held to the limit (0 for none). Answers
 * false while there is nothing to draw.
 */
export function drawCameraFrame(
  canvas: HTMLCanvasElement,
  video: HTMLVideoElement,
  view: CameraView,
  limit = 0,
): boolean {
  const { videoWidth, videoHeight } = video
  // The size is known before the first picture has come.
  if (!videoWidth || !videoHeight || video.readyState < HAVE_CURRENT_DATA) return false
  const { w, h, scale } = cameraFrameSize(videoWidth, videoHeight, view, limit)
  const context = canvas.getContext('2d')
  if (!context || !w || !h) return false
  canvas.width = w
  canvas.height = h
  context.translate(w / 2, h / 2)
  context.rotate((view.rotate * Math.PI) / 180)
  context.scale(view.mirrored ? -scale : scale, view.flipV ? -scale : scale)
  context.drawImage(video, -videoWidth / 2, -videoHeight / 2)
  return true
}

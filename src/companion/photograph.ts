/** Takes the camera's frame as a photo small enough to be kept. */
import { drawCameraFrame } from '../camera/drawCameraFrame'
import { currentCameraView } from '../camera/useCameraView'
import { compressImage } from '../images/encode'

/** As data URL; none while the camera shows nothing. */
export async function photograph(video: HTMLVideoElement | null): Promise<string | undefined> {
  const frame = document.createElement('canvas')
  if (!video || !drawCameraFrame(frame, video, currentCameraView())) return undefined
  return compressImage(await createImageBitmap(frame))
}

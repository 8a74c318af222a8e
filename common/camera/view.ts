/** How the picture of a camera above the desk is turned, mirrored and sized; the same for the live view and photos. */
import type { CameraView, QuarterTurn } from '../records/settings'
import { normalizeCamera } from '../settings/normalize'

export const DEFAULT_CAMERA_VIEW: Readonly<CameraView> = normalizeCamera(undefined)

export const AFTER_ROTATE_OPTIONS: readonly { value: QuarterTurn; label: string; hint: string }[] = [
  { value: 0, label: '不旋转', hint: '拍下来什么样，就存什么样' },
  { value: 90, label: '自动右转 90°', hint: '横版照片存成竖版' },
  { value: 270, label: '自动左转 90°', hint: '横版照片存成竖版（另一个方向）' },
]

/** The whole picture stays visible. */
export const CAMERA_OBJECT_FIT = 'contain'

export const MAX_DIGITAL_ZOOM = 3

/** A press that travels further is a drag, no tap. */
export const TAP_SLOP_PX = 4

/** The quarter turn that a photo gets after capture: 1 is clockwise, 0 none. */
export function afterRotateDirection({ afterRotate }: CameraView): 1 | -1 | 0 {
  if (afterRotate === 90) return 1
  return afterRotate === 270 ? -1 : 0
}

export const rotateCameraView = (view: CameraView, degrees: number): CameraView =>
  normalizeCamera({ ...view, rotate: view.rotate + degrees })

/** The style transform of the live picture: mirrored in its own axes first, then turned. */
export const cameraViewTransform = ({ rotate, mirrored, flipV }: CameraView): string =>
  `rotate(${rotate}deg) scale(${mirrored ? -1 : 1}, ${flipV ? -1 : 1})`

/** The size of a frame once it is turned and its longest side held to a limit (0 for none). Never enlarges. */
export function cameraFrameSize(
  width: number,
  height: number,
  { rotate }: CameraView,
  limit = 0,
): { w: number; h: number; scale: number } {
  const [across, down] = [Math.max(0, width), Math.max(0, height)]
  const scale = limit > 0 ? Math.min(1, limit / Math.max(across, down, 1)) : 1
  const [w, h] = rotate % 180 === 0 ? [across, down] : [down, across]
  return { w: Math.round(w * scale), h: Math.round(h * scale), scale }
}

export function cameraAspectRatio(
  width: number,
  height: number,
  view: CameraView,
  limit = 0,
): string | undefined {
  const { w, h } = cameraFrameSize(width, height, view, limit)
  return w && h ? `${w} / ${h}` : undefined
}

export function describeCameraView({ mirrored, flipV, rotate }: CameraView): string {
  const parts = [mirrored && '左右镜像', flipV && '上下翻转', rotate && `旋转 ${rotate}°`].filter(Boolean)
  return parts.join(' · ') || '原始画面（未调整）'
}

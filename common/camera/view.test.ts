import { expect, it, test } from 'vitest'
import { normalizeCamera } from '../settings/normalize'
import {
  afterRotateDirection,
  cameraAspectRatio,
  cameraFrameSize,
  cameraViewTransform,
  DEFAULT_CAMERA_VIEW,
  describeCameraView,
  rotateCameraView,
} from './view'

const turned = normalizeCamera({ mirrored: true, flipV: true, rotate: 270, afterRotate: 90 })

test.each([
  [1920, 1080, 90, 0, [1080, 1920, 1]],
  [1920, 1080, 90, 960, [540, 960, 0.5]],
  [1920, 1080, 180, 4000, [1920, 1080, 1]],
  [-5, 0, 0, 100, [0, 0, 1]],
])('a frame of %i x %i, turned by %i and held to %i', (width, height, rotate, limit, [w, h, scale]) =>
  expect(cameraFrameSize(width, height, normalizeCamera({ rotate }), limit)).toEqual({ w, h, scale }),
)

it('describes and turns a view', () => {
  expect(describeCameraView(turned)).toBe('左右镜像 · 上下翻转 · 旋转 270°')
  expect(describeCameraView(DEFAULT_CAMERA_VIEW)).toBe('原始画面（未调整）')
  expect(cameraViewTransform(turned)).toBe('rotate(270deg) scale(-1, -1)')
  expect([rotateCameraView(turned, 90).rotate, rotateCameraView(DEFAULT_CAMERA_VIEW, -90).rotate]).toEqual([
    0, 270,
  ])
  expect(cameraAspectRatio(0, 0, turned)).toBeUndefined()
  const turns = [90, 180, 270].map((afterRotate) => afterRotateDirection(normalizeCamera({ afterRotate })))
  expect(turns).toEqual([1, 0, -1])
})

/*
 * Pins down the arithmetic of the camera window's size and position with plain rectangles, so that
 * no real window or display is needed.
 */
import { expect, test } from 'vitest'
import { cameraSize, keepInside, wantedPlace } from './cameraPlace'

const rect = (w: number) => ({ x: 0, y: 0, w, h: 10 })

// 600 is cut to 460, and 460 × 0.75 + 32 gives 377; 100 is raised to 200. A width of 0 counts like
// a missing anchor and gives 300.
test.each([
  [rect(600), 460, 377],
  [rect(100), 200, 182],
  [rect(0), 300, 257],
  [null, 300, 257],
])('an anchor %j gives a window of %i × %i', (anchor, width, height) => {
  expect(cameraSize(anchor)).toEqual({ width, height })
})

test('the window lands over its anchor, inside the frame of its parent', () => {
  const parent = {
    outer: { x: 100, y: 50, width: 1280, height: 820 },
    content: { x: 108, y: 81, width: 1264, height: 781 },
  }
  expect(wantedPlace({ x: 12, y: 300, w: 260, h: 250 }, parent)).toEqual({ x: 120, y: 381 })
  expect(wantedPlace(null, parent)).toEqual({ x: 124, y: 146 })
  expect(wantedPlace({ x: 12, y: 300, w: 260, h: 250 }, null)).toEqual({ x: 24, y: 24 })
})

test('the window stays on a display that may lie left of the first one', () => {
  const area = { x: -1920, y: 0, width: 1920, height: 1040 }
  const size = { width: 300, height: 257 }
  // The right limit is -1920 + 1920 - 300 = -300, the lower one 1040 - 257 = 783.
  expect(keepInside({ x: -100, y: 900, ...size }, area)).toEqual({ x: -300, y: 783 })
  expect(keepInside({ x: -5000, y: -20, ...size }, area)).toEqual({ x: -1920, y: 0 })
  expect(keepInside({ x: 10, y: 10, width: 3000, height: 2000 }, area)).toEqual({ x: -1920, y: 0 })
})

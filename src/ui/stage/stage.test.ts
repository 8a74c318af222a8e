/*
 * Checks the zoom and box arithmetic on plain numbers, without a DOM.
 */
import { expect, it } from 'vitest'
import { hitTestRect, moveRect, rectFromPoints, resizeRect } from './dragBox'
import type { FITTED } from './zoom'
import { clampZoom, zoomTo } from './zoom'

it('zooming keeps what lies under the point', () => {
  const point = { x: 120, y: -40 }
  // Undoes a view to find the spot of the picture under `point`: (60, -34.67) before and after the
  // zoom.
  const under = ({ k, x, y }: typeof FITTED) => [(point.x - x) / k, (point.y - y) / k]
  const once = zoomTo({ k: 1.5, x: 30, y: 12 }, 3, point)
  expect(under(once)).toEqual(under({ k: 1.5, x: 30, y: 12 }))
  expect(zoomTo({ k: 2, x: 10, y: -6 }, 4, { x: 0, y: 0 })).toEqual({ k: 4, x: 20, y: -12 })
  expect([clampZoom(0.01), clampZoom(3), clampZoom(99)]).toEqual([0.2, 3, 12])
})

const box = { x: 50, y: 40, w: 100, h: 60 }

// (166, 24) is exactly 16 from the corner (150, 40) both ways, which still counts; (150, 70) is on
// the edge, which counts as inside.
it.each([
  [50, 40, 'tl'],
  [166, 24, 'tr'],
  [50, 100, 'bl'],
  [150, 116, 'br'],
  [100, 70, 'inside'],
  [150, 70, 'inside'],
  [167, 70, 'outside'],
] as const)('a press at %i, %i takes the box at "%s"', (x, y, hit) =>
  expect(hitTestRect(box, x, y)).toBe(hit),
)

it('a box stays on its stage and turns over', () => {
  expect(rectFromPoints(100, 100, 50, 40)).toEqual({ x: 50, y: 40, w: 50, h: 60 })
  expect(moveRect(box, 900, -900, 300, 200)).toEqual({ ...box, x: 200, y: 0 })
  // The box is larger than this stage: 80 - 100 is negative, so the upper limit becomes 0.
  expect(moveRect(box, 9, 9, 80, 50)).toEqual({ ...box, x: 0, y: 0 })
  // The corner (50, 40) stays and y stops at 200, so the box spans 20 to 50 and 40 to 200.
  expect(resizeRect(box, 'br', 20, 500, 300, 200)).toEqual({ x: 20, y: 40, w: 30, h: 160 })
  expect(resizeRect(box, 'tl', -5, 10, 300, 200)).toEqual({ x: 0, y: 10, w: 150, h: 90 })
})

/*
 * Checks the wheel's angles, the draw, the conditions for a spin and the repair of stored
 * settings, with plain numbers and no rendering.
 */
import { expect, it } from 'vitest'
import { normalizeRewardSettings } from './settings'
import { canSpin, pickPrizeIndex, spinTargetAngle } from './wheelMath'

it('turns forward until the drawn sector lies under the pointer', () => {
  const first = spinTargetAngle(0, 1, 3, 9)
  // Each of three sectors spans 120 degrees, so the middle of sector 1 is at 180, and the disc
  // stops 360 - 180 past its nine turns.
  expect(first).toBe(9 * 360 + 180)
  expect(spinTargetAngle(first, 0, 3, 9) - first).toBe(9 * 360 + 120)
  // Drawn twice in a row, it still makes its whole turns.
  expect(spinTargetAngle(first, 1, 3, 9) - first).toBe(9 * 360)
})

// A random number of 1 is held just below 1, or the index would be 3, past the last prize.
it.each([
  [3, 0, 0],
  [3, 0.34, 1],
  [3, 1, 2],
  [3, NaN, 0],
  [0, 0.5, 0],
])('draws one of %i prizes at %d', (count, random, index) => {
  expect(pickPrizeIndex(count, random)).toBe(index)
})

it('spins only for enough stars and a real prize', () => {
  expect(canSpin(10, 10, ['书'])).toBe(true)
  expect(canSpin(9, 10, ['书'])).toBe(false)
  expect(canSpin(10, 10, [' '])).toBe(false)
})

it.each([
  [{ costStars: 0 }, 10],
  [{ costStars: 'x' as never }, 10],
  [{ costStars: 1500 }, 999],
  [{ costStars: 2.9 }, 2],
])('reads the price of %j as %i', (stored, cost) => {
  expect(normalizeRewardSettings(stored).costStars).toBe(cost)
})

// Blank names are dropped first; an emptied list then gets one default prize, a missing one gets
// the defaults.
it('always has a prize', () => {
  expect(normalizeRewardSettings({ prizes: [' ', ''] }).prizes).toEqual(['奖品 1'])
  expect(normalizeRewardSettings(undefined).prizes).toHaveLength(3)
})

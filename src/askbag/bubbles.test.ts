/*
 * Pins down the numbers of the bubble layout and the rules that must hold for any of them: the
 * same place at every visit, no overlap, nothing outside the zone.
 */
import { expect, it } from 'vitest'
import {
  bagBubbleText,
  bagRowRange,
  bagRowsFor,
  bagZoneHeight,
  bubbleWidth,
  layoutBagBubbles,
  rowSlotCount,
  seededUnit,
  typicalBubbleWidth,
} from './bubbles'

/**
 * The default text is longer than six characters, so each bubble is cut and has the typical width
 * of 128 pixels.
 */
const questions = (count: number, text = '为什么带根号的数不一定是无理数？') =>
  Array.from({ length: count }, (_, at) => ({ id: `bag${at}`, text }))

it('draws the same numbers for an id at every visit', () => {
  // A fixed value, because another hash would move the bubbles that pupils already know.
  expect(seededUnit('abc', 0)).toBeCloseTo(0.5516, 4)
  expect(seededUnit('abc', 1)).not.toBe(seededUnit('abc', 0))
})

// Six wide characters take 6 × 14.5 + 26 = 113 pixels. The ellipsis counts as wide, a Latin letter
// as 0.55 of that.
it.each([
  ['一二三四五六', '一二三四五六', 113],
  ['一二三四五六七', '一二三四五六…', 128],
  [' neither \n 和 either', 'neithe…', 89],
  ['$\\triangle ABC$ 的面积', '△ABC 的…', 95],
  ['$2\\frac{1}{2}$ 是多少', '2又1/2 …', 95],
  ['', '', 26],
])('shows %j as %j, %i pixels wide', (text, shown, width) => {
  expect([bagBubbleText(text), bubbleWidth(text)]).toEqual([shown, width])
})

it('keeps bubbles within a third of a narrow bag', () => {
  expect([typicalBubbleWidth(552), typicalBubbleWidth(399), typicalBubbleWidth(300)]).toEqual([128, 128, 96])
  // A width of 50 is reckoned as 120, of which 0.32 would be 38 pixels; the lower limit makes it
  // 48.
  expect([bubbleWidth('一二三四五六七', 300), bubbleWidth('一二三四五六七', 50)]).toEqual([96, 48])
})

it('narrows to 72 per cent of the width at the bottom', () => {
  expect(bagRowRange(0, 0, 240, 552)).toEqual([0, 100])
  expect(bagRowRange(240, 0, 240, 552)).toEqual([14, 86])
  // Half of 500 pixels is more than the 36 per cent left on each side, so only the middle remains.
  expect(bagRowRange(240, 500, 240, 552)).toEqual([50, 50])
})

// Ten questions need ceil(10 / 0.62) = 17 places, hence 6 rows: 6 × 60 + 12 = 372. Beyond 60
// questions the height stays.
it.each([
  [0, 552, 240],
  [5, 552, 240],
  [10, 552, 372],
  [20, 552, 672],
  [60, 552, 1872],
  [500, 552, 1872],
])('gives %i questions in a bag of %i pixels a height of %i', (count, width, height) => {
  expect(bagZoneHeight(count, width)).toBe(height)
})

it('needs fewer rows in a wide bag', () => {
  expect([bagRowsFor(60, 552), bagRowsFor(60, 800)]).toEqual([31, 21])
  const slots = Array.from({ length: 31 }, (_, row) => rowSlotCount(row, 31, 552))
  expect(slots).toEqual([...Array<number>(7).fill(4), ...Array<number>(24).fill(3)])
})

it.each([
  [1, 552],
  [12, 552],
  [60, 552],
  [60, 800],
  [60, 340],
])('places %i questions in %i pixels without one lying on another', (count, width) => {
  const { height, slots } = layoutBagBubbles(questions(count), width)
  expect(slots).toHaveLength(count)
  const boxes = slots.map(({ xPct, top, w, h }) => {
    const left = (xPct / 100) * width - w / 2
    return { left, right: left + w, top, bottom: top + h }
  })
  for (const [at, a] of boxes.entries()) {
    // The pixel of tolerance is for xPct, which is rounded to two decimals.
    expect(a.left).toBeGreaterThan(-1)
    expect(a.right).toBeLessThan(width + 1)
    expect(a.top >= 6 && a.bottom <= height - 6).toBe(true)
    for (const b of boxes.slice(0, at)) {
      expect(a.left >= b.right || b.left >= a.right || a.top >= b.bottom || b.top >= a.bottom).toBe(true)
    }
  }
})

it('looks the same at every visit, with the newest questions on top', () => {
  const first = layoutBagBubbles(questions(20))
  expect(layoutBagBubbles(questions(20))).toEqual(first)
  const tops = first.slots.map(({ top }) => top)
  // Compares only both ends, as neighbours may swap rows or differ by their jitter.
  expect(Math.max(...tops.slice(0, 3))).toBeLessThan(Math.min(...tops.slice(-3)))
  for (const { rot, dur, delay } of first.slots) {
    expect(Math.abs(rot)).toBeLessThanOrEqual(3.5)
    expect(dur >= 3.2 && dur <= 5.6 && delay <= 0 && delay >= -6).toBe(true)
  }
  expect(layoutBagBubbles(questions(61)).slots).toHaveLength(60)
})

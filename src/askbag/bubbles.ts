/**
 * Where the open questions float in the bag. It all follows from the questions and the width, so that a pupil finds
 * each one where he left it.
 */
import type { AskBagItem } from '../../common/records/study'
import { clipped } from '../../common/text/cut'
import { fnv1a } from '../../common/text/fnv1a'
import { inWords } from '../rich/inWords'

export const OPEN_BUBBLE_MAX = 60
export const BAG_ZONE_DEFAULT_WIDTH = 552

/** The size of the text that the widths are made for. */
export const BUBBLE_FONT_PX = 14.5
/** Inner spacing and border of both sides together. */
const BUBBLE_PAD_X = 22
const BUBBLE_BORDER_X = 4
const BUBBLE_TEXT_CHARS = 6
const BUBBLE_HEIGHT = 34
/** The margins of a bubble, and what two of them keep between their margins. */
const BUBBLE_MARGIN_X = 1
const BUBBLE_GAP_X = 8
const BUBBLE_GAP_Y = 4
const BUBBLE_CLEAR_Y = 8
/** From one bubble to the next. */
const BUBBLE_SPACE_X = 2 * BUBBLE_MARGIN_X + BUBBLE_GAP_X
const BUBBLE_SPACE_Y = 2 * BUBBLE_GAP_Y + BUBBLE_CLEAR_Y
const BUBBLE_JITTER_Y = 3
const BAG_ROW_EXTRA = 12
const BAG_ROW_PITCH = BUBBLE_HEIGHT + 2 * BUBBLE_GAP_Y + BAG_ROW_EXTRA + 2 * BUBBLE_JITTER_Y
/** Free above the first row and below the last. */
const EDGE = 6
const BAG_ZONE_MIN_HEIGHT = 240
const ROWS = { min: 2, max: 62 }
/** The usable half of the width at the mouth and at the bottom of the bag, and how it narrows in between. */
const BAG_TOP_HALF = 0.5
const BAG_BOTTOM_HALF = 0.36
const BAG_CURVE = 1.7
/** Bubbles need air: no more than this share of the places is taken. */
const BAG_FILL = 0.62
const SWING_MAX = 45

const WIDE = /[\u2e80-\u9fff\u3000-\u303f\uff00-\uffef\u2026]/

interface BubbleSlot {
  /** Of its centre, in per cent of the width. */
  xPct: number
  top: number
  w: number
  h: number
  /** Its tilt in degrees. */
  rot: number
  /** The seconds that it takes to float up and down once, and how far into that it begins. */
  dur: number
  delay: number
}

type Placed = Pick<BubbleSlot, 'xPct' | 'top' | 'w'>

const clamp = (value: number, from: number, to: number) => Math.min(Math.max(value, from), to)
const round = (value: number, digits: number) => Number(value.toFixed(digits))
const usable = (zoneWidth: number) => Math.max(120, zoneWidth)

/** A number from 0 up to 1 that is always the same for an id and a seed. */
export function seededUnit(id: string, seed: number): number {
  let hash = fnv1a(id, seed)
  hash = Math.imul(hash ^ (hash >>> 13), 2246822507)
  return ((hash ^ (hash >>> 16)) >>> 0) / 2 ** 32
}

export const bagBubbleText = (text: string): string =>
  clipped(inWords(text).trim().replace(/\s+/g, ' '), BUBBLE_TEXT_CHARS)

const widest = (zoneWidth: number) => Math.round(usable(zoneWidth) * 0.32)

export function bubbleWidth(text: string, zoneWidth = BAG_ZONE_DEFAULT_WIDTH): number {
  const chars = bagBubbleText(text).split('')
  const letters = chars.reduce(
    (sum, char) => sum + (WIDE.test(char) ? BUBBLE_FONT_PX : BUBBLE_FONT_PX * 0.55),
    0,
  )
  return Math.min(Math.ceil(letters + BUBBLE_PAD_X + BUBBLE_BORDER_X), Math.max(48, widest(zoneWidth)))
}

/** A bubble whose text is cut, as most are. */
export const typicalBubbleWidth = (zoneWidth: number): number =>
  Math.min(
    Math.ceil(BUBBLE_FONT_PX * (BUBBLE_TEXT_CHARS + 1) + BUBBLE_PAD_X + BUBBLE_BORDER_X),
    widest(zoneWidth),
  )

/** How far left and right the centre of a bubble may lie, in per cent: towards the bottom they gather. */
export function bagRowRange(y: number, w: number, height: number, zoneWidth: number): [number, number] {
  const depth = clamp(y / Math.max(1, height), 0, 1) ** BAG_CURVE
  const half = (BAG_TOP_HALF - (BAG_TOP_HALF - BAG_BOTTOM_HALF) * depth) * 100
  const bubble = (w / 2 / usable(zoneWidth)) * 100
  return half <= bubble ? [50, 50] : [50 - half + bubble, 50 + half - bubble]
}

const rowTop = (row: number) => EDGE + row * BAG_ROW_PITCH + BUBBLE_JITTER_Y
const heightOf = (rows: number) => rows * BAG_ROW_PITCH + 2 * EDGE

/** How many bubbles find room side by side. */
export function rowSlotCount(row: number, rows: number, zoneWidth: number): number {
  const w = typicalBubbleWidth(zoneWidth)
  const [from, to] = bagRowRange(rowTop(row), w, heightOf(rows), zoneWidth)
  const pixels = ((to - from) / 100) * usable(zoneWidth)
  return Math.max(1, Math.floor(pixels / (w + BUBBLE_SPACE_X)) + 1)
}

const slotCounts = (rows: number, zoneWidth: number) =>
  Array.from({ length: rows }, (_, row) => rowSlotCount(row, rows, zoneWidth))

export function bagRowsFor(count: number, zoneWidth: number): number {
  const need = Math.ceil(count / BAG_FILL)
  let rows = ROWS.min
  while (rows < ROWS.max && slotCounts(rows, zoneWidth).reduce((sum, n) => sum + n, 0) < need) rows++
  return rows
}

export function bagZoneHeight(count: number, zoneWidth = BAG_ZONE_DEFAULT_WIDTH): number {
  const shown = clamp(count, 0, OPEN_BUBBLE_MAX)
  return shown ? Math.max(BAG_ZONE_MIN_HEIGHT, heightOf(bagRowsFor(shown, zoneWidth))) : BAG_ZONE_MIN_HEIGHT
}

export function bubbleCollides(
  placed: readonly Placed[],
  x: number,
  y: number,
  w: number,
  zoneWidth: number,
): boolean {
  return placed.some((other) => {
    const apart = (Math.abs(x - other.xPct) / 100) * usable(zoneWidth)
    return (
      apart < (w + other.w) / 2 + BUBBLE_SPACE_X && Math.abs(y - other.top) < BUBBLE_HEIGHT + BUBBLE_SPACE_Y
    )
  })
}

/** The rows of a zone from one outwards, below before above. */
function rowsAround(home: number, rows: number): number[] {
  const steps = Array.from({ length: rows - 1 }, (_, at) => [home + at + 1, home - at - 1])
  return [home, ...steps.flat()].filter((row) => row >= 0 && row < rows)
}

/** Places the newest questions, which come first, near the mouth of the bag. */
export function layoutBagBubbles(
  open: readonly Pick<AskBagItem, 'id' | 'text'>[],
  zoneWidth = BAG_ZONE_DEFAULT_WIDTH,
): { height: number; slots: BubbleSlot[] } {
  const shown = open.slice(0, OPEN_BUBBLE_MAX)
  const height = bagZoneHeight(shown.length, zoneWidth)
  const rows = Math.max(1, Math.floor((height - 2 * EDGE) / BAG_ROW_PITCH))
  const counts = slotCounts(rows, zoneWidth)
  const free = counts.map((count) => Array.from({ length: count }, (_, slot) => slot))
  const homes = counts.flatMap((count, row) => Array<number>(count).fill(row))
  const slots: BubbleSlot[] = []

  /** A free place of a row, a little off its middle so that nothing looks ruled. */
  function placeIn(row: number, id: string, w: number): { x: number; y: number } | undefined {
    const left = free[row]!
    const count = counts[row]!
    const slot = left[Math.floor(seededUnit(id, 31 + row) * left.length)]
    if (slot === undefined) return undefined
    const jitter = (seededUnit(id, 11 + row) - 0.5) * 2 * BUBBLE_JITTER_Y
    const y = clamp(rowTop(row) + jitter, EDGE, height - BUBBLE_HEIGHT - EDGE)
    const [from, to] = bagRowRange(y, w, height, zoneWidth)
    const step = (to - from) / Math.max(1, count - 1)
    const middle = count === 1 ? (from + to) / 2 : from + step * slot
    const spare = Math.max(0, (step / 100) * usable(zoneWidth) - (w + BUBBLE_SPACE_X))
    const swing = (Math.min(SWING_MAX, spare / 2) / usable(zoneWidth)) * 100
    const swung = clamp(middle + (seededUnit(id, 71 + row) - 0.5) * 2 * swing, from, to)
    const x = [swung, middle].find((at) => !bubbleCollides(slots, at, y, w, zoneWidth))
    if (x === undefined) return undefined
    left.splice(left.indexOf(slot), 1)
    return { x, y }
  }

  /** Any gap of a row, for a bubble that fits no place. */
  function squeezeInto(row: number, w: number): { x: number; y: number } | undefined {
    const y = clamp(rowTop(row), EDGE, height - BUBBLE_HEIGHT - EDGE)
    const [from, to] = bagRowRange(y, w, height, zoneWidth)
    const tries = Array.from({ length: 11 }, (_, at) => from + ((to - from) * at) / 10)
    const x = tries.find((at) => !bubbleCollides(slots, at, y, w, zoneWidth))
    return x === undefined ? undefined : { x, y }
  }

  shown.forEach(({ id, text }, index) => {
    const w = bubbleWidth(text, zoneWidth)
    const home = homes[Math.min(homes.length - 1, Math.floor((index * homes.length) / shown.length))]!
    const near = rowsAround(home, rows)
    const { x, y } = firstOf(near, (row) => placeIn(row, id, w)) ??
      firstOf(near, (row) => squeezeInto(row, w)) ?? {
        x: 50,
        y: clamp(EDGE + home * BAG_ROW_PITCH, EDGE, height - BUBBLE_HEIGHT - EDGE),
      }
    slots.push({
      xPct: round(x, 2),
      top: round(y, 1),
      w,
      h: BUBBLE_HEIGHT,
      rot: (seededUnit(id, 3) - 0.5) * 7,
      dur: 3.2 + seededUnit(id, 1) * 2.4,
      delay: -seededUnit(id, 2) * 6,
    })
  })
  return { height, slots }
}

function firstOf<A, B>(list: readonly A[], find: (one: A) => B | undefined): B | undefined {
  for (const one of list) {
    const found = find(one)
    if (found !== undefined) return found
  }
  return undefined
}

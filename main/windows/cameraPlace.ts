import type { PageRect } from '../../common/records/shell'

interface Box {
  x: number
  y: number
  width: number
  height: number
}

const DEF_W = 300
export const MIN_W = 200
const MAX_W = 460
/** The native title bar counts in the outer size. */
const TITLE_BAR = 32
/** Clear of the main window's title bar and top menu. */
const BESIDE = { x: 24, y: 96 }
const ALONE = { x: 24, y: 24 }

const within = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)

/** Outer size of the camera window: as wide as what it covers, with a 4:3 picture. */
export function cameraSize(anchor?: PageRect | null): { width: number; height: number } {
  const width = within(Math.round(anchor?.w || DEF_W), MIN_W, MAX_W)
  return { width, height: Math.round(width * 0.75) + TITLE_BAR }
}

/** Where the window wants to stand: over the anchor, else beside its parent's corner. */
export function wantedPlace(anchor?: PageRect | null, parent?: { outer: Box; content: Box } | null) {
  if (!parent) return ALONE
  if (!anchor) return { x: parent.outer.x + BESIDE.x, y: parent.outer.y + BESIDE.y }
  return { x: parent.content.x + anchor.x, y: parent.content.y + anchor.y }
}

/** Keeps the window on the display; one that is larger than the work area starts at its corner. */
export function keepInside(window: Box, area: Box): { x: number; y: number } {
  const fit = (at: number, size: number, start: number, length: number) =>
    Math.round(within(at, start, Math.max(start, start + length - size)))
  return {
    x: fit(window.x, window.width, area.x, area.width),
    y: fit(window.y, window.height, area.y, area.height),
  }
}

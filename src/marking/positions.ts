/** Where the marks of a question stand on its photo, in percent of its width and height. */
import type { MarkPoint } from '../../common/records/assignment'

export interface Size {
  w: number
  h: number
}

const isArea = (points: readonly MarkPoint[], w: number, h: number) => points.length >= 3 && w > 0 && h > 0

export function boundsOf(points: readonly MarkPoint[]) {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) }
}

const percent = (part: number, whole: number) => Math.min(100, Math.max(0, (part * 100) / whole))

/** The number stands above the upper left corner of its box, or `inside` where the photo ends there. */
export function questionNumberPosition(points: readonly MarkPoint[], w: number, h: number) {
  if (!isArea(points, w, h)) return { left: 0, top: 0, inside: true }
  const { left, top } = boundsOf(points)
  return { left: percent(left, w), top: percent(top, h), inside: top / h < 0.03 }
}

/** The ✗ stands beside the upper right corner of an answer, or beside the left one (`flip`) at the photo's edge. */
export function answerMarkPosition(points: readonly MarkPoint[], w: number, h: number) {
  if (!isArea(points, w, h)) return undefined
  const bounds = boundsOf(points)
  const [right, top] = [percent(bounds.right, w), percent(bounds.top, h)]
  const flip = right > 82
  return { left: flip ? percent(bounds.left, w) : right, top, flip, inside: top < 4 }
}

const whole = (n: number) => (Number.isFinite(n) ? Math.round(n) : 0)

export const polygonPoints = (points: readonly MarkPoint[]): string =>
  points.length < 3 ? '' : points.map(({ x, y }) => `${whole(x)},${whole(y)}`).join(' ')

/** The arithmetic of the weekly bars. */
import type { WeekBucket } from '../../assignment/wrongStats'

export const TREND = { width: 240, height: 56, axis: 42 }

interface TrendBar {
  x: number
  w: number
  /** The heights of the two parts; the mastered one stands on the axis. */
  open: number
  mastered: number
}

export function trendBars(weeks: readonly WeekBucket[]): TrendBar[] {
  const slot = TREND.width / Math.max(1, weeks.length)
  const w = Math.max(3, slot - 2)
  const tallest = Math.max(1, ...weeks.map(({ total }) => total))
  return weeks.map(({ total, mastered }, at) => {
    const height = total ? Math.max(3, (total / tallest) * TREND.axis) : 0
    const done = total ? (mastered / total) * height : 0
    return { x: at * slot + (slot - w) / 2, w, open: height - done, mastered: done }
  })
}

/**
 * What stands under the bars. Many leave room for the first, the last and a few between that don't touch it; those
 * that name two days, for the two ends alone.
 */
export function trendLabels(weeks: readonly Pick<WeekBucket, 'label'>[]): string[] {
  const last = weeks.length - 1
  const wide = weeks.some(({ label }) => label.includes('–'))
  const step = weeks.length <= 6 ? 1 : wide ? last : Math.ceil(weeks.length / 3)
  return weeks.map(({ label }, at) => (at === last || (at % step === 0 && last - at >= step) ? label : ''))
}

/** The Chinese wording of days, times and durations. */
import { addDays, dateOf, dayStr, isDayStr } from './days'

const WEEKDAY_LABELS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'] as const

export const weekdayLabel = (day: string): string =>
  isDayStr(day) ? (WEEKDAY_LABELS[dateOf(day).getDay()] ?? '') : ''

/** 3月5日, with the year in front unless it is the current one. */
export function dayLabel(day: string): string {
  if (!isDayStr(day)) return day
  const [year, month, date] = day.split('-').map(Number)
  return `${year === new Date().getFullYear() ? '' : `${year}年`}${month}月${date}日`
}

export function relativeDayLabel(day: string, now: Date | number = Date.now()): string {
  const today = dayStr(now)
  if (day === today) return '今天'
  if (day === addDays(today, -1)) return '昨天'
  if (day === addDays(today, -2)) return '前天'
  return dayLabel(day)
}

/** 今天3月5日（周三） */
export const dayHeading = (day: string, today = dayStr()): string =>
  `${day === today ? '今天' : ''}${dayLabel(day)}（${weekdayLabel(day)}）`

type Time = number | null | undefined

const two = (n: number) => String(n).padStart(2, '0')
/** 08:07 */
export const hoursMinutes = (at: Date): string => `${two(at.getHours())}:${two(at.getMinutes())}`

/** The moment of a stored time; none for a missing time or one that is no date. */
function momentOf(ms: Time): Date | undefined {
  const at = new Date(ms ?? NaN)
  return Number.isNaN(at.getTime()) ? undefined : at
}

/** 3/5 08:07 */
export function shortDateTime(ms: Time): string {
  const at = ms ? momentOf(ms) : undefined
  return at ? `${at.getMonth() + 1}/${at.getDate()} ${hoursMinutes(at)}` : ''
}

/** 2025-03-05 08:07 */
export function dateTimeToMinute(ms: Time): string {
  const at = ms && ms > 0 ? momentOf(ms) : undefined
  return at ? `${dayStr(at)} ${hoursMinutes(at)}` : ''
}

/** 2025-03-05 08:07:09 */
export function dateTimeToSecond(ms: Time): string {
  const toMinute = dateTimeToMinute(ms)
  return toMinute && `${toMinute}:${two(new Date(ms ?? 0).getSeconds())}`
}

/** 20250305080709, for file names. */
export const timeDigits = (at: Date): string => dateTimeToSecond(at.getTime()).replace(/\D/g, '')

/** 3月5日08:07:09 */
export function shotTimeLabel(ms: Time): string {
  const at = momentOf(ms)
  return at ? `${at.getMonth() + 1}月${at.getDate()}日${hoursMinutes(at)}:${two(at.getSeconds())}` : ''
}

export function durationText(ms: Time): string {
  const minutes = Math.floor((ms || 0) / 60_000)
  if (minutes < 1) return '不到 1 分钟'
  if (minutes < 60) return `${minutes} 分钟`
  const rest = minutes % 60
  return `${Math.floor(minutes / 60)} 小时${rest ? ` ${rest} 分钟` : ''}`
}

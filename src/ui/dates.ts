/** Arithmetic on days as local `YYYY-MM-DD` texts and on months as year and month from 1. */
import { todayStr } from '../../common/time/date'

const two = (n: number) => String(n).padStart(2, '0')

export const WEEKDAY_LABELS = ['周日', '周一', '周二', '周三', '周四', '周五', '周六'] as const

export type YearMonth = { y: number; m: number }

const dateOf = (day: string) => new Date(`${day}T00:00:00`)

export function addDays(day: string, count: number): string {
  const date = dateOf(day)
  date.setDate(date.getDate() + count)
  return todayStr(date)
}

export const weekdayLabel = (day: string) => WEEKDAY_LABELS[dateOf(day).getDay()] ?? ''

/** Reads the start of a day or month text; the current month when there is none. */
export function parseYearMonth(text: string): YearMonth {
  const [y, m] = text.split('-').map(Number)
  if (y && m) return { y, m }
  const now = new Date()
  return { y: now.getFullYear(), m: now.getMonth() + 1 }
}

export function shiftMonth({ y, m }: YearMonth, count: number): YearMonth {
  const months = y * 12 + (m - 1) + count
  return { y: Math.floor(months / 12), m: (((months % 12) + 12) % 12) + 1 }
}

/** The six weeks of a calendar page, from the Monday on or before the 1st. */
export function monthGrid({ y, m }: YearMonth): string[] {
  const first = `${String(y).padStart(4, '0')}-${two(m)}-01`
  const monday = addDays(first, -((dateOf(first).getDay() + 6) % 7))
  return Array.from({ length: 42 }, (_, at) => addDays(monday, at))
}

/** A typed date such as 2026/3/5, 2026年3月5日 or 20260305 as a day, or an empty text when it is none. */
export function readDay(text: string): string {
  const [, y, m, d] = /^\s*(\d{4})\D?(\d{1,2})\D?(\d{1,2})\D?\s*$/.exec(text) ?? []
  if (!y || !m || !d) return ''
  const day = `${y}-${m.padStart(2, '0')}-${d.padStart(2, '0')}`
  // The platform turns 31 February into March, so the way there and back shows a day that doesn't exist.
  return todayStr(dateOf(day)) === day ? day : ''
}

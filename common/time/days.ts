/** Arithmetic on days as local `YYYY-MM-DD` texts and on months as year and month from 1. */
import { isValidDate, todayStr } from './date'

/** The day of a moment, by default today. */
export const dayStr = todayStr
export const isDayStr = isValidDate

type YearMonth = { y: number; m: number }

/** Local midnight of the day. */
export const dateOf = (day: string) => new Date(`${day}T00:00:00`)

/** How many days after the Monday of its week a day stands. */
const afterMonday = (day: string) => (dateOf(day).getDay() + 6) % 7

export function addDays(day: string, count: number): string {
  const date = dateOf(day)
  date.setDate(date.getDate() + count)
  return dayStr(date)
}

/** The first day of the week, which runs from Monday to Sunday. */
export const mondayOf = (day = dayStr()) => addDays(day, -afterMonday(day))

/** Both bounds count as inside, and an empty one is none. */
export function dayInRange(day: string, from = '', to = ''): boolean {
  const clean = day.trim()
  if (!clean) return !from && !to
  return (!from || from <= clean) && (!to || clean <= to)
}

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
  const monday = mondayOf(`${String(y).padStart(4, '0')}-${String(m).padStart(2, '0')}-01`)
  return Array.from({ length: 42 }, (_, at) => addDays(monday, at))
}

/** A typed date such as 2026/3/5, 2026年3月5日 or 20260305 as a day, or an empty text when it is none. */
export function readDay(text: string): string {
  const [, y, m, d] = /^\s*(\d{4})\D?(\d{1,2})\D?(\d{1,2})\D?\s*$/.exec(text) ?? []
  if (!y || !m || !d) return ''
  const day = `${y}-${m.padStart(2, '0')}-${d.padStart(2, '0')}`
  // The platform turns 31 February into March, so the way there and back shows a day that doesn't exist.
  return dayStr(dateOf(day)) === day ? day : ''
}

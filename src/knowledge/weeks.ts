/** The weeks of the knowledge base and what they are called. */
import { addDays, dayStr, isDayStr, mondayOf } from '../../common/time/days'

export interface KbWeekBucket {
  /** The Monday. */
  from: string
  to: string
  /** How many pieces of homework with a map it has. */
  count: number
}

export const KB_MAX_WEEKS = 520

/** The weeks that have something, and always the current and the selected one; the newest first. */
export function kbWeekBuckets(
  periods: readonly string[],
  limit = 8,
  today = '',
  selected = '',
): KbWeekBucket[] {
  const counts = new Map([[mondayOf(today || dayStr()), 0]])
  const add = (period: string, more: number) => {
    const day = period.trim()
    if (!isDayStr(day)) return
    const monday = mondayOf(day)
    counts.set(monday, (counts.get(monday) ?? 0) + more)
  }
  add(selected, 0)
  for (const period of periods) add(period ?? '', 1)
  return [...counts]
    .map(([from, count]) => ({ from, to: addDays(from, 6), count }))
    .sort((a, b) => (a.from < b.from ? 1 : -1))
    .slice(0, Math.max(limit, 1))
}

/** The Monday of the week to show: the selected one, else the newest that has something. */
export function pickKbWeek(buckets: readonly KbWeekBucket[], selected: string): string {
  const shown =
    buckets.find(({ from }) => from === selected) ?? buckets.find(({ count }) => count > 0) ?? buckets[0]
  return shown?.from ?? ''
}

export const periodText = (from: string, to: string): string =>
  from && to && from !== to ? `${from} ~ ${to}` : from || to

/** 3月2日-3月8日, with the years where they differ. */
export function weekRangeLabel(from: string, to: string): string {
  if (!isDayStr(from) || !isDayStr(to)) return periodText(from, to)
  const withYear = from.slice(0, 4) !== to.slice(0, 4)
  return [from, to]
    .map((day) => {
      const [year, month, date] = day.split('-')
      return `${withYear ? `${year}年` : ''}${Number(month)}月${Number(date)}日`
    })
    .join('-')
}

/** 03/02 */
export function kbDayLabel(date: string): string {
  const [, day] = /^\d{4}-(\d{2}-\d{2})$/.exec(date) ?? []
  return day?.replace('-', '/') ?? date.trim()
}

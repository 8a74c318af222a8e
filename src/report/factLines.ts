/** How the facts write what is in a record, and what they know of the time that they tell of. */
import { DIAG_LABEL_MAX } from '../../common/lecture/diagnosis'
import { cut, cutToWidth } from '../../common/text/cut'
import { isDayStr } from '../../common/time/days'
import { firstDayOf } from './segments'

/** Weeks, subjects and stretches of work. */
export const FACTS_ROWS = 8

export interface Span {
  today: string
  days: number
  /** Empty without a window. */
  first: string
  /** The window begins with the days that a question names; this is the last one of them. */
  until: string
  /** Whether a day is inside; a day to come is, since only the clock can be wrong. */
  has: (day: string) => boolean
}

export function spanOf(today: string, days: number, until = ''): Span {
  const first = firstDayOf(today, days)
  return {
    today,
    days,
    first,
    until: first && until > first ? until : first,
    has: (day) => !first || (isDayStr(day) && day >= first),
  }
}

/** Every fact stands on a line of its own, so no text of a record may bring another one. */
export const short = (text: string | undefined, length = Infinity): string => {
  const line = (text ?? '').replace(/\s+/g, ' ').trim()
  return cut(line, length)
}

/** A point or a cause whole: a part of its name says something else. */
export const named = (text: string | undefined): string => cutToWidth(short(text), DIAG_LABEL_MAX)

/** The amount of each key, the largest first; equal ones in the order in which they came. */
export function sums<T>(
  items: readonly T[],
  keyOf: (item: T) => string,
  amountOf: (item: T) => number = () => 1,
) {
  const amounts = new Map<string, number>()
  for (const item of items) amounts.set(keyOf(item), (amounts.get(keyOf(item)) ?? 0) + amountOf(item))
  return [...amounts].sort(([, a], [, b]) => b - a)
}

export const when = (condition: unknown, ...lines: string[]): string[] => (condition ? lines : [])

export const newestFirst = (a: { date: string }, b: { date: string }) =>
  a.date === b.date ? 0 : a.date < b.date ? 1 : -1

/** The last weeks are asked about row by row, more than that by what they have in common. */
const ROWS_OF_WEEKS = 80
const ROWS = 40
const OLDER_ROWS = 20

/**
 * The newest ones, each as `textOf` tells it, and those of the days that the question names. `name` and `unit` say what
 * they are, `columns` what a row holds. Of the others, some that people ask for follow.
 */
export function newestLines<T extends { date: string }>(
  rows: readonly T[],
  { days, first, until }: Span,
  [unit, name, columns]: readonly [unit: string, name: string, columns: string],
  textOf: (row: T) => string,
  asked?: readonly [name: string, is: (row: T) => boolean],
): string[] {
  if (!rows.length) return []
  const count = days > 0 && days <= 21 ? ROWS_OF_WEEKS : ROWS
  const listed: T[] = []
  const older: T[] = []
  rows.toSorted(newestFirst).forEach((row, at) => {
    ;(at < count || (row.date && row.date <= until) ? listed : older).push(row)
  })
  const more = older.length
  const [what, is] = asked ?? []
  const still = is ? older.filter(is).slice(0, OLDER_ROWS) : []
  const which = listed.length > count ? `（和 ${first}${until > first ? ` 到 ${until}` : ' 那天'}的）` : ''
  return [
    more > 0
      ? `- 最近 ${count} ${unit}${which}${name}（${columns}；更早的 ${more} ${unit}没有列出）：`
      : `- 都有哪些${name}（${columns}）：`,
    ...listed.map((row) => `  - ${textOf(row)}`),
    ...when(still.length, `- 没有列出的里面${what}的（最多 ${OLDER_ROWS} ${unit}，从近到远）：`),
    ...still.map((row) => `  - ${textOf(row)}`),
  ]
}

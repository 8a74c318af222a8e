/** What happened when: the facts by days and months, and periods beside each other. */
import { addDays, isDayStr } from '../../common/time/days'
import { weekdayLabel } from '../../common/time/labels'
import type { CompanionSegment } from './segments'

const DAYS_MAX = 30
const MONTHS_MAX = 12

/** Records of one kind: each is its day, or a stretch of work that counts by its minutes. */
export type Counted = [name: string, unit: string, records: readonly (string | CompanionSegment)[]]

/** The amount of each kind for whatever `keyOf` makes of the days; records without a day are left out. */
function amountsBy(counted: readonly Counted[], keyOf: (day: string) => string): Map<string, number[]> {
  const amounts = new Map<string, number[]>()
  counted.forEach(([, , records], kind) => {
    for (const record of records) {
      const [day, amount] = typeof record === 'object' ? [record.day, record.minutes] : [record, 1]
      const key = isDayStr(day) && keyOf(day)
      if (!key) continue
      const row = amounts.get(key) ?? counted.map(() => 0)
      row[kind]! += amount
      amounts.set(key, row)
    }
  })
  return amounts
}

/** Calendar weeks can't be compared on a Wednesday. */
export function compareLine(today: string, counted: readonly Counted[]): string {
  const week = addDays(today, -6)
  const before = addDays(today, -13)
  const sums = amountsBy(counted, (day) => (day >= week ? 'now' : day >= before ? 'before' : ''))
  const counts = counted.map(
    ([name, unit], kind) =>
      `${name} ${sums.get('now')?.[kind] ?? 0} / ${sums.get('before')?.[kind] ?? 0} ${unit}`,
  )
  return `- 比较（最近 7 天 / 再往前 7 天）：${counts.join('；')}`
}

const rowText = (counted: readonly Counted[], amounts: readonly number[] = []): string =>
  counted
    .flatMap(([name, unit], kind) => (amounts[kind] ? `${name} ${amounts[kind]} ${unit}` : []))
    .join('、')

/** One line for each day, and for each month where the facts reach further back. `first` is empty without a window. */
export function calendarLines(today: string, first: string, counted: readonly Counted[]): string[] {
  const byDay = amountsBy(counted, (day) => day)
  if (first === today || byDay.size === 0) return []
  const limit = addDays(today, 1 - DAYS_MAX)
  const start = first > limit ? first : limit
  const lines: string[] = []
  for (let day = today; day >= start; day = addDays(day, -1)) {
    const said = rowText(counted, byDay.get(day))
    if (said) {
      lines.push(`  - ${day}（${weekdayLabel(day)}）：${said}`)
      continue
    }
    let from = day
    while (from > start && !byDay.has(addDays(from, -1))) from = addDays(from, -1)
    lines.push(
      `  - ${from === day ? `${day}（${weekdayLabel(day)}）` : `${from} 到 ${day} 每一天`}：没有任何记录`,
    )
    day = from
  }
  const months = [...amountsBy(counted, (day) => (day <= today ? day.slice(0, 7) : ''))]
    .sort(([a], [b]) => (a < b ? 1 : -1))
    .slice(0, MONTHS_MAX)
  return [
    '## 六、按日子看',
    '- 每一天（从近到远；没写出来的项就是没有记录，没有用时不等于没写作业；作业和错题按作业的日期算）：',
    ...lines,
    ...(months.length > 1 && start !== first
      ? ['- 每个月（从近到远）：', ...months.map(([month, row]) => `  - ${month}：${rowText(counted, row)}`)]
      : []),
  ]
}

/** How often each name came up lately and before, for those that did; nothing while there is no earlier time. */
export function trendLine(
  title: string,
  today: string,
  named: readonly (readonly [name: string, day: string])[],
): string[] {
  const month = addDays(today, -29)
  const before = addDays(today, -59)
  const counts = new Map<string, [now: number, before: number]>()
  for (const [name, day] of named) {
    if (!isDayStr(day) || day < before) continue
    const count = counts.get(name) ?? [0, 0]
    count[day >= month ? 0 : 1]++
    counts.set(name, count)
  }
  if (!counts.size) return []
  const rows = [...counts].sort(([, a], [, b]) => b[0] - a[0] || b[1] - a[1]).slice(0, 12)
  return [
    `- ${title}（最近 30 天 / 再往前 30 天）：${rows.map(([name, [a, b]]) => `${name} ${a} / ${b} 条`).join('；')}`,
  ]
}

import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { addDays, dayInRange, isDayStr, mondayOf, monthGrid, parseYearMonth, shiftMonth } from './days'
import {
  dateTimeToMinute,
  dateTimeToSecond,
  dayHeading,
  dayLabel,
  durationText,
  relativeDayLabel,
  shortDateTime,
  shotTimeLabel,
  weekdayLabel,
} from './labels'

const at = new Date(2025, 2, 5, 8, 7, 9).getTime()

beforeEach(() => vi.useFakeTimers({ now: new Date(2025, 2, 1, 23, 30) }))
afterEach(() => vi.useRealTimers())

test.each([
  ['2025-03-01', '今天'],
  ['2025-02-28', '昨天'],
  ['2025-02-27', '前天'],
  ['2025-03-02', '3月2日'],
  ['2024-12-31', '2024年12月31日'],
  ['2025-3-5', '2025-3-5'],
])('%s is called %s', (day, label) => expect(relativeDayLabel(day)).toBe(label))

it('names days', () => {
  expect(dayHeading('2025-03-01')).toBe('今天3月1日（周六）')
  expect(dayHeading('2025-03-05')).toBe('3月5日（周三）')
  expect([weekdayLabel('2025-3-5'), dayLabel('明天')]).toEqual(['', '明天'])
  expect(isDayStr('2025-3-5')).toBe(false)
})

test.each([
  ['2025-03-02', '2025-02-24'],
  ['2025-03-03', '2025-03-03'],
  ['2025-01-01', '2024-12-30'],
])('the week of %s begins on %s', (day, monday) => expect(mondayOf(day)).toBe(monday))

it('counts days and months across their ends', () => {
  expect(addDays('2024-12-31', 1)).toBe('2025-01-01')
  expect(shiftMonth({ y: 2025, m: 1 }, -1)).toEqual({ y: 2024, m: 12 })
  expect(shiftMonth({ y: 2025, m: 12 }, 1)).toEqual({ y: 2026, m: 1 })
  expect(parseYearMonth('2024-00')).toEqual({ y: 2025, m: 3 })
  const september = monthGrid({ y: 2025, m: 9 })
  expect([september.length, september[0], september[41]]).toEqual([42, '2025-09-01', '2025-10-12'])
  expect(monthGrid({ y: 2025, m: 3 })[0]).toBe('2025-02-24')
})

test.each([
  ['', '', '', true],
  ['', '2025-03-01', '', false],
  ['2025-03-01', '2025-03-01', '2025-03-01', true],
  [' 2025-03-02 ', '', '2025-03-01', false],
  ['2025-02-28', '2025-03-01', '', false],
])('day "%s" in "%s" to "%s": %s', (day, from, to, inside) => expect(dayInRange(day, from, to)).toBe(inside))

it('writes times, and nothing for a missing or broken one', () => {
  const formats = [shortDateTime, dateTimeToMinute, dateTimeToSecond, shotTimeLabel]
  expect(formats.map((format) => format(at))).toEqual([
    '3/5 08:07',
    '2025-03-05 08:07',
    '2025-03-05 08:07:09',
    '3月5日08:07:09',
  ])
  for (const format of formats)
    expect([format(undefined), format(NaN), format(Infinity)]).toEqual(['', '', ''])
})

test.each([
  [59, '不到 1 分钟'],
  [60, '1 分钟'],
  [3599, '59 分钟'],
  [3600, '1 小时'],
  [3660, '1 小时 1 分钟'],
])('%i seconds read %s', (seconds, text) => expect(durationText(seconds * 1000)).toBe(text))

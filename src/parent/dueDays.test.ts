/*
 * Checks which days `DueDays` keeps in `localStorage`, and for whom. Each call of `opened` makes a
 * new instance for the same user, as a restart would, so only what was stored carries over.
 */
import { beforeEach, expect, test } from 'vitest'
import { DueDays } from './dueDays'

beforeEach(() => localStorage.clear())

const opened = () => {
  const days = new DueDays()
  days.open('u1')
  return days
}

test('an evening that parents were not told of waits over a month off and a clock that was years away', () => {
  opened().note('2026-06-30')
  opened().note('2015-01-01')
  expect(opened().before('2031-01-01')).toEqual(['2015-01-01', '2026-06-30'])
  expect(opened().before('2026-09-01')).toEqual(['2015-01-01', '2026-06-30'])
  const days = opened()
  // Adds 30 days of August to the two old ones; the oldest 2 of 32 must go.
  for (let day = 10; day < 40; day++) days.note(`2026-08-${day % 30 || 30}`)
  expect(days.before('2026-09-01')).toHaveLength(30)
})

test('the latest days that were told are remembered, whatever the clock says in between', () => {
  const days = opened()
  for (const day of ['2026-03-01', '2031-03-01', '2026-03-02']) days.told(day)
  expect(['2026-03-01', '2026-03-02'].map((day) => days.hasTold(day))).toEqual([true, true])
})

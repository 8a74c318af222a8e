/*
 * Checks when followToday moves the shown day on, using a set clock and a bridge without homework.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { fakeBridge } from '../bridge'
import { currentDay, followToday, selectDay } from './day'

beforeEach(() => {
  // Only the date is faked; timers run as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  fakeBridge({ listAssignments: async () => [] })
})
afterEach(() => {
  fakeBridge(null)
  vi.useRealTimers()
})

it('shows the new day to a pupil who comes back in the morning, but keeps an evening and a chosen day', () => {
  const evening = todayStr()
  const comeBack = (day: string, time: string) => {
    vi.setSystemTime(new Date(`${day}T${time}`))
    followToday()
    return currentDay()
  }
  const morning = addDays(evening, 1)
  // Half past midnight still belongs to the evening before, while 15:30 on the same date doesn't.
  expect(comeBack(morning, '00:30')).toBe(evening)
  expect(comeBack(morning, '15:30')).toBe(morning)
  selectDay(evening)
  expect(comeBack(addDays(evening, 2), '15:30')).toBe(evening)
})

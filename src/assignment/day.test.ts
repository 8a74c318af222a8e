import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { fakeBridge } from '../bridge'
import { titleOrHeading } from './display'
import { currentDay, followToday, reloadDay, selectDay, useDay, watchToday } from './day'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  fakeBridge({ listAssignments: async () => [] })
})
afterEach(() => {
  fakeBridge(null)
  vi.useRealTimers()
})

it('shows the new day to a pupil who comes back later, but keeps an evening and a day that he chooses', () => {
  const evening = todayStr()
  const comeBack = (day: string, time: string) => {
    vi.setSystemTime(new Date(`${day}T${time}`))
    followToday()
    return currentDay()
  }
  const morning = addDays(evening, 1)
  expect(comeBack(morning, '00:30')).toBe(evening)
  expect(comeBack(morning, '15:30')).toBe(morning)
  selectDay(evening)
  expect(comeBack(morning, '23:30')).toBe(evening)
  const later = addDays(evening, 2)
  expect([comeBack(later, '03:59'), comeBack(later, '15:30')]).toEqual([evening, later])
  // Asleep for days: that evening is long over.
  expect(comeBack(addDays(evening, 5), '00:30')).toBe(addDays(evening, 5))
})

it('shows the new day in a window that was in front all night', async () => {
  vi.useFakeTimers()
  const end = watchToday()
  const evening = todayStr()
  vi.setSystemTime(new Date(`${evening}T20:00`))
  followToday()
  selectDay(evening)
  vi.setSystemTime(new Date(`${addDays(evening, 1)}T07:00`))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(currentDay()).toBe(addDays(evening, 1))
  end()
})

it('takes a record that lacks members, as an old backup may bring it', async () => {
  const bare = { id: 'a20250305-01', date: currentDay(), type: 'recite' } as Assignment
  fakeBridge({ listAssignments: async () => [bare] })
  await reloadDay()
  const [shown] = useDay.getState().assignments
  expect(shown).toMatchObject({ ...bare, images: { before: [], after: [] }, createdAt: 0 })
  expect(titleOrHeading(shown!)).toBe('背诵')
})

/*
 * Drives the shown day by setting the system clock and calling followToday, as a pupil's return to
 * the window would, then checks which day's list is selected. The store, the last day seen and the
 * ids noted as registered live in module variables that nothing here resets, so a test starts from
 * whatever day the one before it left. Dates are counted from the real today rather than fixed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { fakeBridge } from '../bridge'
import { titleOrHeading } from './display'
import { currentDay, followToday, noteRegistered, reloadDay, selectDay, useDay, watchToday } from './day'

beforeEach(() => {
  // Faking Date alone lets setTimeout and promises run for real, which reloads started by a change
  // of day rely on.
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
  // At 00:30 the hour is below NIGHT_ENDS and the last day seen is exactly yesterday, so the
  // evening lasts on.
  expect(comeBack(morning, '00:30')).toBe(evening)
  expect(comeBack(morning, '15:30')).toBe(morning)
  selectDay(evening)
  // The morning was already taken over at 15:30, so followToday returns early and leaves the
  // pupil's own choice alone.
  expect(comeBack(morning, '23:30')).toBe(evening)
  const later = addDays(evening, 2)
  expect([comeBack(later, '03:59'), comeBack(later, '15:30')]).toEqual([evening, later])
  // Asleep for days: that evening is long over.
  expect(comeBack(addDays(evening, 5), '00:30')).toBe(addDays(evening, 5))
})

it('shows the new day in a window that was in front all night', async () => {
  // All timers are faked this time, and before watchToday, so that its interval belongs to the
  // fake clock.
  vi.useFakeTimers()
  const end = watchToday()
  const evening = todayStr()
  vi.setSystemTime(new Date(`${evening}T20:00`))
  followToday()
  selectDay(evening)
  vi.setSystemTime(new Date(`${addDays(evening, 1)}T07:00`))
  // Setting the time fires no timer; advancing by one interval does, with the hour at 7 and so
  // past the night.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(currentDay()).toBe(addDays(evening, 1))
  end()
})

it('brings today’s homework along when the clock is set right, and nothing else', async () => {
  const right = todayStr()
  const heads = [
    { id: 'fresh', date: '2015-01-01' },
    { id: 'planned', date: '2015-01-02' },
    { id: 'earlier', date: '2015-01-01' },
  ]
  const moved: unknown[] = []
  fakeBridge({
    listAssignments: async () => [],
    listAssignmentHeads: async () => heads as never,
    patchAssignment: async (id, { date }) => (moved.push([id, date]), null),
  })
  vi.setSystemTime(new Date('2015-01-01T18:00'))
  // This jump back counts as a clock being set too, but moves nothing, since no id has been noted
  // yet.
  followToday()
  noteRegistered('fresh')
  noteRegistered('planned')
  vi.setSystemTime(new Date(`${right}T18:00`))
  followToday()
  // Only 'fresh' is both noted and dated on the day being left: 'planned' lies a day later, and
  // 'earlier' was not noted. The move runs unawaited, hence the polling.
  await vi.waitFor(() => expect(moved).toEqual([['fresh', right]]))
  expect(currentDay()).toBe(right)
  // An ordinary morning brings nothing.
  vi.setSystemTime(new Date(`${addDays(right, 1)}T18:00`))
  followToday()
  await Promise.resolve()
  expect(moved).toHaveLength(1)
})

it('takes a record that lacks members, as an old backup may bring it', async () => {
  // The date must be the current day, or the list would be dropped on arrival as one the pupil has
  // moved on from.
  const bare = { id: 'a20250305-01', date: currentDay(), type: 'recite' } as Assignment
  fakeBridge({ listAssignments: async () => [bare] })
  await reloadDay()
  const [shown] = useDay.getState().assignments
  expect(shown).toMatchObject({ ...bare, images: { before: [], after: [] }, createdAt: 0 })
  expect(titleOrHeading(shown!)).toBe('背诵')
})

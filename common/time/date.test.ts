import { expect, test } from 'vitest'
import { isValidDate, todayStr } from './date'

test('only whole calendar dates pass the guard', () => {
  for (const good of ['2026-09-28', '2026-02-31', '2026-12-01']) expect(isValidDate(good), good).toBe(true)
  const bad = ['2026-9-28', '2026-13-01', '2026-00-10', '2026-01-32', '2026-01-00', '', ' 2026-01-01']
  for (const value of [...bad, '2026-01-01\n', '../2026-01-01', '2026/01/01', null, 20260101])
    expect(isValidDate(value), JSON.stringify(value)).toBe(false)
})

test('the date is local and padded', () => {
  expect(todayStr(new Date(2026, 0, 5, 0, 0, 1))).toBe('2026-01-05')
  expect(todayStr(new Date(2026, 11, 31, 23, 59, 59))).toBe('2026-12-31')
})

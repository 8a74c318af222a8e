import { expect, test, vi } from 'vitest'

const MINUTE = 60_000

/** Every window begins anew, with the storage that the last one left. */
const open = async () => {
  vi.resetModules()
  return import('./sessionSeen')
}

test('a session ends when its window noted it last, and stays open only while that window sees it', async () => {
  localStorage.clear()
  const first = await open()
  for (let at = 0; at <= 7 * MINUTE; at += 1000) first.seeSession(1000, 1000 + at)
  const end = (window: typeof first, now: number) => window.sessionEnd({ startedAt: 1000 }, 1000 + now) - 1000
  expect([7.5, 9, 60].map((minutes) => end(first, minutes * MINUTE) / MINUTE)).toEqual([7.5, 9, 7])

  // The power went, and nothing more was written.
  const second = await open()
  expect(end(second, 7.5 * MINUTE) / MINUTE).toBe(6)
  second.leaveSession(1000, 1000 + 6 * MINUTE)
  second.seeSession(5000, 5000)
  expect(end(await open(), 90 * MINUTE) / MINUTE).toBe(6)
})

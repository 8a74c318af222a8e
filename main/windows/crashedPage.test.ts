/*
 * Drives the crash handling with a bare event emitter as the page and counts what it does. The
 * mocks and the tests share one object: the tests set the dialog's answer and the quitting flag
 * there and read the counters back.
 */
import { EventEmitter } from 'node:events'
import { setImmediate as turn } from 'node:timers/promises'
import type { BrowserWindow } from 'electron'
import { beforeEach, expect, test, vi } from 'vitest'
import { reviveCrashedPage } from './crashedPage'

/**
 * Vitest moves vi.mock above the imports, so the object its factories use must be hoisted too.
 */
const seen = vi.hoisted(() => ({ loads: 0, asked: 0, answer: 0, quits: 0, quitting: false }))
vi.mock('electron', async (original) => ({
  ...(await original<object>()),
  dialog: { showMessageBox: () => (seen.asked++, Promise.resolve({ response: seen.answer })) },
}))
vi.mock('./page', () => ({ loadPage: () => (seen.loads++, Promise.resolve()) }))
vi.mock('../operations/quitting', () => ({ isQuitting: () => seen.quitting, quitApp: () => seen.quits++ }))

let page: EventEmitter
beforeEach(() => {
  // Refilled in place, because the mocks hold on to this same object.
  Object.assign(seen, { loads: 0, asked: 0, answer: 0, quits: 0, quitting: false })
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  page = new EventEmitter()
  const window = { webContents: page, isDestroyed: () => false, show: () => undefined }
  reviveCrashedPage(window as unknown as BrowserWindow)
})
const crash = async (times = 1, reason = 'crashed') => {
  for (let i = 0; i < times; i++) {
    page.emit('render-process-gone', {}, { reason, exitCode: 1 })
    // The reload waits in setImmediate; this later one resumes after it, so the counters are
    // settled.
    await turn()
  }
}

test('a page that keeps crashing is loaded three times, then the pupil decides', async () => {
  await crash(3)
  expect(seen).toMatchObject({ loads: 3, asked: 0 })
  await crash()
  // The fourth crash asks; answer 0 empties the list and loads once more, so three further reloads
  // come before the next question.
  expect(seen).toMatchObject({ loads: 4, asked: 1, quits: 0 })
  seen.answer = 1
  await crash(4)
  expect(seen).toMatchObject({ loads: 7, asked: 2, quits: 1 })
})

test('crashes that lie far apart never add up, and nothing is loaded while quitting', async () => {
  const clock = vi.spyOn(performance, 'now')
  for (let hour = 1; hour <= 6; hour++) {
    // An hour exceeds the five-minute span, so each crash finds the earlier ones dropped.
    clock.mockReturnValue(hour * 3_600_000)
    await crash()
  }
  clock.mockRestore()
  expect(seen).toMatchObject({ loads: 6, asked: 0 })
  seen.quitting = true
  await crash()
  expect(seen.loads).toBe(6)
})

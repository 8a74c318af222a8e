/*
 * Exercises the log of installs, starts and running time with real files in a temporary folder
 * that stands in for the application's own. The entries are read back through loadUsage, so file
 * naming by month, order and the handling of damaged files are tested along with the writing.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  appendUsage,
  filesOf,
  loadUsage,
  logInstall,
  logStartup,
  RUN_INTERVAL_MS,
  startRunningHeartbeat,
} from './usageLog'
import { whenSaved } from '../base/saves'

let dir: string
const at = (name: string) => path.join(dir, 'usagelog', name)

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'usage-'))
  vi.spyOn(app, 'getPath').mockReturnValue(dir)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  // The folder goes through whenSaved, so that removing it doesn't collide with a save.
  await whenSaved(() => fs.rmSync(dir, { recursive: true, force: true }))
})

test('a version is recorded at its first start only, and again when its entry was lost', async () => {
  const version = vi.spyOn(app, 'getVersion').mockReturnValue('1.0.0')
  // A folder in place of the file makes the append fail. Then no mark may be written, or the
  // second call would skip the version.
  fs.mkdirSync(at('install.json'), { recursive: true })
  await logInstall('pc')
  fs.rmdirSync(at('install.json'))
  await logInstall('pc')
  await logInstall('pc')
  version.mockReturnValue('1.1.0')
  await logInstall('pc')
  expect(
    loadUsage('install')
      .map(({ appVersion }) => appVersion)
      .sort(),
  ).toEqual(['1.0.0', '1.1.0'])
  expect(fs.readFileSync(at('.installed'), 'utf8')).toBe('1.1.0')
})

test('running entries come from period to period with the nickname of that moment', async () => {
  // One second before April: the start belongs to the March file, the first tick half an hour
  // later to the April one.
  vi.useFakeTimers({ now: new Date(2026, 2, 31, 23, 59, 59) })
  let nickname = ' 小明 '
  await logStartup('pc', nickname)
  // An interval of 0 falls back to RUN_INTERVAL_MS.
  const stop = startRunningHeartbeat(() => Promise.resolve({ machineCode: 'pc', nickname }), 0)
  await vi.advanceTimersByTimeAsync(RUN_INTERVAL_MS)
  nickname = '小红'
  await vi.advanceTimersByTimeAsync(RUN_INTERVAL_MS)
  stop()
  await vi.advanceTimersByTimeAsync(RUN_INTERVAL_MS)
  expect(loadUsage('running').map((entry) => entry.nickname)).toEqual(['小红', '小明'])
  // A month of one digit doesn't fit the name pattern, so filesOf leaves this file out.
  fs.writeFileSync(at('startup-2026-5.json'), '[]')
  expect([filesOf('startup'), filesOf('running')]).toEqual([
    ['startup-2026-03.json'],
    ['running-2026-04.json'],
  ])
})

test('a tick that fails is followed by the next one', async () => {
  vi.useFakeTimers({ now: 1e12 })
  // The tick at 1000 ms fails and the one at 2000 ms succeeds, hence one entry.
  const resolve = vi
    .fn()
    .mockRejectedValueOnce(new Error('x'))
    .mockReturnValue({ machineCode: '', nickname: '' })
  const stop = startRunningHeartbeat(resolve, 1000)
  await vi.advanceTimersByTimeAsync(2000)
  stop()
  expect(loadUsage('running')).toHaveLength(1)
})

test('a damaged month is kept aside', async () => {
  const now = new Date(2026, 2, 5).getTime()
  await appendUsage('startup', { at: now, machineCode: 'pc' })
  fs.writeFileSync(at('startup-2026-03.json'), '[{"at":17')
  await appendUsage('startup', { at: now, machineCode: 'pc' })
  expect(loadUsage('startup', 10)).toHaveLength(1)
  // The damaged file under another name, and the new month file.
  expect(fs.readdirSync(path.join(dir, 'usagelog'))).toHaveLength(2)
})

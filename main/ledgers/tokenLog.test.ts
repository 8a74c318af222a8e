/*
 * Exercises the ledger of model and speech calls in a temporary folder, from recording through
 * pruning and queries to prices. Before a test the clock is set to NOW and the modules are loaded
 * anew, so the time of the last pruning starts afresh. recordToken returns before its pruning is
 * done, which is why the pruning test waits for a count instead of reading once.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TokenEntry, TokenInput } from '../../common/records/ledger'
import { DEFAULT_PRICES, estimateEntryCost, fmtVoicePriceText } from './tokenCosts'
import type * as TokenLog from './tokenLog'

const DAY = 24 * 3600 * 1000
/**
 * Months count from 0, so this is 1 September 2026, midnight local time.
 */
const NOW = new Date(2026, 8, 1).getTime()
let dir: string
let log: typeof TokenLog
const file = () => path.join(dir, 'token', 'token-log.jsonl')
const call = (more: Partial<TokenInput> = {}): TokenInput => ({
  ts: NOW,
  kind: 'text',
  capability: '聊一聊',
  provider: 'ark',
  model: 'm',
  promptTokens: 10,
  completionTokens: 5,
  totalTokens: 15,
  latencyMs: 9,
  success: true,
  ...more,
})

/** Leaves the trace of a day on which the child was here. */
function worked(at: number): void {
  fs.mkdirSync(path.join(dir, 'oplog'), { recursive: true })
  // The Swedish locale writes dates as 2026-08-31, so the first seven characters name the month
  // file.
  const month = new Date(at).toLocaleDateString('sv').slice(0, 7)
  fs.writeFileSync(path.join(dir, 'oplog', `${month}.json`), JSON.stringify([{ id: 'o', at }]))
}

beforeEach(async () => {
  vi.useFakeTimers({ now: NOW })
  // Each test is a new start of the application, which prunes with its first line.
  vi.resetModules()
  // Imported after the reset, so that setDataRoot reaches the same module instance that the fresh
  // tokenLog uses.
  const root = await import('../base/dataRoot')
  log = await import('./tokenLog')
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'tokens-'))
  root.setDataRoot(dir)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('a line that a crash cut short costs only itself', () => {
  log.recordToken(call({ model: 'first' }))
  // No newline follows, so the next record has to start a line of its own to survive.
  fs.appendFileSync(file(), '{"id":"cut","ts":17')
  log.recordToken(call({ model: 'next' }))
  expect(log.readTokenLog().map(({ model }) => model)).toEqual(['first', 'next'])
  expect(log.readTokenLog()[0]!.id).toMatch(new RegExp(`^${NOW}-[0-9a-z]{6}$`))
})

test('pruning drops what is older than 60 days, at most every ten minutes', async () => {
  // recordToken prunes only if weekAgreesWithClock answers true, so the day before needs a trace.
  worked(NOW - DAY)
  const settled = (count: number) => vi.waitFor(() => expect(log.readTokenLog()).toHaveLength(count))
  log.recordToken(call({ ts: NOW - 61 * DAY }))
  await settled(0)
  // The first record has just pruned, so this outdated one stays until ten minutes have passed;
  // with the 59-day one that makes two.
  log.recordToken(call({ ts: NOW - 61 * DAY }))
  log.recordToken(call({ ts: NOW - 59 * DAY }))
  await settled(2)
  // Now the third record prunes again: of three entries the 61-day one goes, and two remain.
  vi.advanceTimersByTime(10 * 60 * 1000)
  log.recordToken(call())
  await settled(2)
  expect(log.readTokenLog().map(({ ts }) => ts)).toEqual([NOW - 59 * DAY, NOW])
})

test('one start with a clock a year ahead empties no ledger', async () => {
  worked(NOW - 365 * DAY)
  log.recordToken(call({ ts: NOW - 365 * DAY }))
  const { weekAgreesWithClock } = await import('./opLog')
  expect(await weekAgreesWithClock()).toBe(false)
  log.recordToken(call())
  expect(log.readTokenLog()).toHaveLength(2)
})

test('a failed read prunes nothing', () => {
  for (let i = 0; i < 3; i++) log.recordToken(call())
  // The records are already on disk; only reading fails from here on.
  const spy = vi.spyOn(fs, 'readFileSync').mockImplementation(() => {
    throw Object.assign(new Error('EBUSY'), { code: 'EBUSY' })
  })
  // pruneToken reads before it filters or writes, and it is no async function, so the failure is
  // thrown at once and the file stays untouched.
  expect(() => log.pruneToken()).toThrow('占用')
  expect(() => log.readTokenLog()).toThrow('占用')
  spy.mockRestore()
  expect(log.readTokenLog()).toHaveLength(3)
})

test('a query pages newest first, with totals over everything that passed', async () => {
  // An entry without a capability is counted under 其他. The model name __proto__ has to become a
  // key of its own in the totals instead of setting a prototype.
  const { capability: _none, ...unlabelled } = call({ model: '__proto__' })
  for (let i = 0; i < 9; i++)
    log.recordToken(call({ ts: NOW + i, success: i % 3 > 0, capability: '作业分析' }))
  log.recordToken(unlabelled as TokenInput)
  // Newest means recorded last: the unlabelled entry leads although its time is NOW. Page 1 holds
  // offsets 0, 8, 7, 6 and page 2 starts at index 4 with 5, 4, 3, 2.
  const all = log.queryToken({ pageSize: 4, page: 2 })
  expect([all.total, all.summary.totalCalls, all.entries.map(({ ts }) => ts - NOW)]).toEqual([
    10,
    10,
    [5, 4, 3, 2],
  ])
  expect(all.summary.byModel).toEqual(JSON.parse(JSON.stringify(all.summary.byModel)))
  expect(Object.keys(all.summary.byModel).sort()).toEqual(['__proto__', 'm'])
  expect([all.summary.firstTs, all.summary.lastTs]).toEqual([NOW, NOW + 8])

  // A page size of 0 is raised to 1, and the list of capabilities ignores the filter.
  const other = log.queryToken({ capability: '其他', pageSize: 0 })
  expect([other.total, other.pageSize, other.capabilities]).toEqual([1, 1, ['其他', '作业分析']])
  expect(log.queryToken({ page: 3 })).toMatchObject({ entries: [], total: 10 })
  // The calls with i = 0, 3 and 6 failed; both time limits are inclusive, so 3 and 6 match.
  expect(log.queryToken({ success: false, fromTs: NOW + 3, toTs: NOW + 6 })).toMatchObject({
    total: 2,
    summary: { failedCalls: 2, successCalls: 0 },
  })
  await log.clearToken()
  expect(log.queryToken()).toMatchObject({
    total: 0,
    summary: { firstTs: null, byKind: {} },
    capabilities: [],
  })
})

// Speech follows the prices shown below: 90 s at ¥1 an hour is 90 / 3600 = 0.025, and 2000
// characters at ¥3 per 10,000 are 0.6. The model name constructor exists on plain objects by
// inheritance and must not be taken for a price.
test.each<[Partial<TokenEntry>, number]>([
  [{ kind: 'vision', model: 'doubao-seed-2-1-lite-260915', promptTokens: 1e6, completionTokens: 1e6 }, 3.5],
  [{ kind: 'vision', model: 'constructor', promptTokens: 1e6, completionTokens: 1e6 }, 36],
  [{ kind: 'homework-mark', promptTokens: 1e6, completionTokens: 1e6 }, 58],
  [{ kind: 'voice-asr', audioSeconds: 90 }, 0.025],
  [{ kind: 'voice-tts', chars: 2000 }, 0.6],
  [{ promptTokens: null, completionTokens: null }, 0],
])('%j costs %d yuan', (entry, cost) => {
  expect(estimateEntryCost({ ...call(), id: 'x', ...entry })).toBeCloseTo(cost, 9)
})

test('prices of speech read as people know them, and a table with gaps costs nothing', () => {
  expect(fmtVoicePriceText('voice-asr', DEFAULT_PRICES)).toBe('¥1.00/小时')
  expect(fmtVoicePriceText('voice-tts', DEFAULT_PRICES)).toBe('¥3.00/万字符')
  expect(fmtVoicePriceText('text', DEFAULT_PRICES)).toBeNull()
  log.recordToken(call({ kind: 'voice-asr', audioSeconds: 9 }))
  expect(log.queryToken({}, {} as typeof DEFAULT_PRICES).entries[0]).toMatchObject({ cost: 0 })
})

/*
 * Checks the operation log on real month files in a temporary folder: where entries land, how the
 * files are read, purged and repaired, and how older assignments are backfilled. Tests plant files
 * directly or go through recordOp, then compare what loadOpLog answers with what lies on the disk.
 * Many of them fake the clock, because the current month decides both the file name and what is
 * old enough to delete.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { OpInput } from '../../common/records/ledger'
import { setDataRoot } from '../base/dataRoot'
import { whenSaved } from '../base/saves'
import {
  recordOp,
  ensureOpLogBackfill,
  loadOpLog,
  purgeOpLogOlderThan,
  removeOpsOf,
  tutorAction,
} from './opLog'

let dir: string
const log = (name: string) => path.join(dir, 'oplog', name)
const put = (name: string, content: unknown) => {
  fs.mkdirSync(path.join(dir, 'oplog'), { recursive: true })
  fs.writeFileSync(log(name), typeof content === 'string' ? content : JSON.stringify(content))
}
/**
 * Has neither a time nor an id, so the log fills in both unless a test gives them.
 */
const entry = (more: Partial<OpInput> = {}): OpInput => ({
  action: 'nav.menu',
  result: 'ok',
  trigger: 'manual',
  ...more,
})

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'oplog-'))
  setDataRoot(dir)
  // Muted, but also a spy: the reading test counts the warnings.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  await whenSaved(() => fs.rmSync(dir, { recursive: true, force: true }))
})

test('an entry lands in the month of its own time; one without a usable time is stamped now', async () => {
  vi.useFakeTimers({ now: new Date(2026, 1, 3, 8) })
  await recordOp(entry({ at: new Date(2026, 0, 31, 23, 59).getTime(), detail: '旧' }))
  // None of these yields a month, 1e300 because it lies beyond what a Date can hold, so all four
  // get the current time and land in February.
  for (const at of [0, undefined, NaN, 1e300]) await recordOp(entry({ at }))
  expect(fs.readdirSync(path.join(dir, 'oplog')).sort()).toEqual(['2026-01.json', '2026-02.json'])
  const all = loadOpLog()
  expect(all.map((e) => e.at)).toEqual([
    ...Array(4).fill(Date.now()),
    new Date(2026, 0, 31, 23, 59).getTime(),
  ])
  // Four entries share one time, so their ids must differ by more than that.
  expect(new Set(all.map((e) => e.id)).size).toBe(5)
})

test('a month holds the usual JSON of its entries, however they came', async () => {
  vi.useFakeTimers({ now: new Date(2026, 4, 3), toFake: ['Date'] })
  // The log is read newest first while a file holds its entries oldest first, hence the reversal
  // before comparing.
  const whole = () => JSON.stringify([...loadOpLog()].reverse(), null, 2)
  for (let at = 1; at < 8; at++) {
    // The detail holds a line break and a closing bracket, much like the end of the file itself,
    // which an append mustn't mistake for it.
    const one = recordOp(entry({ at: Date.now() + at, detail: '换行\n]' }))
    // Only the 3rd and 6th entries are awaited, so appends arrive both singly and several at a
    // time.
    if (at % 3) continue
    await one
    expect(fs.readFileSync(log('2026-05.json'), 'utf8')).toBe(whole())
    // Nothing is about 'gone' yet; a removal that finds nothing must leave the month fit for
    // further appends.
    if (at === 3) await removeOpsOf('gone')
  }
  await recordOp(entry({ at: Date.now() + 9, assignmentId: 'gone' }))
  await removeOpsOf('gone')
  await recordOp(entry({ at: Date.now() + 10 }))
  // The seven of the loop and the last one; the entry about 'gone' was removed in between.
  expect(loadOpLog()).toHaveLength(8)
  expect(fs.readFileSync(log('2026-05.json'), 'utf8')).toBe(whole())
})

test('reading stops at the month that fills the limit and passes over damaged, unreadable and foreign files', () => {
  const month = (m: number, count: number) =>
    Array.from({ length: count }, (_, i) => ({ id: `${m}-${i}`, at: new Date(2026, m - 1, 2).getTime() + i }))
  put('2026-11.json', month(11, 3))
  put('2026-10.json', month(10, 3))
  put('2026-09.json', '[{"at":1')
  fs.mkdirSync(log('2026-08.json'))
  // This name and the next don't have the form of four digits, a dash and two digits, so their
  // entries must not turn up.
  put('notes.json', month(12, 1))
  put('2026-1.json', month(1, 1))
  // November gives three and October the fourth. September, which is damaged, is never reached,
  // hence no warning yet.
  expect(loadOpLog(4).map((e) => e.id)).toEqual(['11-2', '11-1', '11-0', '10-2'])
  expect(console.warn).not.toHaveBeenCalled()
  expect(loadOpLog()).toHaveLength(6)
  // One for the broken text of September, one for the folder in the place of August.
  expect(console.warn).toHaveBeenCalledTimes(2)
})

test('an append keeps a damaged month aside and leaves an unreadable one alone', async () => {
  vi.useFakeTimers({ now: new Date(2026, 4, 3) })
  put('2026-05.json', '[{"at":1,"action":"assign.cre')
  await recordOp(entry())
  expect(loadOpLog()).toHaveLength(1)
  // The fake clock stands still, so the time in the name of the copy is known here.
  expect(fs.readFileSync(log(`2026-05.json.corrupt-${Date.now()}`), 'utf8')).toContain('assign.cre')

  // A folder in the place of a file stands for one that is locked.
  fs.mkdirSync(log('2026-06.json'))
  // recordOp warns and doesn't raise, so the test can go on to see that the folder was left alone.
  await recordOp(entry({ at: new Date(2026, 5, 1).getTime() }))
  expect(fs.statSync(log('2026-06.json')).isDirectory()).toBe(true)
})

test('old months go whole, across the turn of the year', () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 31) })
  for (const month of ['2025-05', '2025-06', '2025-07', '2026-01']) put(`${month}.json`, [])
  put('notes.json', [])
  // Six months back from January 2026 is July 2025, counted from the first of the month so that
  // the 31st can't spill over. May and June go.
  expect(purgeOpLogOlderThan(6)).toBe(2)
  expect(fs.readdirSync(path.join(dir, 'oplog')).sort()).toEqual([
    '2025-07.json',
    '2026-01.json',
    'notes.json',
  ])
})

test('one start with a clock years ahead deletes nothing, nor does the next with the right one', async () => {
  const months = ['2025-10.json', '2026-02.json', '2026-03.json']
  for (const month of months) put(month, [])
  // In 2031 the newest earlier month, March 2026, is itself too old to keep, so the clock isn't
  // believed. In April 2026 the limit is October 2025, which is still kept.
  for (const now of [new Date(2031, 2, 9), new Date(2026, 3, 2)]) {
    vi.useFakeTimers({ now })
    expect(purgeOpLogOlderThan(6)).toBe(0)
    await recordOp(entry())
  }
  expect(fs.readdirSync(path.join(dir, 'oplog')).sort()).toEqual([...months, '2026-04.json', '2031-03.json'])
})

/**
 * The cast allows an assignment with only the fields that the backfill reads.
 */
const assignment = (id: string, board?: object) =>
  ({ id, title: '卷子', subject: '数学', createdAt: 1_750_000_000_000, board }) as unknown as Assignment
/**
 * A missing block makes the analysis partial, and the script without a time proves nothing and
 * yields no entry.
 */
const board = {
  generatedAt: 1_750_000_100_000,
  missingBlocks: ['x'],
  tutorScripts: { 'lesson:fast': { generatedAt: 1_755_000_000_000 }, 'map:deep': {} },
}

test('the backfill adds proven facts once and never those that logged themselves', async () => {
  // An assignment that logged its own creation is left out of the backfill altogether, its board
  // included.
  await recordOp(entry({ action: 'assign.create', assignmentId: 'own' }))
  // As while the file of the assignments is locked.
  await ensureOpLogBackfill(() => [])
  // The empty list before this set no mark, so this call still does the work.
  await ensureOpLogBackfill(() => [assignment('own', board), assignment('old', board)])
  const filled = loadOpLog().filter((e) => e.trigger === 'unknown')
  expect(filled.map((e) => [e.assignmentId, e.action, e.result])).toEqual([
    ['old', 'lecture.wrong', 'ok'],
    ['old', 'analyze.all', 'partial'],
    ['old', 'assign.create', 'ok'],
  ])
  // Now the mark exists, and an assignment that turns up later adds nothing.
  await ensureOpLogBackfill(() => [assignment('later')])
  // As after a crash between the entries and the mark.
  fs.unlinkSync(log('.backfilled'))
  await ensureOpLogBackfill(() => [assignment('own', board), assignment('old', board)])
  // Without the mark the facts are gathered again, but assignment, action and time match what is
  // stored: 1 + 3 entries remain.
  expect(loadOpLog()).toHaveLength(4)
})

test('a backfill that meets a locked month adds nothing and is repeated later', async () => {
  fs.mkdirSync(log('2025-06.json'), { recursive: true })
  await ensureOpLogBackfill(() => [assignment('old', board)])
  // One of the three facts belongs to August 2025. Neither that month nor the mark may appear, or
  // the repetition below would not start afresh.
  expect(fs.readdirSync(path.join(dir, 'oplog'))).toEqual(['2025-06.json'])
  fs.rmdirSync(log('2025-06.json'))
  await ensureOpLogBackfill(() => [assignment('old', board)])
  expect(loadOpLog()).toHaveLength(3)
})

test('the entries of assignments with a prefix can be removed', async () => {
  // An entry without an assignment counts as an empty id, which doesn't begin with the prefix, so
  // it stays.
  for (const assignmentId of ['sel-a1', 'a1', undefined]) await recordOp(entry({ assignmentId }))
  await removeOpsOf('sel-')
  expect(loadOpLog()).toHaveLength(2)
  // The entries may share a millisecond, so their order isn't tested.
  expect(loadOpLog().map((e) => e.assignmentId)).toEqual(expect.arrayContaining(['a1', undefined]))
})

// Any mode but 'deep' counts as the quick one, and an unknown pane counts as a map.
test.each([
  ['lesson', 'deep', 'lecture.deep'],
  ['lesson', 'fast', 'lecture.wrong'],
  ['preview', 'deep', 'preview.deep'],
  ['preview', '', 'preview.fast'],
  ['other', 'x', 'map.fast'],
])('a lecture script of %s in mode %s is logged as %s', (pane, mode, action) => {
  expect(tutorAction(pane, mode)).toBe(action)
})

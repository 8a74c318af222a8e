import fs from 'node:fs'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Assignment } from '../../common/records/assignment'
import type { OpEntry, OpInput } from '../../common/records/ledger'
import { addDays, dateOf } from '../../common/time/days'
import { todayStr } from '../../common/time/date'
import { whenFree } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import {
  appendEntries,
  changeEntries,
  monthOf,
  namesIn,
  newestEntries,
  readEntriesAhead,
  removeOlder,
} from '../base/entryFiles'
import { writeLater } from '../base/files'
import { makeId } from '../base/ids'

const MONTH_FILE = /^\d{4}-\d{2}\.json$/
const folder = () => inDataRoot('oplog')
const monthFile = (month: string) => inDataRoot('oplog', `${month}.json`)
const markFile = () => inDataRoot('oplog', '.backfilled')

/** Records what was done; never fails the operation that it records. */
export const appendOp = (entry: OpInput): void => void recordOp(entry)

/** The same; ends when the disk has it. */
export async function recordOp(entry: OpInput): Promise<void> {
  try {
    await store([entry])
  } catch (error) {
    console.warn('[opLog] 写操作日志失败：', error)
  }
}

const noted = new Set<string>()

/** Records what counts once, however often it is done: an id that the month holds already brings no second entry. */
export async function recordOpOnce(entry: OpInput & { id: string }): Promise<void> {
  const { id } = entry
  if (noted.has(id) || entriesOf([`${monthOf(Date.now())}.json`], 0).some((known) => known.id === id)) return
  noted.add(id)
  await recordOp(entry)
}

async function store(inputs: OpInput[]): Promise<void> {
  const months = new Map<string, OpEntry[]>()
  for (const input of inputs) {
    const now = Date.now()
    const given = typeof input.at === 'number' && input.at !== 0 ? monthOf(input.at) : null
    const at = given ? input.at! : now
    const month = given ?? monthOf(now)!
    const entry = { ...input, id: input.id || makeId('op', 6, at), at }
    months.set(month, [...(months.get(month) ?? []), entry])
  }
  await Promise.all([...months].map(([month, entries]) => appendEntries(monthFile(month), entries)))
}

/** Ends when the log can be had without waiting for the disk. */
export const opLogReady = (): Promise<void> => readEntriesAhead(folder(), namesIn(folder(), MONTH_FILE))

/** Entries newest first, at most `limit` of them when it is above 0. */
export function loadOpLog(limit = 0): OpEntry[] {
  return entriesOf(namesIn(folder(), MONTH_FILE), limit)
}

/** The entries about these assignments, of which none is older than `since`. */
export function loadOpsOf(assignmentIds: readonly string[], since: number): OpEntry[] {
  const first = monthOf(since) ?? ''
  const names = namesIn(folder(), MONTH_FILE).filter((name) => name >= first)
  return entriesOf(names, 0).filter(
    ({ assignmentId }) => !!assignmentId && assignmentIds.includes(assignmentId),
  )
}

const entriesOf = (names: string[], limit: number) =>
  newestEntries(folder(), names, limit, (name, error) =>
    console.warn('[opLog] 跳过一份坏掉的日志：', name, error),
  ) as OpEntry[]

/** The first month that isn't older than that many months. */
function oldestKept(months: number): string {
  const today = new Date()
  return monthOf(new Date(today.getFullYear(), today.getMonth() - months, 1).getTime()) ?? ''
}

/**
 * Whether the log has an earlier month that isn't too old to be kept. Where it has none, the clock may be years ahead,
 * and whatever is deleted by it would be lost for good; after a long break, the next month deletes.
 */
export function logAgreesWithClock(months: number): boolean {
  const thisMonth = monthOf(Date.now()) ?? ''
  const newest = namesIn(folder(), MONTH_FILE).findLast((name) => name.slice(0, 7) < thisMonth)
  return !newest || newest.slice(0, 7) >= oldestKept(months)
}

/**
 * Whether something was done on an earlier day of the last week. Where nothing was, the clock may have leapt, so what is
 * deleted after a few days stays until tomorrow.
 */
export async function weekAgreesWithClock(): Promise<boolean> {
  const today = todayStr()
  const from = dateOf(addDays(today, -8)).getTime()
  const names = namesIn(folder(), MONTH_FILE).filter(
    (name) => name >= monthOf(from)! && name.slice(0, 7) <= today,
  )
  // Asked soon after the start, which shouldn't wait for months that tell nothing.
  await readEntriesAhead(folder(), names)
  return entriesOf(names, 0).some(({ at }) => at >= from && todayStr(at) < today)
}

/** Deletes whole months, so that no entry younger than that many months goes with its file. */
export const purgeOpLogOlderThan = (months = 6): number =>
  logAgreesWithClock(months) ? removeOlder(folder(), MONTH_FILE, oldestKept(months)) : 0

/** Removes the entries of assignments whose id begins so; the store's self-test cleans up with it. */
export async function removeOpsOf(idPrefix: string): Promise<void> {
  const matches = (entry: object) => String((entry as OpEntry).assignmentId ?? '').startsWith(idPrefix)
  for (const name of namesIn(folder(), MONTH_FILE)) {
    if (!newestEntries(folder(), [name], 0).some(matches)) continue
    await changeEntries(inDataRoot('oplog', name), (stored) => stored.filter((entry) => !matches(entry)))
  }
}

export function tutorAction(pane: string, mode: string): string {
  if (pane === 'lesson') return mode === 'deep' ? 'lecture.deep' : 'lecture.wrong'
  return `${pane === 'preview' ? 'preview' : 'map'}.${mode === 'deep' ? 'deep' : 'fast'}`
}

const factKey = (entry: OpInput) => `${entry.assignmentId}|${entry.action}|${entry.at}`

let filling: Promise<void> | undefined

/** Once per user, adds what the stored assignments prove to have happened before the log existed. */
export const ensureOpLogBackfill = (load: () => readonly Assignment[]): Promise<void> =>
  (filling ??= backfill(load).finally(() => (filling = undefined)))

async function backfill(load: () => readonly Assignment[]): Promise<void> {
  try {
    if (fs.existsSync(markFile())) return
    const assignments = await whenFree(load)
    if (assignments.length === 0) return
    const stored = await whenFree(() => loadOpLog())
    const known = new Set(stored.map(factKey))
    const logging = new Set(
      stored
        .filter((e) => e.action === 'assign.create' && e.trigger !== 'unknown')
        .map((e) => e.assignmentId),
    )
    const facts: OpInput[] = []
    for (const assignment of assignments) {
      if (!assignment.id || logging.has(assignment.id)) continue
      facts.push(...factsOf(assignment))
      // A school year of boards takes a moment to read.
      await nextTurn()
    }
    await store(facts.filter((fact) => !known.has(factKey(fact))))
    await writeLater(markFile(), String(Date.now()))
  } catch (error) {
    console.warn('[opLog] 回填失败（不影响使用）：', error)
  }
}

function factsOf(assignment: Assignment): OpInput[] {
  const { board } = assignment
  const facts: OpInput[] = []
  const add = (action: string, at: unknown, result: OpInput['result'] = 'ok') => {
    if (typeof at !== 'number' || !(at > 0)) return
    facts.push({
      at,
      action,
      result,
      trigger: 'unknown',
      assignmentId: assignment.id,
      assignmentTitle: assignment.title ?? '',
      subject: assignment.subject ?? '',
    })
  }
  add('assign.create', assignment.createdAt)
  add('analyze.all', board?.generatedAt, board?.missingBlocks?.length ? 'partial' : 'ok')
  for (const [key, script] of Object.entries(board?.tutorScripts ?? {})) {
    const [pane = '', mode = ''] = key.split(':')
    add(tutorAction(pane, mode), script?.generatedAt)
  }
  return facts
}

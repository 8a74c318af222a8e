import fs from 'node:fs'
import type { Assignment } from '../../common/records/assignment'
import type { OpEntry, OpInput } from '../../common/records/ledger'
import { inDataRoot } from '../base/dataRoot'
import {
  appendEntries,
  changeEntries,
  monthOf,
  namesIn,
  newestEntries,
  removeOlder,
} from '../base/entryFiles'
import { writeAtomic } from '../base/files'
import { makeId } from '../base/ids'

const MONTH_FILE = /^\d{4}-\d{2}\.json$/
const folder = () => inDataRoot('oplog')
const monthFile = (month: string) => inDataRoot('oplog', `${month}.json`)
const markFile = () => inDataRoot('oplog', '.backfilled')

/** Records what was done; never fails the operation that it records. */
export function appendOp(entry: OpInput): void {
  try {
    store([entry])
  } catch (error) {
    console.warn('[opLog] 写操作日志失败：', error)
  }
}

function store(inputs: OpInput[]): void {
  const months = new Map<string, OpEntry[]>()
  for (const input of inputs) {
    const now = Date.now()
    const given = typeof input.at === 'number' && input.at !== 0 ? monthOf(input.at) : null
    const at = given ? input.at! : now
    const month = given ?? monthOf(now)!
    const entry = { ...input, id: input.id || makeId('op', 6, at), at }
    months.set(month, [...(months.get(month) ?? []), entry])
  }
  for (const [month, entries] of months) appendEntries(monthFile(month), entries)
}

/** Entries newest first, at most `limit` of them when it is above 0. */
export function loadOpLog(limit = 0): OpEntry[] {
  return newestEntries(folder(), namesIn(folder(), MONTH_FILE), limit, (name, error) =>
    console.warn('[opLog] 跳过一份坏掉的日志：', name, error),
  ) as OpEntry[]
}

/** Deletes whole months, so that no entry younger than that many months goes with its file. */
export function purgeOpLogOlderThan(months = 6): number {
  const today = new Date()
  const cutOff = monthOf(new Date(today.getFullYear(), today.getMonth() - months, 1).getTime()) ?? ''
  return removeOlder(folder(), MONTH_FILE, cutOff)
}

/** Removes the entries of assignments whose id begins so; the store's self-test cleans up with it. */
export function removeOpsOf(idPrefix: string): void {
  const matches = (entry: object) => String((entry as OpEntry).assignmentId ?? '').startsWith(idPrefix)
  for (const name of namesIn(folder(), MONTH_FILE)) {
    if (!newestEntries(folder(), [name], 0).some(matches)) continue
    changeEntries(inDataRoot('oplog', name), (stored) => stored.filter((entry) => !matches(entry)))
  }
}

export function tutorAction(pane: string, mode: string): string {
  if (pane === 'lesson') return mode === 'deep' ? 'lecture.deep' : 'lecture.wrong'
  return `${pane === 'preview' ? 'preview' : 'map'}.${mode === 'deep' ? 'deep' : 'fast'}`
}

const factKey = (entry: OpInput) => `${entry.assignmentId}|${entry.action}|${entry.at}`

/** Once per user, adds what the stored assignments prove to have happened before the log existed. */
export function ensureOpLogBackfill(load: () => Assignment[]): void {
  try {
    if (fs.existsSync(markFile())) return
    const assignments = load()
    // There is nothing to add, or their file can't be read now.
    if (assignments.length === 0) return
    // A month that can't be read now might hold the very entries that would be added: try another time.
    const stored = newestEntries(folder(), namesIn(folder(), MONTH_FILE), 0, (_name, error) => {
      if ('code' in error) throw error
    }) as OpEntry[]
    const known = new Set(stored.map(factKey))
    const logging = new Set(
      stored
        .filter((e) => e.action === 'assign.create' && e.trigger !== 'unknown')
        .map((e) => e.assignmentId),
    )
    const facts = assignments.filter((a) => a.id && !logging.has(a.id)).flatMap(factsOf)
    store(facts.filter((fact) => !known.has(factKey(fact))))
    writeAtomic(markFile(), String(Date.now()))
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

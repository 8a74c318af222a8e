/** The records that the report counts, read anew each time somebody comes to ask. */
import { create } from 'zustand'
import type { AssignmentWork } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { CountedOperations } from '../../common/records/ledger'
import type { WrongItem } from '../../common/records/study'
import { bySubjectsNow, currentDictionary } from '../assignment/dictionary'
import { bridge } from '../bridge'
import { companionRecords } from '../companion/records'
import { keepReading } from '../window/keepReading'
import { currentSettings } from '../window/settings'
import { refreshWrongItems, useWrongBook } from '../wrongbook/items'
import { buildReportFacts, type ReportFacts } from './facts'

interface ReportRecords {
  entries: readonly QaEntry[]
  assignments: readonly AssignmentWork[]
  /** Nothing as long as they could never be read. */
  operations?: CountedOperations
  state: 'loading' | 'ready' | 'failed'
  problem: string
}

export const useReportRecords = create<ReportRecords>(() => ({
  entries: [],
  assignments: [],
  state: 'loading',
  problem: '',
}))

const operations = keepReading({
  what: '操作记录',
  read: () => bridge.countedOperations(),
  take: (operations) => useReportRecords.setState({ operations }),
})

/** The book is kept up to date by the window; only its very first list may still be on its way. */
const wrongItems = () => useWrongBook.getState().loaded || refreshWrongItems()

const records = keepReading({
  what: '学习记录',
  read: () => Promise.all([bridge.qaLog(), bridge.listAssignmentWork(), operations.refresh(), wrongItems()]),
  take: ([entries, assignments]) => useReportRecords.setState({ entries, assignments, state: 'ready' }),
  tell: (problem) => useReportRecords.setState({ problem, ...(problem && { state: 'failed' }) }),
})

let reading: Promise<boolean> | undefined

export function readReportRecords(): void {
  useReportRecords.setState({ state: 'loading', problem: '' })
  reading = records.refresh()
}

/** What the facts have to do without, in words. */
export const unreadRecords = (operations: CountedOperations | undefined, wrong: boolean): string[] => [
  ...(wrong ? [] : ['错题']),
  ...(operations ? [] : ['操作记录']),
]

/** Counts what is there; `days` and the others as in the facts. */
export function countFacts(
  { entries, assignments, operations }: ReportRecords,
  wrong: readonly WrongItem[],
  days: number,
  when: { now?: string; until?: string } = {},
): ReportFacts {
  // A session that ended as the pupil came here may not be stored yet.
  const own = companionRecords.state.getState()
  const work = assignments.map((assignment) => ({ ...assignment, ...own[assignment.id] }))
  const { subjects } = currentDictionary()
  return buildReportFacts({
    name: currentSettings()?.nickname,
    entries,
    assignments: bySubjectsNow(work, subjects),
    wrong: bySubjectsNow(wrong, subjects),
    ops: bySubjectsNow(operations?.operations ?? [], subjects),
    views: operations?.views ?? [],
    unread: unreadRecords(operations, useWrongBook.getState().loaded),
    days,
    ...when,
  })
}

/** Waits for the records; after a failure they are read once more. */
export async function factsFor(days: number, until?: string): Promise<ReportFacts> {
  if (!reading || useReportRecords.getState().state === 'failed') readReportRecords()
  await reading
  const records = useReportRecords.getState()
  if (records.state === 'failed') throw new Error(records.problem)
  return countFacts(records, useWrongBook.getState().items, days, { until })
}

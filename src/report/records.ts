/** The records that the report counts, read anew each time somebody comes to ask. */
import { create } from 'zustand'
import type { AssignmentWork } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { CountedOperations } from '../../common/records/ledger'
import type { WrongItem } from '../../common/records/study'
import { bridge } from '../bridge'
import { companionRecords } from '../companion/records'
import { requestErrorText } from '../window/requestError'
import { refreshWrongItems, useWrongBook } from '../wrongbook/items'
import { buildReportFacts, type ReportFacts } from './facts'

interface ReportRecords {
  entries: readonly QaEntry[]
  assignments: readonly AssignmentWork[]
  operations: CountedOperations
  /** What the facts have to do without, in words. */
  unread: readonly string[]
  state: 'loading' | 'ready' | 'failed'
  problem: string
}

const NO_OPERATIONS: CountedOperations = { operations: [], views: [] }

export const useReportRecords = create<ReportRecords>(() => ({
  entries: [],
  assignments: [],
  operations: NO_OPERATIONS,
  unread: [],
  state: 'loading',
  problem: '',
}))

let reading: Promise<void> | undefined

/** The book is kept up to date by the window; only its very first list may still be on its way. */
async function wrongItemsThere(): Promise<boolean> {
  if (!useWrongBook.getState().loaded) await refreshWrongItems()
  return useWrongBook.getState().loaded
}

async function read(): Promise<void> {
  useReportRecords.setState({ state: 'loading', problem: '' })
  try {
    const [entries, assignments, operations, wrong] = await Promise.all([
      bridge.qaLog(),
      bridge.listAssignmentWork(),
      bridge.countedOperations().catch(() => undefined),
      wrongItemsThere(),
    ])
    useReportRecords.setState({
      entries,
      assignments,
      operations: operations ?? NO_OPERATIONS,
      unread: [...(wrong ? [] : ['错题']), ...(operations ? [] : ['操作记录'])],
      state: 'ready',
    })
  } catch (error) {
    useReportRecords.setState({ state: 'failed', problem: requestErrorText(error) })
    throw error
  }
}

export function readReportRecords(): void {
  reading = read()
  // Whoever asks meets the failure; until then the screen shows it.
  reading.catch(() => {})
}

/** Counts what is there; `days` and `now` as in the facts. */
export function countFacts(
  { entries, assignments, operations, unread }: ReportRecords,
  wrong: readonly WrongItem[],
  days: number,
  now?: string,
): ReportFacts {
  // A session that ended as the pupil came here may not be stored yet.
  const own = companionRecords.state.getState()
  const work = assignments.map((assignment) => ({ ...assignment, ...own[assignment.id] }))
  return buildReportFacts({
    entries,
    assignments: work,
    wrong,
    ops: operations.operations,
    views: operations.views,
    unread,
    days,
    now,
  })
}

/** Waits for the records; after a failure they are read once more. */
export async function factsFor(days: number): Promise<ReportFacts> {
  if (!reading || useReportRecords.getState().state === 'failed') readReportRecords()
  await reading
  return countFacts(useReportRecords.getState(), useWrongBook.getState().items, days)
}

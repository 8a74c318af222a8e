/*
 * Binds each kind of record to a folder under the data root and to the rules by which `Table`
 * reads, checks and updates its rows. Each table is created once here and shared, because the
 * instance holds the kept rows and the changes on their way to disk.
 */
import type { Assignment, DateIndexEntry } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { AskBagItem, KbEntry, WrongItem } from '../../common/records/study'
import { isRecord } from '../../common/settings/normalize'
import { isValidDate } from '../../common/time/date'
import { leastAssignment, renewAssignment } from './assignmentRules'
import { ASK_BAG_ITEM, ASSIGNMENT, DATE_ENTRY, JOB, KB_ENTRY, WRONG_ITEM } from './shapes'
import { Table } from './table'

const hasId = <T>(value: unknown): value is T => isRecord(value) && typeof value.id === 'string'
const byId = { key: (row: { id: string }) => row.id }

/** Earlier versions kept a second knowledge map with each entry. */
function withoutRetiredMap(row: KbEntry): KbEntry {
  // `Table` compares by identity: a copy here would count as a change and have the table saved
  // after reading.
  if (!Object.hasOwn(row, 'knowledgeMapDetailed')) return row
  const { knowledgeMapDetailed: _, ...rest } = row as KbEntry & { knowledgeMapDetailed?: unknown }
  return rest
}

export const assignments = new Table<Assignment>('assignments', {
  ...byId,
  isRow: hasId<Assignment>,
  shape: ASSIGNMENT,
  least: leastAssignment,
  renew: renewAssignment,
})
export const wrongItems = new Table<WrongItem>('wrongbook', {
  ...byId,
  isRow: hasId<WrongItem>,
  shape: WRONG_ITEM,
  // Fills only members that are absent: a row with just an id becomes 'open', while one with
  // `state: ''` keeps it.
  least: () => ({ subject: '', question: '', questionText: '', reason: '', date: '', state: 'open' }),
})
export const askBag = new Table<AskBagItem>('askbag', {
  ...byId,
  // A row without text is skipped on reading, and makes `replace` throw before anything is
  // written.
  isRow: (value): value is AskBagItem => hasId<AskBagItem>(value) && typeof value.text === 'string',
  shape: ASK_BAG_ITEM,
})
export const jobs = new Table<Job>('jobs', { ...byId, isRow: hasId<Job>, shape: JOB })
export const knowledge = new Table<KbEntry>('knowledge', {
  ...byId,
  isRow: hasId<KbEntry>,
  shape: KB_ENTRY,
  renew: withoutRetiredMap,
})
export const dateBar = new Table<DateIndexEntry>('conversations', {
  // One entry per day: `put` with a date already present replaces that entry.
  key: (row) => row.date,
  isRow: (value): value is DateIndexEntry => isRecord(value) && isValidDate(value.date),
  shape: DATE_ENTRY,
})

/**
 * A function, since each path is worked out from the data root when asked for.
 */
export const indexPaths = () => ({
  dateIndex: dateBar.path,
  assignments: assignments.path,
  wrongbook: wrongItems.path,
  askbag: askBag.path,
  jobs: jobs.path,
  knowledge: knowledge.path,
})

import type {
  Assignment,
  AssignmentBrief,
  AssignmentHead,
  AssignmentMap,
  AssignmentPatch,
} from '../../common/records/assignment'
import { isAssignmentDone, isTickedOff } from '../../common/assignment/done'
import { isRecord } from '../../common/settings/normalize'
import { whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { recordOp } from '../ledgers/opLog'
import { following, patched } from './assignmentRules'
import { dropShots } from './companionShots'
import { copyOf } from './copy'
import { namedHomework } from './namedHomework'
import { queue } from './queue'
import { assignments, jobs, knowledge, wrongItems } from './tables'

/** The assignments of one day, or all of them, in the order in which they were registered. */
export function loadAssignments(date?: string): Assignment[] {
  const rows = assignments.rows()
  return copyOf(date ? rows.filter((row) => row.date === date) : [...rows])
}

export type UnfinishedAssignment = Pick<Assignment, 'date' | 'subject' | 'title' | 'createdAt'>

export const loadAssignmentHeads = (): AssignmentHead[] =>
  assignments.rows().map(({ id, date, type, createdAt, updatedAt, studyStatus }) => ({
    id,
    date,
    type,
    createdAt,
    updatedAt,
    studyStatus,
  }))

/**
 * What was registered on the days from `from` up to and without `to`, and was not confirmed as done; nothing when there
 * was no homework on those days.
 */
export function loadUnfinished(from: string, to: string): UnfinishedAssignment[] | undefined {
  const rows = assignments.rows().filter(({ date }) => date >= from && date < to)
  if (rows.length === 0) return undefined
  return rows
    .filter((row) => !isAssignmentDone(row) && !isTickedOff(row))
    .map(({ date, subject, title, createdAt }) => ({ date, subject, title, createdAt }))
}

/** Whoever got the id of a deleted record would get its log and its questions too. */
export const loadTakenIds = (): string[] => [
  ...new Set([...assignments.rows().map(({ id }) => id), ...namedHomework()]),
]

/** Those of the given assignments that still exist. */
export function loadAssignmentBriefs(ids: readonly string[]): AssignmentBrief[] {
  const wanted = new Set(ids)
  const rows = assignments.rows().filter(({ id }) => wanted.has(id))
  return rows.map(({ id, subject, type, title, content, images }) =>
    copyOf({ id, subject, type, title, content, images }),
  )
}

/** The assignments that have a knowledge map. */
export const loadAssignmentMaps = (): AssignmentMap[] =>
  assignments.rows().flatMap(({ id, date, subject, title, createdAt, board }) => {
    const { knowledgeMap, lessonPlan } = board ?? {}
    return knowledgeMap?.trim()
      ? [{ id, date, subject, title, createdAt, board: { knowledgeMap, lessonPlan } }]
      : []
  })

export function getAssignment(id: string): Assignment | null {
  return copyOf(assignments.find(id) ?? null)
}

/** The same for work that must not end because another program holds the file for a moment. */
export const fetchAssignment = (id: string): Promise<Assignment | null> => whenFree(() => getAssignment(id))

/** Stores a whole record; members that the stored one had and the given one lacks are gone afterwards. */
export async function upsertAssignment(assignment: Assignment): Promise<Assignment> {
  const { stored, before } = await queue(() => {
    const before = assignments.find(assignment.id)
    if (before && isRenamed(before, assignment)) openNamed()
    const stored = assignments.put({ ...assignment, updatedAt: Date.now() })
    if (before) passOn(before, stored)
    return { stored, before }
  })
  // Only now: what could not be stored keeps its photos.
  dropShots(before, stored)
  if (!before) {
    await recordOp({
      at: stored.createdAt || stored.updatedAt,
      assignmentId: stored.id,
      assignmentTitle: stored.title || '',
      subject: stored.subject || '',
      action: 'assign.create',
      result: 'ok',
      trigger: 'manual',
    })
  }
  return copyOf(stored)
}

/**
 * Changes part of a record. Whoever computes the change from the record passes a function: it sees the record
 * as it stands when its turn has come.
 */
export async function patchAssignment(
  id: string,
  patch: AssignmentPatch | ((stored: Assignment) => AssignmentPatch),
): Promise<Assignment | null> {
  const { before, changed } = await queue(() => {
    const before = assignments.find(id)
    const changed = assignments.edit(id, (stored) => {
      const change = typeof patch === 'function' ? patch(copyOf(stored)) : patch
      if (!isRecord(change)) throw new Error('作业的改动无法识别，没有保存')
      const next = patched(stored, change)
      if (isRenamed(stored, next)) openNamed()
      return next
    })
    if (before && changed) passOn(before, changed)
    return { before, changed }
  })
  if (changed) dropShots(before, changed)
  return copyOf(changed)
}

const isRenamed = (before: Assignment, { subject, title, date }: Assignment) =>
  before.subject !== subject || before.title !== title || before.date !== date

/** Raises while one of the tables that a new name goes into can't be read. */
const openNamed = () => [knowledge, wrongItems].forEach((table) => table.rows())

/** The knowledge base and the wrong-item book know homework by its name, day and subject, as they are now. */
function passOn(before: Assignment, after: Assignment): void {
  if (!isRenamed(before, after)) return
  const { id, subject, title, date } = after
  try {
    knowledge.editAll((entry) =>
      entry.id === `kb-${id}` && entry.scope === 'day' ? { ...entry, subject, title, period: date } : entry,
    )
    wrongItems.editAll((item) => (item.assignmentId === id ? following(item, after) : item))
  } catch (error) {
    // The change itself is stored, and must not be reported as lost.
    console.warn('[store] 作业的新名称没能写进知识库或错题库：', error)
  }
}

/** Deletes a record with its wrong items, its jobs and its share in the knowledge entries. */
export async function removeAssignment(id: string): Promise<void> {
  let removed: Assignment | undefined
  const remove = () =>
    queue(() => {
      // A table that can't be read now would keep what belongs to the record, so it stops the removal in time.
      for (const table of [assignments, wrongItems, jobs, knowledge]) table.rows()
      removed = assignments.find(id) ?? removed
      assignments.remove((row) => row.id === id)
      wrongItems.remove((item) => item.assignmentId === id)
      jobs.remove((job) => job.targetId === id)
      removeSource(id)
    })
  try {
    await remove()
  } catch (error) {
    // Each table is a file of its own: the disk may have taken the record itself and refused what belongs to it.
    if (!removed || (await fetchAssignment(id))) throw error
    await remove().catch((error: unknown) => {
      logLine('store', `作业 ${id} 已经删除，属于它的记录没能都删掉：${errorText(error)}`)
    })
  }
  dropShots(removed)
}

/** Merged entries outlive the loss of one of their assignments; an entry left without any goes. */
function removeSource(id: string): void {
  const entries = knowledge.rows()
  const hit = (sources: unknown): sources is string[] => Array.isArray(sources) && sources.includes(id)
  if (!entries.some((entry) => hit(entry.sourceIds))) return
  knowledge.replace(
    entries.flatMap((entry) => {
      if (!hit(entry.sourceIds)) return [entry]
      const sourceIds = entry.sourceIds.filter((source) => source !== id)
      return sourceIds.length ? [{ ...entry, sourceIds }] : []
    }),
  )
}

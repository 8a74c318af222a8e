import { isAssignmentDone } from '../../common/assignment/done'
import type { Assignment } from '../../common/records/assignment'

/** What a caller may know of a new record; an empty value counts as not known. */
export type KnownFields = Partial<
  Pick<
    Assignment,
    | 'id'
    | 'subject'
    | 'type'
    | 'title'
    | 'titleUnread'
    | 'description'
    | 'requirement'
    | 'content'
    | 'images'
    | 'analysisStatus'
    | 'studyStatus'
    | 'directDone'
    | 'meta'
    | 'board'
    | 'wrongItemIds'
    | 'jobId'
    | 'createdAt'
    | 'updatedAt'
    | 'autoExec'
  >
>

/**
 * The next free id of a day. An assignment keeps its id when it moves to another day, so the ids must be all
 * that were ever given, not those of the day: the store would replace a record that has the same one.
 */
export function nextAssignmentId(day: string, taken: readonly string[]): string {
  const prefix = `a${day.replaceAll('-', '')}`
  const numbers = taken.map((id) => {
    const [, of, number] = /^(.*)-(\d+)$/.exec(id) ?? []
    return of === prefix ? Number(number) : 0
  })
  const next = numbers.reduce((highest, number) => Math.max(highest, number), 0) + 1
  return `${prefix}-${String(next).padStart(2, '0')}`
}

/** A new record for a day. `taken` are all ids that were given, also earlier in the same batch. */
export function makeAssignment(
  day: string,
  known: KnownFields = {},
  taken: readonly string[] = [],
): Assignment {
  const now = Date.now()
  return {
    id: known.id || nextAssignmentId(day, taken),
    date: day,
    subject: known.subject || '',
    type: known.type || 'paper',
    title: known.title || '',
    ...(known.titleUnread && !known.title && { titleUnread: true }),
    description: known.description || '',
    requirement: known.requirement || '',
    ...(known.content !== undefined && { content: known.content }),
    images: { before: known.images?.before ?? [], after: known.images?.after ?? [] },
    analysisStatus: known.analysisStatus || 'pending',
    studyStatus: known.studyStatus || 'todo',
    ...(known.directDone !== undefined && { directDone: known.directDone }),
    meta: known.meta ?? {},
    ...(known.board && { board: known.board }),
    wrongItemIds: known.wrongItemIds ?? [],
    ...(known.jobId && { jobId: known.jobId }),
    createdAt: known.createdAt || now,
    updatedAt: known.updatedAt || now,
    ...(known.autoExec && { autoExec: known.autoExec }),
  }
}

/** A stored record as the screens expect it. Backups and earlier versions may bring one that lacks members. */
export const wholeRecord = (stored: Partial<Assignment> & Pick<Assignment, 'id' | 'date'>): Assignment => ({
  ...makeAssignment(stored.date, { id: stored.id }),
  createdAt: 0,
  ...stored,
  images: { before: stored.images?.before ?? [], after: stored.images?.after ?? [] },
})

/** Nothing more can be handed in until the pupil says that it isn't done. */
export const isClosed = (assignment: Pick<Assignment, 'studyStatus' | 'directDone'>): boolean =>
  isAssignmentDone(assignment) && !assignment.directDone

import { setImmediate as nextTurn } from 'node:timers/promises'
import { isUnjudged, isWholeReport, wasChecked } from '../../common/assignment/checked'
import { isCopied } from '../../common/assignment/types'
import type { Assignment, AssignmentWork } from '../../common/records/assignment'
import { assignments } from './tables'

/** The rows that the table keeps never change, so each is looked at once. */
const known = new WeakMap<Assignment, AssignmentWork>()

/** What the reports count of each homework. */
export async function loadAssignmentWork(): Promise<AssignmentWork[]> {
  const all: AssignmentWork[] = []
  for (const row of assignments.rows()) {
    let work = known.get(row)
    if (!work) {
      known.set(row, (work = workOf(row)))
      // The checks of a school year take a moment to read.
      await nextTurn()
    }
    all.push(work)
  }
  return all
}

function workOf(assignment: Assignment): AssignmentWork {
  const {
    id,
    date,
    title,
    subject,
    type,
    studyStatus,
    directDone,
    images,
    copyErrors,
    companion,
    companionLog,
    practice,
  } = assignment
  const { lectureReport, lecturePhotos, lectureNav } = assignment.board ?? {}
  const { homeworkMark } = assignment
  // Whoever asks for a long text of a stored record has it decoded anew each time.
  const checked = { images, homeworkMark, board: { lectureReport, lecturePhotos, lectureNav } }
  const isWhole = isWholeReport(checked) && !isUnjudged(checked.board)
  const { startedAt, endedAt } = companion ?? {}
  const logs = practice?.logs?.map(({ kind, at, endedAt, stats }) => {
    return { kind, at, endedAt, stats: { ms: (stats as typeof stats | undefined)?.ms ?? 0 } }
  })
  return {
    id,
    date,
    title,
    subject,
    type,
    studyStatus,
    ...(directDone && { directDone }),
    // The quick marking brings no mistakes into the book, so that without a report not all is known.
    ...(wasChecked(checked) && { checked: isWhole ? 'whole' : 'partly' }),
    ...(isCopied(type) && copyErrors?.length && { copyErrors: [...copyErrors] }),
    ...(startedAt && { companion: { startedAt, endedAt } }),
    ...(companionLog && {
      companionLog: companionLog.map(({ startedAt, endedAt }) => ({ startedAt, endedAt })),
    }),
    ...(logs && { practice: { logs } }),
  }
}

import { setImmediate as nextTurn } from 'node:timers/promises'
import { lectureWrongSections, parseLectureNav } from '../../common/lecture/report'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { patchAssignment } from './assignments'
import { loadWrongItems } from './wrongItems'
import { queue } from './queue'
import { assignments, wrongItems } from './tables'

/**
 * Repairs of what earlier versions stored wrongly, made at every start from data that is on the disk. Once all
 * is well they write nothing. They never fail: the next start tries again.
 */

/**
 * Gives assignments with an empty list the wrong items that the book holds for them. A list that holds any item
 * is right: people take items off it.
 */
export async function backfillWrongItemIds(): Promise<number> {
  try {
    await windowFirst()
    const holders = new Set(wrongItems.rows().map((item) => item.assignmentId))
    const bare = assignments.rows().filter((row) => !row.wrongItemIds?.length && holders.has(row.id))
    for (const { id } of bare) {
      await patchAssignment(id, (stored) =>
        stored.wrongItemIds?.length ? {} : { wrongItemIds: idsInBook(id) },
      )
    }
    return bare.length
  } catch {
    return 0
  }
}

/** The first read of large tables holds up everything, so it waits until the start-up has been through. */
const windowFirst = () => nextTurn()

const idsInBook = (assignmentId: string) =>
  loadWrongItems()
    .filter((item) => item.id && item.assignmentId === assignmentId)
    .map((item) => item.id)

/** Names questions in reports and in the wrong-item book the way the headings of the reports do. */
export async function backfillLectureLabels(): Promise<{ nav: number; wrong: number }> {
  try {
    await windowFirst()
    const reported = assignments.rows().filter((row) => row.board?.lectureReport)
    const inBook = new Set(wrongItems.rows().map((item) => item.assignmentId))
    const labels = new Map<string, string>()
    let nav = 0
    for (const assignment of reported) {
      // Reading a report takes a moment, and the window is opening meanwhile.
      await nextTurn()
      if (await relabelNav(assignment)) nav++
      if (!inBook.has(assignment.id)) continue
      for (const { heading, label } of lectureWrongSections(assignment.board?.lectureReport)) {
        if (heading) labels.set(headingKey(assignment.id, heading), label)
      }
    }
    return { nav, wrong: labels.size ? await queue(() => relabelWrongItems(labels)) : 0 }
  } catch {
    return { nav: 0, wrong: 0 }
  }
}

const headingKey = (assignmentId: string, heading: string) => JSON.stringify([assignmentId, heading])

async function relabelNav({ id, board }: Assignment): Promise<boolean> {
  if (board?.lectureNav?.length && board.lectureNav.every((item) => item.label)) return false
  const lectureNav = parseLectureNav(board?.lectureReport)
  if (lectureNav.length === 0) return false
  await patchAssignment(id, (stored) =>
    // A report written meanwhile brings its own navigation.
    stored.board?.lectureReport === board?.lectureReport ? { board: { lectureNav } } : {},
  )
  return true
}

function relabelWrongItems(labels: ReadonlyMap<string, string>): number {
  const rows = wrongItems.rowsToChange()
  const next = rows.map((item): WrongItem => {
    const question = labels.get(headingKey(item.assignmentId, item.questionText ?? ''))
    return question && question !== item.question ? { ...item, question } : item
  })
  const changed = next.filter((item, i) => item !== rows[i]).length
  if (changed > 0) wrongItems.replace(next)
  return changed
}

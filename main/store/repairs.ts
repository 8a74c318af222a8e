import { setImmediate as nextTurn } from 'node:timers/promises'
import { lectureWrongSections, parseLectureNav } from '../../common/lecture/report'
import type { AssignmentBoard } from '../../common/records/assignment'
import { patched } from './assignmentRules'
import { queue } from './queue'
import { assignments, wrongItems } from './tables'
import { loadWrongItems } from './wrongItems'

/*
 * Repairs of what earlier versions stored wrongly, made at every start from data that is on the disk. Once all
 * is well they write nothing. They never fail: the next start tries again. The first read of large tables holds
 * up everything, so it waits for the turn after the start-up.
 */

/**
 * Gives assignments with an empty list the wrong items that the book holds for them. A list that holds any item
 * is right: people take items off it.
 */
export async function backfillWrongItemIds(): Promise<number> {
  try {
    await nextTurn()
    return await queue(() => {
      const idsOf = new Map<string, string[]>()
      for (const { id, assignmentId } of loadWrongItems()) {
        if (id && assignmentId) idsOf.set(assignmentId, [...(idsOf.get(assignmentId) ?? []), id])
      }
      if (idsOf.size === 0) return 0
      return assignments.editAll((row) => {
        const ids = idsOf.get(row.id)
        return ids && !row.wrongItemIds?.length ? patched(row, { wrongItemIds: ids }) : row
      })
    })
  } catch {
    return 0
  }
}

/** Names questions in reports and in the wrong-item book the way the headings of the reports do. */
export async function backfillLectureLabels(): Promise<{ nav: number; wrong: number }> {
  try {
    await nextTurn()
    const inBook = new Set(wrongItems.rows().map((item) => item.assignmentId))
    const boards = new Map<string, AssignmentBoard>()
    const labels = new Map<string, string>()
    for (const { id, board } of assignments.rows()) {
      if (!board?.lectureReport) continue
      const { lectureReport } = board
      // Reading a report takes a moment, and the window is opening meanwhile.
      await nextTurn()
      if (!board.lectureNav?.length || board.lectureNav.some((item) => !item.label)) {
        const lectureNav = parseLectureNav(lectureReport)
        if (lectureNav.length) boards.set(id, { lectureReport, lectureNav })
      }
      if (!inBook.has(id)) continue
      for (const { heading, label } of lectureWrongSections(lectureReport)) {
        if (heading) labels.set(headingKey(id, heading), label)
      }
    }
    const nav = boards.size ? await queue(() => relabelReports(boards)) : 0
    const wrong = labels.size ? await queue(() => relabelWrongItems(labels)) : 0
    return { nav, wrong }
  } catch {
    return { nav: 0, wrong: 0 }
  }
}

const headingKey = (assignmentId: string, heading: string) => JSON.stringify([assignmentId, heading])

function relabelReports(boards: ReadonlyMap<string, AssignmentBoard>): number {
  return assignments.editAll((row) => {
    const board = boards.get(row.id)
    // A report written meanwhile has brought its own navigation.
    return board && board.lectureReport === row.board?.lectureReport ? patched(row, { board }) : row
  })
}

function relabelWrongItems(labels: ReadonlyMap<string, string>): number {
  return wrongItems.editAll((item) => {
    const question = labels.get(headingKey(item.assignmentId, item.questionText ?? ''))
    return question && question !== item.question ? { ...item, question } : item
  })
}

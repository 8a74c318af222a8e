import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { parseLectureDiagnosis } from '../../common/lecture/diagnosis'
import {
  lectureAsked,
  lectureLabel,
  lectureWrongSections,
  parseLectureNav,
} from '../../common/lecture/report'
import type { AssignmentBoard } from '../../common/records/assignment'
import { whenFree } from '../base/busy'
import { following, patched } from './assignmentRules'
import { queue } from './queue'
import { behind } from './recordText'
import { assignments, wrongItems } from './tables'
import { loadWrongItems } from './wrongItems'

/*
 * Repairs of what earlier versions stored wrongly, made at every start from data that is on the disk. Once all
 * is well they write nothing. They never fail: the next start tries again. The first read of large tables holds
 * up everything, so it waits for the turn after the start-up.
 */

/** Between two assignments. */
const PAUSE_MS = 20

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

/** Brings mistakes to the day and the subject that their homework was given later. */
export async function realignWrongItems(): Promise<number> {
  try {
    await assignments.ready()
    return await queue(() => {
      const homework = new Map(assignments.rows().map((row) => [row.id, row]))
      return wrongItems.editAll((item) => {
        const own = homework.get(item.assignmentId)
        return own?.date && own.subject !== undefined ? following(item, own) : item
      })
    })
  } catch {
    return 0
  }
}

/** Names questions in reports and in the wrong-item book the way the headings of the reports do. */
export async function backfillLectureLabels(): Promise<{ nav: number; wrong: number }> {
  try {
    await assignments.ready()
    // Only their reports have to be read closely.
    const items = await whenFree(() => wrongItems.rows())
    const doubtful = new Set(
      items
        .filter(({ question, questionText }) => question !== lectureLabel(questionText, 0))
        .map(({ assignmentId }) => assignmentId),
    )
    const boards = new Map<string, AssignmentBoard>()
    const labels = new Map<string, string>()
    for (const { id, board } of await whenFree(() => assignments.rows())) {
      await nextTurn()
      const isNamed = board?.lectureNav?.length && board.lectureNav.every((item) => item.label)
      if (!board || (isNamed && !doubtful.has(id))) continue
      const { lectureReport } = board
      if (!lectureReport) continue
      // A school year of reports takes a second to read, which the pupil shall not notice.
      await wait(PAUSE_MS)
      if (!isNamed) {
        const lectureNav = parseLectureNav(lectureReport)
        if (lectureNav.length) boards.set(id, { lectureReport, lectureNav })
      }
      if (!doubtful.has(id)) continue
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

/** Earlier versions didn't keep what the report says that a question asks. */
export async function backfillAsked(): Promise<number> {
  try {
    await assignments.ready()
    const items = await whenFree(() => wrongItems.rows())
    const old = new Set(
      items.filter(({ asked }) => asked === undefined).map(({ assignmentId }) => assignmentId),
    )
    if (old.size === 0) return 0
    const found = new Map<string, string>()
    for (const { id, board } of await whenFree(() => assignments.rows())) {
      if (!old.has(id) || !board?.lectureReport) continue
      await wait(PAUSE_MS)
      for (const { heading, body } of lectureWrongSections(board.lectureReport))
        found.set(headingKey(id, heading), lectureAsked(heading, body))
    }
    return await queue(() =>
      wrongItems.editAll((item) =>
        item.asked === undefined && old.has(item.assignmentId)
          ? { ...item, asked: found.get(headingKey(item.assignmentId, item.questionText)) ?? '' }
          : item,
      ),
    )
  } catch {
    return 0
  }
}

const DIAGNOSIS = Buffer.from('知识点诊断')
const DIAGNOSIS_BYTES = 800
/** Earlier versions left formulas, long numbers and signs out of what a question was said to be about. */
const MAY_HAVE_LOST = /[$*^]|\\\\|&lt;|<sup|\d{3}/

/** Reads such diagnoses anew, or a point would be counted under its old name and its new one. */
export async function renewDiagnoses(): Promise<number> {
  let renewed = 0
  try {
    await assignments.ready()
    const marked = new Set((await whenFree(() => wrongItems.rows())).map(({ assignmentId }) => assignmentId))
    for (const row of await whenFree(() => assignments.rows())) {
      if (!marked.has(row.id)) continue
      await nextTurn()
      // Reading every report would take a second at each start.
      const lines = behind(row, DIAGNOSIS, DIAGNOSIS_BYTES)
      if (lines && !lines.some((text) => MAY_HAVE_LOST.test(text.split('\\n', 1)[0]!))) continue
      await wait(PAUSE_MS)
      renewed += await queue(() => renewDiagnosesOf(row.id))
    }
  } catch {
    // Those that are left wait for the next start.
  }
  return renewed
}

function renewDiagnosesOf(id: string): number {
  const sections = lectureWrongSections(assignments.find(id)?.board?.lectureReport)
  return wrongItems.editAll((item) => {
    const { assignmentId, questionText, reason } = item
    // Before there were diagnoses, the points came from elsewhere, and the report may name none.
    if (assignmentId !== id || !Array.isArray(item.diagnosis?.kp)) return item
    // Questions of several pages may be numbered alike, and not all of them are in both places.
    const own = sections.find(({ heading, body }) => heading === questionText && body.includes(reason))
    const diagnosis = own && parseLectureDiagnosis(own.body)
    if (!diagnosis || isDeepStrictEqual(diagnosis, item.diagnosis)) return item
    return { ...item, diagnosis, knowledgePoint: diagnosis.kp[0] ?? '' }
  })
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

/** Asking for the report on a homework and for the lecture about its mistakes. */
import { hasReport } from '../../../common/assignment/checked'
import type { Assignment, TutorScript } from '../../../common/records/assignment'
import { currentJobs, whenJobEnds } from '../../window/jobs'
import { untilRead } from '../../window/keepReading'
import { workOn } from '../../assignment/products'
import { gradeAndReload, startTutorScript } from '../../assignment/requests'
import { readAssignment } from '../../assignment/stored'
import { tutorModeLabel } from '../../tutor/modeLabel'
import { request } from '../requested'

export const REPORT_NAME = '检查结果'

export const LESSON_GEN_ITEMS = [
  { key: 'report', label: REPORT_NAME, feature: 'var:lectureReport' },
  { key: 'fast', label: tutorModeLabel('lesson', 'fast'), feature: 'var:lectureWrong' },
]

/** The script about the mistakes, once it has something to say. One from before the report explains earlier answers. */
export function mistakesScript({ board }: Assignment): TutorScript | undefined {
  const script = board?.tutorScripts?.['lesson:fast']
  if (script && board?.lectureReportAt && script.generatedAt < board.lectureReportAt) return undefined
  return script?.segments?.some(({ text }) => text?.trim()) ? script : undefined
}

const requestScript = (assignment: Assignment) =>
  request(assignment.id, 'lesson', () => startTutorScript(assignment, 'lesson', 'fast'))

export async function generateLesson(assignment: Assignment, keys: readonly string[]): Promise<void> {
  const script = keys.includes('fast')
  if (!keys.includes('report')) {
    if (script) await requestScript(assignment)
    return
  }
  const { id, board } = assignment
  await request(id, 'lesson', () => gradeAndReload(assignment, true))
  if (!script) return
  // The lecture is about the new report, so it waits for that; a failed report brings none.
  const go = async () => {
    const now = await untilRead('作业', () => readAssignment(id))
    const made = now?.board
    // A check that failed half-way leaves the pages that it came to.
    const isFinished = hasReport(made) && made.lecturePhotos?.length !== 0
    if (now && isFinished && made.lectureReportAt !== board?.lectureReportAt) await requestScript(now)
  }
  const job = workOn(currentJobs(), assignment, 'report')
  if (job) whenJobEnds(job, () => void go())
  else await go()
}

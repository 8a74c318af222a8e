/** Asking for the report on a homework and for the talk about its mistakes. */
import type { Assignment, TutorScript } from '../../../common/records/assignment'
import { gradeAndReload, startTutorScript } from '../../assignment/requests'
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

export async function generateLesson(assignment: Assignment, keys: readonly string[]): Promise<void> {
  await request(assignment.id, 'lesson', async () => {
    if (keys.includes('report') && !(await gradeAndReload(assignment, true))) return false
    // The talk is about the new report, so the queue lets it wait for that.
    if (keys.includes('fast')) await startTutorScript(assignment, 'lesson', 'fast')
  })
}

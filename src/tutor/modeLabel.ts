/*
 * Names a talk by pane and mode; only panes other than `lesson` show minutes, from
 * `TUTOR_MINUTES`.
 */
import { TUTOR_MINUTES } from '../../common/assignment/tutorMinutes'
import type { TutorMode, TutorPane } from '../../common/records/assignment'

export function tutorModeLabel(pane: TutorPane, mode: TutorMode): string {
  if (pane === 'lesson') return mode === 'fast' ? '错点快讲' : '全篇详讲'
  return `${TUTOR_MINUTES[mode]}分钟${mode === 'fast' ? '快讲' : '详讲'}`
}

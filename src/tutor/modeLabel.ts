import type { TutorMode, TutorPane } from '../../common/records/assignment'

export function tutorModeLabel(pane: TutorPane, mode: TutorMode): string {
  if (pane === 'lesson') return mode === 'fast' ? '错点快讲' : '全篇详讲'
  return mode === 'fast' ? '5分钟快讲' : '10分钟详讲'
}

/** The lecture player above the board. */
import type { TutorMode, TutorPane, TutorScript } from '../../common/records/assignment'
import { showToast } from '../app/toast'
import type { FocusTarget } from '../rich/focusTarget'

export function tutorModeLabel(pane: TutorPane, mode: TutorMode): string {
  if (pane === 'lesson') return mode === 'fast' ? '错点快讲' : '全篇详讲'
  return mode === 'fast' ? '5分钟快讲' : '10分钟详讲'
}

type Lecture = {
  script: TutorScript
  /** Where the lecture is; nothing when it no longer wants to be followed, as after closing. */
  onFollow: (target: FocusTarget | null) => void
  onClose?: () => void
}

/** A lecture that is open gives way. Answers the function that closes the player. */
export function openLecture(_lecture: Lecture): () => void {
  showToast('讲课窗口还在准备')
  return () => {}
}

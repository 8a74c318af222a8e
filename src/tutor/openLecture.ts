/** The lecture player above the board. */
import type { TutorMode, TutorPane, TutorScript } from '../../common/records/assignment'
import { openOverlay } from '../window/overlays'
import type { FocusTarget } from '../rich/focusTarget'
import { LecturePlayer } from './LecturePlayer'
import { TutorWindow } from './TutorWindow'

export function tutorModeLabel(pane: TutorPane, mode: TutorMode): string {
  if (pane === 'lesson') return mode === 'fast' ? '错点快讲' : '全篇详讲'
  return mode === 'fast' ? '5分钟快讲' : '10分钟详讲'
}

type Lecture = {
  script: TutorScript
  /** Where the lecture is; nothing when it no longer wants to be followed, as after closing. */
  onFollow: (target: FocusTarget | null) => void
  /** It was closed by the pupil or gave way to another. */
  onClose?: () => void
}

let leaveOpen = () => {}

/** A lecture that is open gives way. Answers the function that closes the player. */
export function openLecture({ script, onFollow, onClose }: Lecture): () => void {
  leaveOpen()
  const player = new LecturePlayer(script, onFollow)
  let open = true
  const close = () => {
    if (!open) return
    open = false
    leaveOpen = () => {}
    player.end()
    remove()
  }
  const leave = () => {
    close()
    onClose?.()
  }
  const label = tutorModeLabel(script.pane, script.mode)
  const remove = openOverlay(TutorWindow, { player, label, onLeave: leave })
  leaveOpen = leave
  return close
}

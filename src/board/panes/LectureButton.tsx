/*
 * Offers the lecture about the mistakes and runs its player for as long as `open` is set. A click
 * sets `open`, the effect starts the player, and the player's `onClose` clears it again, while
 * `onFollow` carries the place being spoken about to the caller.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { Assignment } from '../../../common/records/assignment'
import { lectureReportOf } from '../../assignment/display'
import type { FocusTarget } from '../../rich/focusTarget'
import { openLecture, tutorModeLabel } from '../../tutor/openLecture'
import { Button } from '../../ui/controls/Button'
import { useLectureScriptBusy } from '../requested'
import { mistakesScript } from './lecture'

type LectureButtonProps = { assignment: Assignment; onFollow: (target: FocusTarget | null) => void }

/** Plays the lecture about the mistakes, which the report beside it follows. */
export function LectureButton({ assignment, onFollow }: LectureButtonProps) {
  const script = mistakesScript(assignment)
  const busy = useLectureScriptBusy(assignment.id)
  const [open, setOpen] = useState(false)
  const written = script?.generatedAt
  // An effect event sees the latest `script` and `onFollow` without being a dependency, so a
  // parent that passes a new callback doesn't restart the lecture.
  const play = useEffectEvent(
    () => script && openLecture({ script, onFollow, onClose: () => setOpen(false) }),
  )
  // The result of `openLecture` is returned to React as the cleanup, which runs before a new
  // player starts or when the button goes away.
  useEffect(() => {
    // A script that was written anew starts a new player.
    if (open && written) return play()
  }, [open, written])
  // Work in progress comes first, so the tip speaks of writing even when an older script exists.
  const tip = busy
    ? '讲稿生成中…'
    : script
      ? '已有讲稿，点击播放'
      : lectureReportOf(assignment.board).kind === 'report'
        ? '讲稿还没生成——点右侧「手动生成」，勾选「错点快讲」'
        : '还没有检查结果——点右侧「手动生成」，先勾「检查结果」'
  return (
    <span data-act="tutor-cta-group">
      <span data-act="tutor-cta-cell" data-pane="lesson" data-mode="fast" title={tip}>
        <Button
          size="s"
          data-act="tutor-cta"
          data-pane="lesson"
          data-mode="fast"
          title={tip}
          busy={busy}
          disabled={!busy && !script}
          icon={
            script && (
              <span data-act="tutor-play-ico" aria-hidden>
                ▶
              </span>
            )
          }
          onClick={() => setOpen(true)}
        >
          {tutorModeLabel('lesson', 'fast')}
          {busy && ' 生成中…'}
        </Button>
      </span>
    </span>
  )
}

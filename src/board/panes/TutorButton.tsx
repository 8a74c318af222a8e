/*
 * Offers the talk about the mistakes as a button that is either busy, ready to play, or disabled
 * with a tip about what is lacking. The script from mistakesScript and the work on 'lessonScript'
 * settle which of these it is; the report and the answer photos only refine the tip.
 */
import { BUTTONS } from '../../../common/names'
import type { Assignment } from '../../../common/records/assignment'
import { lectureReportOf } from '../../assignment/display'
import { useWorkOn } from '../../assignment/products'
import { tutorModeLabel } from '../../tutor/modeLabel'
import { Button } from '../../ui/controls/Button'
import { useTutor } from '../Tutor'
import { mistakesScript, REPORT_NAME } from './lessonRequests'

/** Plays the talk about the mistakes, which the report beside it follows. */
export function TutorButton({ assignment }: { assignment: Assignment }) {
  // Undefined also for a script older than the report or one whose segments are all blank, so the
  // button then acts as if there were none.
  const script = mistakesScript(assignment)
  const busy = !!useWorkOn(assignment, 'lessonScript')
  const { play } = useTutor()
  // The first match wins: work under way hides an existing script, and a missing script is put
  // down to the missing report only when there is no report.
  const tip = busy
    ? '讲稿生成中…'
    : script
      ? '已有讲稿，点击播放'
      : lectureReportOf(assignment.board).kind === 'report'
        ? `讲稿还没生成——点右侧「${BUTTONS.generate}」，勾选「${tutorModeLabel('lesson', 'fast')}」`
        : assignment.images.after.length > 0
          ? `还没有检查结果——点右侧「${BUTTONS.generate}」，先勾「${REPORT_NAME}」`
          : '还没有检查结果'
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
          onClick={play}
        >
          {tutorModeLabel('lesson', 'fast')}
          {busy && ' 生成中…'}
        </Button>
      </span>
    </span>
  )
}

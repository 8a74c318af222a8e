/*
 * Shows where an assignment stands: a status badge, the title, the stars, and the buttons to ask,
 * go on or close. The badge takes its state from `useWorkState`, while asking and moving on go
 * through the board's host, so the header changes no tab or drawer itself. `Stars` compares each
 * new total with the last one seen and lets a star fly, with a chime, when it has risen.
 */
import { BUTTONS, tabName } from '../../common/names'
import { ArrowRight, MessageCircleQuestion } from 'lucide-react'
import { useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { assignmentHeading } from '../assignment/display'
import { useWorkState } from '../companion/useWorkState'
import { playStarChime } from '../ui/cues'
import { useHere, useOnLeaving } from '../ui/layers/here'
import { STAR_GLYPH, starTotal } from '../assignment/starRules'
import { PastStars } from '../reward/PastStars'
import { StarBadge } from '../reward/StarBadge'
import { useAssignmentStars } from '../wrongbook/useAssignmentStars'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { useBoardHost } from '../pane/boardHost'
import type { Step } from './course'
import { single } from '../ui/controls/single'
import styles from './Board.module.css'

/**
 * The keys are the states from `useWorkState`, which picks one of them for the badge's tooltip.
 * The names of tab and buttons are filled in, so the hint matches what is on the screen.
 */
const tipsOf = (type: string) => ({
  doing: '正在做这份作业（结束陪伴后这个标记会消失）',
  done: `这份作业已确认完成（在「${tabName('submit', type)}」页点「${BUTTONS.undone}」可改回来）`,
  todo: `这份作业还没完成（在「${tabName('submit', type)}」页点「${BUTTONS.done}」确认）`,
})

type BoardHeaderProps = {
  assignment: Assignment
  /**
   * Undefined hides the button; a step that isn't ready can still be clicked but looks quieter.
   */
  next: Step | undefined
  onClose?: () => void
}

export function BoardHeader({ assignment, next, onClose }: BoardHeaderProps) {
  const host = useBoardHost()
  const { state, tone, word } = useWorkState(assignment)
  const title = assignmentHeading(assignment)
  return (
    <header className={styles.head}>
      <Badge data-act="board-status" data-status={state} tone={tone} title={tipsOf(assignment.type)[state]}>
        {word}
      </Badge>
      <h2 title={title} className={styles.title}>
        {title}
      </h2>
      <Stars assignment={assignment} />
      <Button
        look="plain"
        data-act="board-ask"
        className={styles.ask}
        aria-label={BUTTONS.ask}
        title="打开答疑窗口（所有页签共用这一扇，历史对话都保留在里面）"
        icon={<MessageCircleQuestion aria-hidden />}
        onClick={host.openAsk}
      >
        {BUTTONS.ask}
      </Button>
      {next && (
        <Button
          data-act="board-next"
          look={next.ready ? 'main' : 'quiet'}
          end={<ArrowRight aria-hidden />}
          onClick={single(() => host.go(next.tab.key))}
        >
          {next.back ? '去上交作业' : `下一步：${next.tab.label}`}
        </Button>
      )}
      {onClose && (
        <Button look="plain" data-act="board-close" title="关闭看板（Esc）" onClick={onClose}>
          ✕ 关闭
        </Button>
      )}
    </header>
  )
}

/** The stars so far; a new one flies up where it is seen. */
function Stars({ assignment }: { assignment: Assignment }) {
  const stars = useAssignmentStars(assignment)
  // Stays undefined until there are stars to count, which the comparison below waits for.
  const total = stars && starTotal(stars)
  const here = useHere()
  // `flight` numbers the flights and serves as the key of the flying star, so a second rise in
  // mid-flight mounts a new element and starts the animation afresh.
  const [seen, setSeen] = useState<{ total?: number; flight: number; flying: boolean }>({
    flight: 0,
    flying: false,
  })
  // State is set during rendering, which React allows when a condition ends it: the next pass
  // finds `seen.total` equal to `total` and goes on.
  if (total !== undefined && seen.total !== total) {
    // The first count is no rise.
    const rises = here && seen.total !== undefined && total > seen.total
    // The total is noted even when nothing flies. A rise from 3 to 5 gives one flight, not two,
    // and one that came while the pupil was elsewhere isn't made up for later. A fall doesn't cut
    // short a star already under way.
    setSeen({ total, flight: seen.flight + (rises ? 1 : 0), flying: rises || seen.flying })
  }
  const land = () => setSeen((now) => ({ ...now, flying: false }))
  // Leaving ends the flight as well, without waiting for the animation's end.
  useOnLeaving(land)
  return (
    <span className={styles.stars}>
      {stars && (
        <StarBadge stars={stars} act="board" interactive note={<PastStars assignment={assignment} />} />
      )}
      {seen.flying && (
        <span
          key={seen.flight}
          ref={chime}
          data-act="board-star-fly"
          aria-hidden
          className={styles.fly}
          onAnimationEnd={land}
        >
          {STAR_GLYPH}
        </span>
      )}
    </span>
  )
}

/**
 * Kept outside the component so that the ref stays the same function: React then calls it only
 * when a star is mounted or removed, not at each render. Removal passes null, which makes no
 * sound.
 */
const chime = (star: HTMLElement | null) => {
  if (star) playStarChime()
}

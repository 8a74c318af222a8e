/*
 * Offers one button that either marks the assignment done or takes that back, depending on its
 * present state. Marking goes through handIn, which also receives the type's features, while
 * taking back calls revertDone. A missing photo disables the button, whereas a quiz or summary
 * gate only changes its tooltip and data-gate, leaving the press to handIn. Both forms show the
 * same star and share one busy flag.
 */
import { BUTTONS } from '../../common/names'
import { useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { revertDone } from '../assignment/actions'
import type { TypeFeatures } from '../assignment/features'
import { doneGateFor, optionalDoneGateFor } from '../assignment/gates'
import { isAssignmentDone } from '../../common/assignment/done'
import { StarIcon } from '../reward/StarBadge'
import { expressionDone } from '../assignment/starRules'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { handIn, needsPhoto } from './handIn'

/**
 * Picks the tooltip by the first condition that holds. The missing photo comes first because it is
 * what disables the button; a required gate comes before an optional one, and the last text
 * applies when nothing stands in the way.
 */
function titleOf(assignment: Assignment, features: TypeFeatures): string {
  const { type } = assignment
  if (needsPhoto(assignment)) return '试卷类作业要先上传作答照片，才能标记完成'
  const gate = doneGateFor(type, features)
  if (gate === 'quiz') return '先通过语音小测验，才能标记完成'
  if (gate === 'summary') return '先完成语音小总结，才能标记完成'
  if (optionalDoneGateFor(type, features)) return '小测验 / 小结不是必须的，但可以顺手做一把（可跳过）'
  return '不管有没有传文件，都可以确认这份作业已完成（确认后上传按钮会停用）'
}

type DoneButtonProps = {
  assignment: Assignment
  features: TypeFeatures
  /** Being done is what comes next. */
  lead: boolean
}

/** Declares the homework done, or takes that back. */
export function DoneButton({ assignment, features, lead }: DoneButtonProps) {
  const [busy, setBusy] = useState(false)
  const press = async (work: () => Promise<void>) => {
    setBusy(true)
    await work()
    setBusy(false)
  }
  // Lit by expressionDone, not by whether the assignment is done, so the two can differ.
  const star = <StarIcon lit={expressionDone(assignment)} rule="told" act="submit-done-star" tip={false} />
  if (isAssignmentDone(assignment)) {
    return (
      <Button
        look="plain"
        data-act="submit-undone"
        title={`${BUTTONS.undone}：这份作业回到未完成，可继续上传 / 修改`}
        busy={busy}
        end={star}
        onClick={single(() => void press(() => revertDone(assignment)))}
      >
        {BUTTONS.undone}
      </Button>
    )
  }
  return (
    <Button
      look={lead ? 'main' : 'quiet'}
      size="l"
      data-act="submit-done"
      data-gate={doneGateFor(assignment.type, features)}
      disabled={needsPhoto(assignment)}
      title={titleOf(assignment, features)}
      busy={busy}
      end={star}
      onClick={single(() => void press(() => handIn(assignment, features)))}
    >
      {BUTTONS.done}
    </Button>
  )
}

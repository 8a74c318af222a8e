/*
 * Draws one homework card: a heading with its work state, a line of facts with the edit and delete
 * buttons, then stars and the state of its job. A click on the card goes to pickAssignment, which
 * also ends registering and moves the selection. Stars and job sit in small components with hooks
 * of their own, so a change there redraws only that part and not the memoised card. CardJob
 * chooses between a running bar, a row for a finished attempt, and nothing.
 */
import { Trash2 } from 'lucide-react'
import { memo } from 'react'
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { useJobs } from '../window/jobs'
import { typeLabelOf, useDictionary } from '../assignment/dictionary'
import { isJobActive, photoCount, pickTargetJob, titleOrHeading } from '../assignment/display'
import { deleteAssignment } from '../assignment/done'
import { cancelJobAndReload, retryJobAndReload } from '../assignment/requests'
import { workEnd, workPhrase, workShare } from '../assignment/work'
import { openEditAssignment } from '../register/openRegistration'
import { StarBadge } from '../reward/StarBadge'
import { useAssignmentStars } from '../wrongbook/useAssignmentStars'
import { Badge } from '../ui/controls/Badge'
import { Button, IconButton } from '../ui/controls/Button'
import { Card, CardTitle } from '../ui/controls/Card'
import { Progress } from '../ui/controls/Progress'
import { single } from '../ui/controls/single'
import { useWorkState } from '../companion/useWorkState'
import { pickAssignment } from './homeState'
import styles from './AssignmentCard.module.css'

/** One assignment of the day. It redraws only when its own record or work changes. */
export const AssignmentCard = memo(function AssignmentCard(props: { assignment: Assignment; on: boolean }) {
  const { assignment, on } = props
  const { id, subject, type } = assignment
  const { types } = useDictionary()
  const title = titleOrHeading(assignment)
  // Compared with zero in the markup, because React would print a bare 0 if the number itself
  // stood before the &&.
  const photos = photoCount(assignment)
  const { state, tone, word } = useWorkState(assignment)
  return (
    <Card
      on={on}
      onPick={() => pickAssignment(assignment)}
      data-act="s-card"
      data-assign={id}
      data-testid={`assign-${id}`}
      className={`${styles.card} type-${type}`}
    >
      <header className={styles.head}>
        <CardTitle title={title}>{title}</CardTitle>
        <Badge data-act="s-badge" data-state={state} tone={tone}>
          {word}
        </Badge>
      </header>
      <div className={styles.facts}>
        <button
          type="button"
          title="改科目 / 改标题 / 加照片"
          className={styles.subject}
          onClick={single(() => openEditAssignment(assignment))}
        >
          {subject || '未填科目'}
        </button>
        <span>· {typeLabelOf(type, types)}</span>
        {photos > 0 && <span>· {photos} 张图</span>}
        <IconButton
          size="s"
          data-act="remove"
          title="删除这份作业"
          label="删除"
          className={styles.remove}
          onClick={() => void deleteAssignment(assignment)}
        >
          <Trash2 />
        </IconButton>
      </div>
      <CardStars assignment={assignment} />
      <CardJob assignment={assignment} />
    </Card>
  )
})

/**
 * The hook lives here and not in the card, so that new stars redraw this row alone.
 */
function CardStars({ assignment }: { assignment: Assignment }) {
  const stars = useAssignmentStars(assignment)
  return stars && <StarBadge act="s" stars={stars} />
}

/**
 * Shows at most one job of the homework. Without a job, or when workEnd has nothing to tell about
 * an ended one, the row is left out. A stopped job and a failed one differ in their wording and in
 * data-stopped, but both buttons call the same retryJobAndReload.
 */
function CardJob({ assignment }: { assignment: Assignment }) {
  const job = useJobs(({ jobs }) => pickTargetJob(assignment, jobs))
  if (!job) return null
  // Must come before workEnd, so that a job still under way gets its progress bar and stop button
  // instead of a retry.
  if (isJobActive(job)) return <RunningJob job={job} />
  const end = workEnd(job)
  if (!end) return null
  return (
    <div data-stopped={end.stopped || undefined} className={styles.failed} title={end.text}>
      <span>{end.text}</span>
      <Button size="s" data-act="retry-job" onClick={() => void retryJobAndReload(job)}>
        {end.stopped ? '继续' : '重试'}
      </Button>
    </div>
  )
}

function RunningJob({ job }: { job: Job }) {
  // The position equals the number of jobs queued before this one: third in the queue gives 2, the
  // first gives 0. A job that isn't in the queue gives -1, so workPhrase has to cope with that
  // too.
  const ahead = useJobs(({ queueIds }) => queueIds.indexOf(job.id))
  return (
    <Progress
      label={workPhrase(job, ahead)}
      value={workShare(job)}
      className={styles.job}
      end={
        <Button
          size="s"
          look="plain"
          data-act="stop-job"
          title="停止这个任务"
          aria-label="停止这个任务"
          onClick={() => void cancelJobAndReload(job)}
        >
          停止
        </Button>
      }
    />
  )
}

/*
 * Shows a pane the one background job that concerns it, as progress with a stop button or as the
 * reason it ended with a button to go on. Jobs come from the shared jobs store and are narrowed to
 * this homework and the wanted products before one is picked. Without such a job, or when its end
 * has nothing to tell, nothing is rendered.
 */
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { useJobs } from '../window/jobs'
import { isJobActive, pickTargetJob } from '../assignment/display'
import { makes, type Product } from '../assignment/products'
import { cancelJobAndReload, retryJobAndReload } from '../assignment/requests'
import { useBoardHost } from '../pane/boardHost'
import { workEnd, workPhrase, workShare } from '../assignment/work'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { Progress } from '../ui/controls/Progress'
import styles from './Board.module.css'

export const STOP_JOB = '停止'

type PaneWorkProps = {
  assignment: Assignment
  /** What the pane shows of that work. */
  makes: readonly Product[]
  /** Leaves out failures that mean nothing any more. */
  matters?: (job: Job) => boolean
  /** The pane itself offers the same work as its main button. */
  offered?: boolean
}

/** The background work that a pane waits for, or why it failed. */
export function PaneWork({ assignment, makes: wanted, matters = () => true, offered }: PaneWorkProps) {
  const { leadsOn } = useBoardHost()
  // An active job passes without asking matters, so a caller can hide an outdated failure but
  // can't hide work that is still running.
  const job = useJobs(({ jobs }) =>
    pickTargetJob(
      assignment,
      jobs.filter(
        (one) =>
          one.targetId === assignment.id &&
          makes(one, assignment, wanted) &&
          (isJobActive(one) || matters(one)),
      ),
    ),
  )
  // The place in the queue, counted from 0, or -1 when there is no job or it isn't queued. The
  // hook stands before the early return because hooks must run in the same order on each render.
  const ahead = useJobs(({ queueIds }) => (job ? queueIds.indexOf(job.id) : -1))
  if (!job) return null
  if (isJobActive(job)) {
    return (
      <Progress
        data-act="board-work"
        className={styles.work}
        label={workPhrase(job, ahead)}
        value={workShare(job)}
        end={
          <Button size="s" look="plain" onClick={() => void cancelJobAndReload(job)}>
            {STOP_JOB}
          </Button>
        }
      />
    )
  }
  const end = workEnd(job)
  if (!end) return null
  // The button is quiet after a stop, or where the host or the pane already has a stronger one.
  return (
    <div className={styles.failed}>
      {end.stopped ? (
        <Note data-act="board-stopped">{end.text}</Note>
      ) : (
        <Problem data-act="board-failed">{end.text}</Problem>
      )}
      <Button
        size="s"
        look={end.stopped || leadsOn || offered ? 'quiet' : 'main'}
        onClick={() => void retryJobAndReload(job)}
      >
        {end.stopped ? '继续' : '重试'}
      </Button>
    </div>
  )
}

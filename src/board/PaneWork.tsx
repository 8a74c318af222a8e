import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { useJobs } from '../window/jobs'
import { jobErrorText } from '../window/requestError'
import { isJobActive, mentionsPhotos, pickTargetJob } from '../assignment/display'
import { cancelJobAndReload, retryJobAndReload } from '../assignment/requests'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { Progress } from '../ui/controls/Progress'
import styles from './Board.module.css'

type PaneWorkProps = { assignment: Assignment; matches: (job: Job) => boolean }

/** The background work that a pane waits for, or why it failed. */
export function PaneWork({ assignment, matches }: PaneWorkProps) {
  const job = useJobs(({ jobs }) => pickTargetJob(assignment, jobs.filter(matches)))
  if (!job) return null
  const { status, progress, error } = job
  if (isJobActive(job)) {
    const queued = status === 'queued'
    return (
      <Progress
        data-act="board-work"
        className={styles.work}
        label={queued ? '前面还有别的任务，排到了就开始' : progress.label || '正在处理'}
        value={!queued && progress.total > 0 ? (progress.done / progress.total) * 100 : null}
        end={
          <Button size="s" look="plain" onClick={() => void cancelJobAndReload(job)}>
            停止
          </Button>
        }
      />
    )
  }
  if (status !== 'failed' || mentionsPhotos(error)) return null
  return (
    <div className={styles.failed}>
      <Problem data-act="board-failed">上次没成功{error && `：${jobErrorText(error)}`}</Problem>
      <Button size="s" look="main" onClick={() => void retryJobAndReload(job)}>
        重试
      </Button>
    </div>
  )
}

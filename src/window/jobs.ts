import { create } from 'zustand'
import type { Job, JobEvent } from '../../common/records/job'
import { bridge } from '../bridge'
import { keepReading } from './keepReading'

/** Every background job, and the ids of the queued ones in their order. */
export const useJobs = create<{ jobs: Job[]; queueIds: string[] }>(() => ({ jobs: [], queueIds: [] }))

export const currentJobs = (): Job[] => useJobs.getState().jobs

const reading = keepReading({
  what: '任务列表',
  read: () => Promise.all([bridge.listJobs(), bridge.jobSnapshot()]),
  take: ([jobs, snapshot]) => useJobs.setState({ jobs, queueIds: snapshot?.ids ?? [] }),
})

/** Ends with the first try; a list that can't be read leaves the known jobs. */
export const reloadJobs = async (): Promise<void> => void (await reading.refresh())

const share = ({ done, total }: Job['progress']) => (total > 0 ? done / total : 0)

export function showProgress({ id, done, total, label }: Extract<JobEvent, { type: 'job-progress' }>): void {
  const { jobs } = useJobs.getState()
  const before = jobs.find((job) => job.id === id)
  if (!before) return
  const now = { done: done || 0, total: total || 0, label: label || '' }
  // Steps that run side by side report their own places; what was reached is not lost again.
  const { total: known } = before.progress
  // But work that has grown has more ahead of it than it had.
  const behind = before.status === 'running' && now.total <= known && share(now) < share(before.progress)
  const progress = behind ? { ...before.progress, label: now.label } : now
  useJobs.setState({
    jobs: jobs.map((job) => (job.id === id ? { ...job, status: 'running', progress } : job)),
  })
}

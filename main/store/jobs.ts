import type { Job } from '../../common/records/job'
import { stampAfter } from '../../common/time/stampAfter'
import { copyOf } from './copy'
import { queue } from './queue'
import { jobs } from './tables'

/** The present moment for a change that comes after all others of the same homework's jobs. */
export const jobStamp = (targetId: string): number =>
  stampAfter(...jobs.rows().flatMap((job) => (job.targetId === targetId ? [job.updatedAt] : [])))

/** All jobs in the order in which they were added. */
export function loadJobs(): Job[] {
  return copyOf([...jobs.rows()])
}

export function enqueueJob(job: Job): Promise<Job> {
  return queue(() => copyOf(jobs.add(job)))
}

/** Lays the given members over a job; null when the job has gone meanwhile. */
export function patchJob(id: string, patch: { [K in keyof Job]?: Job[K] | undefined }): Promise<Job | null> {
  return queue(() =>
    copyOf(
      jobs.edit(id, (job) => ({ ...job, ...patch, id: job.id, updatedAt: jobStamp(job.targetId) }) as Job),
    ),
  )
}

export function removeJob(id: string): Promise<void> {
  return removeJobsByIds([id])
}

export async function removeJobsByIds(ids: readonly string[]): Promise<void> {
  await queue(() => jobs.remove((job) => ids.includes(job.id)))
}

/** Removes every job that has ended; answers their number. */
export function pruneDoneJobs(): Promise<number> {
  return queue(() => jobs.remove((job) => job.status !== 'queued' && job.status !== 'running'))
}

/** Puts jobs that a killed process left running back into the queue; answers all jobs. */
export function resetStaleJobs(): Promise<Job[]> {
  return queue(() => {
    jobs.editAll(requeued)
    return loadJobs()
  })
}

function requeued(job: Job): Job {
  if (job.status !== 'running') return job
  const progress = { ...job.progress, label: '等待重新开始' }
  return { ...job, status: 'queued', progress, updatedAt: jobStamp(job.targetId) }
}

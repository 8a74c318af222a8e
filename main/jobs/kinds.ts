import type { Assignment } from '../../common/records/assignment'
import type { Job, JobKind } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import type { SiliconFlowClient } from '../services/llmClient'
import type { JobContext } from './runner'

export const ASSIGNMENT_GONE = '这份作业已经不存在了（可能被删除）'

/**
 * The work of one kind of job. The assignment is as it stood at the start, so results are written as changes of
 * the stored one. Success ends with the assignment marked "done"; a failure's message is a sentence for the pupil.
 */
export type JobRun = (
  client: SiliconFlowClient,
  settings: AppSettings,
  assignment: Assignment,
  ctx: JobContext,
  job: Job,
) => Promise<void>

export type JobRuns = Readonly<Record<JobKind, JobRun>>

const runs = {} as Record<JobKind, JobRun>

/** Stands before the queue starts. */
export function registerJobs(more: Partial<JobRuns>): void {
  Object.assign(runs, more)
}

/** A kind that this version doesn't know counts as an analysis. */
export const runOf = (kind: JobKind): JobRun =>
  runs[kind === 'grade-assignment' || kind === 'tutor' ? kind : 'analyze-assignment']

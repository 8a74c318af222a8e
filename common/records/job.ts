export type JobKind = 'analyze-assignment' | 'grade-assignment' | 'tutor'
export type JobStatus = 'queued' | 'running' | 'done' | 'failed'

export interface Job {
  id: string
  kind: JobKind
  targetId: string
  status: JobStatus
  progress: { done: number; total: number; label: string }
  createdAt: number
  updatedAt: number
  meta?: JobMeta
  error?: string
  /** What was asked for meanwhile and follows when the job has ended; it goes with a job that the pupil stops. */
  next?: PromisedWork[]
}

export interface PromisedWork {
  kind: JobKind
  /** Steps of its progress. */
  total: number
  meta?: JobMeta
}

export interface JobMeta {
  force?: true
  contentOnly?: true
  preserveContent?: true
  regenPane?: string
  regenItems?: RegenItems
  practicePane?: string
  pane?: string
  mode?: string
}

/** Which items of a pane to generate again. */
export type RegenItems = Partial<
  Record<'brief' | 'detailed' | 'fast' | 'deep' | 'list' | 'practice', boolean>
>

export type JobEvent =
  | {
      type: 'job-start'
      id: string
      kind: JobKind
      targetId: string
      status?: 'queued'
      label?: string
    }
  | { type: 'job-progress'; id: string; done: number; total: number; label: string }
  | { type: 'job-block'; id: string; block: string }
  | { type: 'job-stream'; id: string; targetId: string; chunk: string; which: string }
  | { type: 'job-end'; id: string; status: 'done' | 'failed'; targetId?: string; error?: string }

/** What a job ends with that the pupil stopped. */
export const CANCELLED = '已取消'

export interface QueueSnapshot {
  running: string | null
  pending: number
  ids: string[]
}

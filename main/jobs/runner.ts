import { CANCELLED, type Job, type JobEvent } from '../../common/records/job'
import { errorText } from '../base/log'
import { isInterrupted, timeUpOf } from '../operations/ops'
import { nextQueuedJob, shortError } from './rules'

/** What a running job gets to stop by and to report through. It falls silent once the job has ended. */
export interface JobContext {
  signal: AbortSignal
  /** Stored with the job, so that its card still shows it after a restart. */
  progress(done: number, total: number, label: string): void
  /** Says that a part of the assignment has just been written; the pages read it again. */
  block(name: string): void
  /** Text of a photo while it is being read, for the eye only. */
  stream(chunk: string, which?: string): void
}

/**
 * Each report goes to the windows at once, but a write keeps the disk busy, and other changes wait for it:
 * what a page that reads the jobs anew finds may be a second old, and never older.
 */
const SAVE_EVERY_MS = 1000

type JobPatch = { [K in keyof Job]?: Job[K] | undefined }

interface RunnerParts {
  /** At once, without a pause in which a job could be added or cancelled unseen. */
  load(): readonly Job[]
  /** Answers null when the job is no longer there. */
  patch(id: string, patch: JobPatch): Promise<Job | null>
  end(id: string, patch: Pick<Job, 'status' | 'progress' | 'error'>): Promise<void>
  execute(job: Job, ctx: JobContext): Promise<void>
  makeAbort(): { controller: AbortController; done: () => void }
  emit?(event: JobEvent): void
  log?(message: string): void
}

/** Runs the queued jobs one at a time, oldest first, whatever becomes of each. */
export class SerialRunner {
  private current: { id: string; controller: AbortController } | null = null

  constructor(private readonly parts: RunnerParts) {}

  get runningId(): string | null {
    return this.current?.id ?? null
  }

  /** Ends when no job is left, also of those stored meanwhile; to be called again only then. */
  async drain(): Promise<void> {
    for (let job = this.next(); job; job = this.next()) await this.runOne(job)
  }

  /** The job ends later, when its work has noticed. */
  cancelCurrent(): boolean {
    this.current?.controller.abort()
    return this.current !== null
  }

  private next(): Job | null {
    return nextQueuedJob(this.parts.load())
  }

  private async runOne(job: Job): Promise<void> {
    const { controller, done } = this.parts.makeAbort()
    this.current = { id: job.id, controller }
    const total = job.progress?.total ?? 0
    const progress = (done: number, label: string) => ({ done, total, label })
    try {
      const begun = { status: 'running', error: undefined, progress: progress(0, '准备中…') } as const
      // Cancelled or deleted at the last moment.
      if (!(await this.parts.patch(job.id, begun))) return
      this.emit({ type: 'job-start', id: job.id, kind: job.kind, targetId: job.targetId })
      this.log(`开始 id=${job.id} kind=${job.kind} target=${job.targetId}`)
      try {
        await this.execute(job, controller)
        await this.parts.end(job.id, { status: 'done', progress: progress(total, '已完成') })
        this.emit({ type: 'job-end', id: job.id, status: 'done', targetId: job.targetId })
        this.log(`完成 id=${job.id}`)
      } catch (failure) {
        // The record stays as a killed process leaves it, and the next start begins the job anew.
        if (isInterrupted(controller.signal)) return this.log(`中断 id=${job.id}，以后会接着做`)
        // Whatever an aborted request failed with, it was the abort.
        const timeUp = timeUpOf(controller.signal)
        const error = controller.signal.aborted && !timeUp ? CANCELLED : shortError(timeUp ?? failure)
        await this.parts.end(job.id, { status: 'failed', error, progress: progress(0, error) })
        this.emit({ type: 'job-end', id: job.id, status: 'failed', error, targetId: job.targetId })
        this.log(`失败 id=${job.id} err=${error}`)
      }
    } finally {
      done()
      this.current = null
    }
  }

  private async execute(job: Job, controller: AbortController): Promise<void> {
    const { id, targetId } = job
    let live = true
    let unsaved: Job['progress'] | undefined
    let pause: NodeJS.Timeout | undefined
    const save = async () => {
      if (pause || !unsaved) return
      pause = setTimeout(() => {
        pause = undefined
        void save()
      }, SAVE_EVERY_MS)
      const progress = unsaved
      unsaved = undefined
      try {
        // A job goes with its assignment; what it still made would be paid for and thrown away.
        if (!(await this.parts.patch(id, { progress }))) controller.abort()
      } catch (error) {
        this.log(`进度没写进去 id=${id} err=${errorText(error)}`)
      }
    }
    try {
      await this.parts.execute(job, {
        signal: controller.signal,
        progress: (done, total, label) => {
          if (!live) return
          unsaved = { done, total, label }
          void save()
          this.emit({ type: 'job-progress', id, done, total, label })
        },
        block: (block) => {
          if (live) this.emit({ type: 'job-block', id, block })
        },
        stream: (chunk, which = 'before') => {
          if (live && chunk) this.emit({ type: 'job-stream', id, targetId, chunk, which })
        },
      })
    } finally {
      live = false
      clearTimeout(pause)
    }
  }

  private emit(event: JobEvent): void {
    this.parts.emit?.(event)
  }

  private log(message: string): void {
    this.parts.log?.(message)
  }
}

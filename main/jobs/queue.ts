import {
  CANCELLED,
  type Job,
  type JobEvent,
  type JobKind,
  type JobMeta,
  type PromisedWork,
  type QueueSnapshot,
} from '../../common/records/job'
import { FileBusy } from '../base/busy'
import { makeId } from '../base/ids'
import { errorText, logLine } from '../base/log'
import { broadcast } from '../base/windows'
import { beginAnalysisOp, endOperation, ops, stopAllOps } from '../operations/ops'
import { isQuitting } from '../operations/quitting'
import { areSecretsOpening } from '../settings/secureStore'
import { copyOf } from '../store/copy'
import { jobStamp, loadJobs, patchJob, resetStaleJobs } from '../store/jobs'
import { queue } from '../store/queue'
import { assignments, jobs } from '../store/tables'
import { executeJob, settleKilledRun } from './execute'
import { afterJob, promising } from './promised'
import { findSameWork, pendingCount, queuePosition } from './rules'
import { SerialRunner } from './runner'

/** For one job with all retries of its requests. */
export const JOB_HARD_TIMEOUT_MS = 15 * 60_000
/** After the jobs could not be read. */
const AGAIN_MS = 5000
const TIMEOUT = '本次分析耗时过久，已自动停止；可以稍后重试'

const log = (message: string) => logLine('queue', message)

let held = false

/** Nothing new begins before the keys are there, once the application is ending, or while a backup is brought in. */
function openJobs(): Job[] {
  return areSecretsOpening() || isQuitting() || held ? [] : loadJobs()
}

const runner = new SerialRunner({
  load: openJobs,
  patch: patchJob,
  end: endJob,
  execute: executeJob,
  makeAbort: () => {
    const controller = beginAnalysisOp({ timeoutMs: JOB_HARD_TIMEOUT_MS, timeoutMsg: TIMEOUT })
    return { controller, done: () => endOperation(controller) }
  },
  emit: announce,
  log,
})

/** To every window: the card may be open in any of them. */
function announce(event: JobEvent): void {
  broadcast('job:event', event)
  if (event.type !== 'job-start' && event.type !== 'job-end') return
  const error = event.type === 'job-end' && event.error ? ` err=${event.error}` : ''
  log(`${event.type} id=${event.id}${error}`)
}

/**
 * Stores a job and wakes the queue. While the homework has one of the kind already, that one is answered, and does what
 * it leaves to be done when it has ended.
 */
export async function enqueue(kind: JobKind, targetId: string, total = 0, meta?: JobMeta): Promise<Job> {
  const { job, isNew } = await queue(() => place(targetId, { kind, total, ...(meta && { meta }) }))
  if (isNew) announceNew(job)
  else log(`已存在同类任务，复用 id=${job.id}（${kind} / ${targetId}）`)
  startQueue()
  return job
}

/** To be called in the store's queue: looked up and added in two tasks, a double press would pay twice. */
function place(targetId: string, asked: PromisedWork): { job: Job; isNew: boolean } {
  const active = findSameWork(jobs.rows(), asked.kind, targetId, asked.meta)
  if (!active) return { job: copyOf(jobs.add(newJob(targetId, asked))), isNew: true }
  const promised = promising(active, asked)
  if (promised !== active) jobs.edit(active.id, () => promised)
  return { job: copyOf(promised), isNew: false }
}

function announceNew({ id, kind, targetId, progress }: Job): void {
  log(`入队 id=${id} kind=${kind} target=${targetId} 队列长度=${pendingCount(loadJobs())}`)
  announce({ type: 'job-start', id, kind, targetId, status: 'queued', label: progress.label })
}

/** Stores how a job ended and queues in the same change what was promised for then, so that no crash comes between. */
async function endJob(id: string, end: Partial<Job>): Promise<void> {
  const added = await queue(() => {
    const job = jobs.find(id)
    const homework = job?.next && assignments.find(job.targetId)
    const { due, left } = afterJob({ ...job, ...end } as Job, homework)
    jobs.edit(id, ({ next: _, ...job }) => ({
      ...job,
      ...end,
      ...(left.length > 0 && { next: left }),
      updatedAt: jobStamp(job.targetId),
    }))
    return due.map((asked) => place(job!.targetId, asked))
  })
  for (const { job, isNew } of added) if (isNew) announceNew(job)
}

function newJob(targetId: string, { kind, total, meta }: PromisedWork): Job {
  const now = jobStamp(targetId)
  return {
    id: newJobId(now),
    kind,
    targetId,
    status: 'queued',
    progress: { done: 0, total, label: '排队中' },
    createdAt: now,
    updatedAt: now,
    ...(meta && { meta }),
  }
}

const newJobId = (now = Date.now()): string => makeId('j', 4, now)

/** Stops the running job or takes a waiting one out of the queue; false for any other. */
export async function cancel(id: string): Promise<boolean> {
  if (id === runner.runningId) {
    const hit = runner.cancelCurrent()
    log(`取消正在跑的任务 id=${id} 命中=${hit}`)
    return hit
  }
  const [removed] = await removeQueued((job) => job.id === id)
  if (!removed) return false
  log(`取消排队中的任务 id=${id}`)
  announce({ type: 'job-end', id, status: 'failed', error: CANCELLED })
  return true
}

/** Takes every waiting job out of the queue; answers their number. */
export async function clearQueued(): Promise<number> {
  const { length } = await removeQueued(() => true)
  if (length > 0) log(`清空排队任务 ${length} 个`)
  return length
}

async function removeQueued(matches: (job: Job) => boolean): Promise<Job[]> {
  const removed = await queue(() => {
    // The runner may have picked a job that is still marked as queued.
    const waits = (job: Job) => job.status === 'queued' && job.id !== runner.runningId && matches(job)
    const waiting = jobs.rows().filter(waits)
    jobs.remove(waits)
    return waiting
  })
  for (const job of removed) await settleKilledRun(job, 'pending')
  return removed
}

/** Queues a failed job again, in its old place; false for any other. */
export async function retry(id: string): Promise<boolean> {
  const retried = await queue(() => {
    if (jobs.rows().find((job) => job.id === id)?.status !== 'failed') return false
    jobs.edit(id, ({ error: _, ...job }) => ({
      ...job,
      status: 'queued',
      progress: { ...job.progress, label: '等待重新开始' },
      updatedAt: jobStamp(job.targetId),
    }))
    return true
  })
  if (!retried) return false
  log(`重试 id=${id}`)
  startQueue()
  return true
}

export function queueSnapshot(): QueueSnapshot {
  const all = loadJobs()
  const running = runner.runningId
  const waiting = all.filter(({ id, status }) => status === 'queued' && id !== running)
  return { running, pending: pendingCount(all), ids: waiting.map(({ id }) => id) }
}

/** Starts the queue unless it runs already, without waiting for it. */
export function startQueue(): void {
  drain().catch((error: unknown) => {
    log(`队列消费异常：${errorText(error)}`)
    // What was interrupted must not wait for the next start of the application.
    if (error instanceof FileBusy) setTimeout(startQueue, AGAIN_MS).unref()
  })
}

/** Interrupts everything that runs, and ends when nothing more of it will be stored. No job begins until `releaseQueue`. */
export async function holdQueue(why: string): Promise<void> {
  held = true
  stopAllOps(why)
  await Promise.allSettled([draining])
}

export function releaseQueue(): void {
  held = false
  startQueue()
}

let draining: Promise<void> | undefined

async function drain(): Promise<void> {
  if (draining) return
  draining = drainOnce()
  try {
    await draining
  } finally {
    draining = undefined
  }
}

async function drainOnce(): Promise<void> {
  do {
    // While nothing runs, a job marked as running is one whose end could not be written, or one that an import
    // brought.
    await resetStaleJobs()
    await runner.drain()
  } while (pendingCount(openJobs()) > 0)
}

/** For the eyes of a developer. */
export const positionOf = (id: string): number => queuePosition(loadJobs(), id)
export const analysisInFlight = (): number => ops.analysisSize

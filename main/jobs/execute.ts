import { rewritesContent } from '../../common/assignment/plan'
import type { AnalysisStatus, Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import { opSubject, triggerOf } from './reporting'
import { storedFileText } from '../base/diskError'
import { errorText, logLine } from '../base/log'
import { appendOp, tutorAction } from '../ledgers/opLog'
import { isInterrupted, timeUpOf } from '../operations/ops'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { fetchAssignment, patchAssignment } from '../store/assignments'
import { ASSIGNMENT_GONE, runOf } from './kinds'
import type { JobContext } from './runner'

/** Does the work of a job and keeps its marks on the assignment; the job's own record is the runner's. */
export async function executeJob(job: Job, ctx: JobContext): Promise<void> {
  const settings = await settingsFor(job)
  const assignment = await fetchAssignment(job.targetId)
  if (!assignment) throw new Error(ASSIGNMENT_GONE)
  const run = runOf(job.kind)
  const client = createLLMClient(settings, '作业分析')
  const marked = await patchAssignment(job.targetId, {
    analysisStatus: 'running',
    jobId: job.id,
    // The old content is still stored and must not pass for what the photos are about to give.
    ...(rewritesContent(job) && { contentRecognized: false }),
  })
  if (!marked) throw new Error(ASSIGNMENT_GONE)

  const own = new AbortController()
  const abort = () => own.abort(ctx.signal.reason)
  ctx.signal.addEventListener('abort', abort, { once: true })
  if (ctx.signal.aborted) abort()
  try {
    await run(client, settings, assignment, { ...ctx, signal: own.signal }, job).finally(abort)
  } catch (error) {
    const timeUp = timeUpOf(ctx.signal)
    const isStopped = ctx.signal.aborted && !timeUp
    if (!isInterrupted(ctx.signal)) await noteFailure(job, assignment, timeUp ?? error, isStopped)
    throw error
  } finally {
    ctx.signal.removeEventListener('abort', abort)
  }
}

async function settingsFor(job: Job): Promise<AppSettings> {
  try {
    return requireChatKey()
  } catch (error) {
    await settleKilledRun(job, 'failed')
    throw error
  }
}

/**
 * Ends the "running" that a killed process left on the assignment of this job, for when the job will not run
 * again. Any other mark stays.
 */
export async function settleKilledRun(job: Job, status: AnalysisStatus): Promise<void> {
  const isLeft = (assignment: Assignment | null) =>
    assignment?.analysisStatus === 'running' && assignment.jobId === job.id
  try {
    if (!isLeft(await fetchAssignment(job.targetId))) return
    await patchAssignment(job.targetId, (stored) => (isLeft(stored) ? { analysisStatus: status } : {}))
  } catch (error) {
    logLine('analysis', `作业状态没写进去 id=${job.targetId}：${errorText(error)}`)
  }
}

async function noteFailure(job: Job, assignment: Assignment, error: unknown, cancelled: boolean) {
  const message = (errorText(error) || String(error)).slice(0, 160)
  try {
    await patchAssignment(assignment.id, { analysisStatus: cancelled ? 'pending' : 'failed' })
  } catch {
    // The job's own record still tells what happened.
  }
  logLine('analysis', `任务失败 kind=${job.kind} id=${job.id} 取消=${cancelled} err=${message}`)
  // Stopping is the pupil's own wish and no part of the record of work.
  if (cancelled) return
  appendOp({
    at: Date.now(),
    ...opSubject(assignment),
    action: failedAction(job),
    result: 'fail',
    trigger: triggerOf(job),
    detail: storedFileText(error).slice(0, 160),
  })
}

/** The action under which a failed job is logged. */
export function failedAction({ kind, meta }: Job): string {
  if (kind === 'tutor') return tutorAction(meta?.pane ?? 'map', meta?.mode ?? 'fast')
  return kind === 'grade-assignment' ? 'lecture.report' : 'analyze.all'
}

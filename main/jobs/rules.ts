import type { Job, JobKind, JobMeta } from '../../common/records/job'
import { storedFileText } from '../base/diskError'

/** The oldest queued job. Its creation time decides: a retried job thus comes before everything made after it. */
export function nextQueuedJob(jobs: readonly Job[]): Job | null {
  return queuedInOrder(jobs)[0] ?? null
}

export function pendingCount(jobs: readonly Job[]): number {
  return jobs.filter(isActive).length
}

function findActiveJob(jobs: readonly Job[], kind: JobKind, targetId: string): Job | null {
  return jobs.find((job) => isActive(job) && job.kind === kind && job.targetId === targetId) ?? null
}

/**
 * The active job that what is asked for has to do with, so that a second press costs nothing. Lecture scripts of
 * different panes or lengths are different work, and one about the mistakes waits for a check that is under way.
 */
export function findSameWork(
  jobs: readonly Job[],
  kind: JobKind,
  targetId: string,
  meta: JobMeta | undefined,
): Job | null {
  if (kind !== 'tutor') return findActiveJob(jobs, kind, targetId)
  const same = jobs.filter((job) => job.meta?.pane === meta?.pane && job.meta?.mode === meta?.mode)
  const check = meta?.pane === 'lesson' ? findActiveJob(jobs, 'grade-assignment', targetId) : null
  return findActiveJob(same, kind, targetId) ?? check
}

/** The place of a job among those that wait, from 1; 0 when it doesn't wait. */
export function queuePosition(jobs: readonly Job[], id: string): number {
  return queuedInOrder(jobs).findIndex((job) => job.id === id) + 1
}

const ERROR_MAX = 120

/** The text of a failure as it fits on a card. */
export function shortError(error: unknown): string {
  const message =
    error instanceof Error
      ? storedFileText(error)
      : (error as { message?: unknown } | null | undefined)?.message
  const text = String(message ?? error ?? '').trim() || '未知原因'
  return text.length > ERROR_MAX ? `${text.slice(0, ERROR_MAX)}…` : text
}

const isActive = ({ status }: Job) => status === 'queued' || status === 'running'

const queuedInOrder = (jobs: readonly Job[]) =>
  jobs.filter(({ status }) => status === 'queued').sort((a, b) => (a.createdAt || 0) - (b.createdAt || 0))

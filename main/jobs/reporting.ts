import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { OpInput, OpTrigger } from '../../common/records/ledger'
import { errorText, logLine } from '../base/log'
import type { JobContext } from './runner'

const HEARTBEAT_MS = 2000

/**
 * Receives the streamed pieces of one request and reports how far it is: at the first piece, then every two
 * seconds. `caption` puts the count, such as "1200字·8s", into the job's wording.
 */
export function heartbeat(
  ctx: Pick<JobContext, 'progress'>,
  done: number,
  total: number,
  caption: (count: string) => string,
): (piece: string) => void {
  const start = performance.now()
  let last = -Infinity
  let characters = 0
  return (piece) => {
    characters += piece.length
    const now = performance.now()
    if (now - last < HEARTBEAT_MS) return
    last = now
    ctx.progress(done, total, caption(`${characters}字·${Math.round((now - start) / 1000)}s`))
  }
}

/** For `onRetry` of a model request; `step` says what failed, such as "分类". */
export function logRetry(step: string): (attempt: number, error: unknown, waitMs: number) => void {
  return (attempt, error, waitMs) =>
    logLine(
      'analysis',
      `${step}失败，第 ${attempt} 次重试（等 ${waitMs}ms）：${errorText(error).slice(0, 120)}`,
    )
}

/** The members of an operation-log entry that name the assignment. */
export const opSubject = ({ id, title, subject }: Assignment) =>
  ({
    assignmentId: id,
    assignmentTitle: title || '',
    subject: subject || '',
  }) satisfies Partial<OpInput>

/** Who or what started a job, for the operation log. */
export function triggerOf({ meta }: Job): OpTrigger {
  if (meta?.regenPane) return 'regen'
  return meta?.force ? 'manual' : 'auto'
}

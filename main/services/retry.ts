import { USED_UP } from '../../common/text/usedUp'
import { errorText } from '../base/log'

interface RetryOptions {
  attempts?: number
  baseMs?: number
  maxMs?: number
  /** The pupil's or the job's cancel; a try's own time-out belongs inside the request. */
  signal?: AbortSignal
  /** Called before each wait with the number of the try that failed. */
  onRetry?: (attempt: number, error: unknown, waitMs: number) => void
}

/** Failures that a second try usually survives, by the wording of the HTTP client and of the model client. */
const RETRYABLE_PATTERNS: readonly RegExp[] = [
  /fetch failed/i,
  /ECONNRESET/i,
  /ECONNREFUSED/i,
  /ETIMEDOUT/i,
  /EPIPE/i,
  /socket hang up/i,
  /other side closed/i,
  /terminated/i,
  /HeadersTimeout/i,
  /BodyTimeout/i,
  /network/i,
  /timeout/i,
  // A try's own time-out; the pupil's cancel is told apart by the outer signal.
  /aborted/i,
  /HTTP 5\d\d/,
  /HTTP 429/,
  /一直没有回应/,
]

export function isRetryableError(error: unknown): boolean {
  if (error == null) return false
  const text = (error as { message?: string }).message || errorText(error)
  return !USED_UP.test(text) && RETRYABLE_PATTERNS.some((pattern) => pattern.test(text))
}

/** Waits, and ends at once without failing when the signal aborts. */
export function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal?.aborted) return resolve()
    const finish = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', finish)
      resolve()
    }
    const timer = setTimeout(finish, ms)
    signal?.addEventListener('abort', finish)
  })
}

/** Runs `request`, which must start anew at each call, until it succeeds or trying again makes no sense. */
export async function withRetry<T>(request: () => Promise<T>, opts: RetryOptions = {}): Promise<T> {
  const { attempts = 3, baseMs = 1200, maxMs = 8000, signal, onRetry } = opts
  let lastError: unknown = new Error('已取消')
  for (let attempt = 1; ; attempt++) {
    if (signal?.aborted) throw lastError
    try {
      return await request()
    } catch (error) {
      lastError = error
      // A time-out of a single try raises the same error as a cancel: only the outer signal tells them apart.
      if (signal?.aborted || !isRetryableError(error) || attempt >= attempts) throw error
    }
    const wait = Math.min(baseMs * 2 ** (attempt - 1), maxMs)
    onRetry?.(attempt, lastError, wait)
    await sleep(wait, signal)
  }
}

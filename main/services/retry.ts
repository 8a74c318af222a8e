import { CANCELLED } from '../../common/records/job'
import { USED_UP } from '../../common/text/usedUp'
import { wokeSince } from '../base/awake'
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

/** In which the network comes back after the computer has slept. */
const NETWORK_BACK_MS = 30_000
const ASLEEP_PAUSE_MS = 2000

/** Whether a request that began then and got no answer failed because the computer slept. */
const isLostAsleep = (begun: number, error: unknown) =>
  wokeSince(begun - NETWORK_BACK_MS) && !/HTTP \d{3}/.test(errorText(error))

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

/**
 * Runs `request` once, and anew only where its failure comes of the computer's sleep: for all work that nobody watches.
 * `request` must start anew at each call.
 */
export async function throughSleep<T>(
  request: () => Promise<T>,
  { signal, onRetry }: Pick<RetryOptions, 'signal' | 'onRetry'> = {},
): Promise<T> {
  if (signal?.aborted) throw new Error(CANCELLED)
  for (let tries = 1; ; tries++) {
    const begun = performance.now()
    try {
      return await request()
    } catch (error) {
      if (signal?.aborted || !isRetryableError(error) || !isLostAsleep(begun, error)) throw error
      onRetry?.(tries, error, ASLEEP_PAUSE_MS)
      await sleep(ASLEEP_PAUSE_MS, signal)
      if (signal?.aborted) throw error
    }
  }
}

/** Runs `request` until it succeeds or trying again makes no sense; what the sleep broke counts as no try. */
export async function withRetry<T>(request: () => Promise<T>, opts: RetryOptions = {}): Promise<T> {
  const { attempts = 3, baseMs = 1200, maxMs = 8000, signal, onRetry } = opts
  for (let tries = 1; ; tries++) {
    try {
      return await throughSleep(request, { signal, onRetry })
    } catch (error) {
      // A time-out of a single try raises the same error as a cancel: only the outer signal tells them apart.
      if (signal?.aborted || !isRetryableError(error) || tries >= attempts) throw error
      const wait = Math.min(baseMs * 2 ** (tries - 1), maxMs)
      onRetry?.(tries, error, wait)
      await sleep(wait, signal)
      if (signal?.aborted) throw error
    }
  }
}

/** For connection tests and the list of models; an answer to a pupil has the `LIMITS` of main/chat and main/ask. */
const LIMIT_MS = 30_000

/**
 * For whoever watches a few short calls to one service. A call that is not answered in time fails, and so do the next
 * ones at once: nobody waits for each of them.
 */
export function answerLimit(ms = LIMIT_MS): <T>(call: (signal: AbortSignal) => Promise<T>) => Promise<T> {
  let isSilent = false
  const noAnswer = () => new Error(`服务 ${ms / 1000} 秒没有回应`)
  return async (call) => {
    if (isSilent) throw noAnswer()
    const signal = AbortSignal.timeout(ms)
    try {
      return await call(signal)
    } catch (error) {
      if (!signal.aborted) throw error
      isSilent = true
      throw noAnswer()
    }
  }
}

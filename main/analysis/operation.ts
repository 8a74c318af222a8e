import { beginAnalysisOp, endOperation, toAbortError, type AnalysisOpOptions } from '../operations/ops'

/** Runs background work that can be stopped and has a time limit; an abort fails with its reason as a sentence. */
export async function runAnalysisOp<T>(
  options: AnalysisOpOptions,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const operation = beginAnalysisOp(options)
  try {
    return await run(operation.signal)
  } catch (error) {
    throw toAbortError(error) ?? error
  } finally {
    endOperation(operation)
  }
}

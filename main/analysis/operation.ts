import { beginAnalysisOp, runOperation, type AnalysisOpOptions } from '../operations/ops'

/** Runs background work that can be stopped and has a time limit; an abort fails with its reason as a sentence. */
export const runAnalysisOp = <T>(
  options: AnalysisOpOptions,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> => runOperation(beginAnalysisOp(options), run)

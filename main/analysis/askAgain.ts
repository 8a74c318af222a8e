/**
 * Asks once more for what was missing or broke off in a first reply. When that fails, what the first one held is still
 * better than nothing; but whoever stopped the work wants neither.
 */
export function askAgain<T>(
  ask: () => Promise<T>,
  hasFirst: boolean,
  signal: AbortSignal,
): Promise<T | null> {
  return ask().catch((error: unknown) => {
    if (signal.aborted || !hasFirst) throw error
    return null
  })
}

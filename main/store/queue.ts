let last: Promise<unknown> = Promise.resolve()

/**
 * Runs a task after all tasks given before it, one at a time. Every change of a table decides and writes
 * inside one task; a decision made outside could be based on what another change has replaced meanwhile. A
 * failed task fails its own caller only.
 */
export function queue<T>(task: () => T | Promise<T>): Promise<T> {
  const done = last.then(() => task())
  last = done.catch(() => undefined)
  return done
}

import { tableSaves } from './saves'

let last: Promise<unknown> = Promise.resolve()

/**
 * Runs a task after all tasks given before it, one at a time, and answers once the disk has what it changed. Every
 * change of a table decides inside one task; a decision made outside could be based on what another change has replaced
 * meanwhile. A failed task fails its own caller only.
 */
export async function queue<T>(task: () => T | Promise<T>): Promise<T> {
  const run = last.then(async () => ({ result: await task(), stored: tableSaves.saved() }))
  last = run.catch(() => undefined)
  const { result, stored } = await run
  await stored
  return result
}

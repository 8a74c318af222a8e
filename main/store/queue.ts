import { inLine } from '../base/inLine'
import { tableSaves } from './saves'

/**
 * Runs a task after all tasks given before it, one at a time, and answers once the disk has what it changed. Every
 * change of a table decides inside one task; a decision made outside could be based on what another change has replaced
 * meanwhile. A failed task fails its own caller only.
 *
 * A task that finds a table held by another program begins anew, so it opens all of its tables before it changes one.
 */
export async function queue<T>(task: () => T | Promise<T>): Promise<T> {
  const { result, stored } = await inLine('tables', async () => ({
    result: await Promise.resolve().then(task),
    stored: tableSaves.saved(),
  }))
  await stored
  return result
}

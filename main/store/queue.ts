import { oneByOne } from '../../common/order/oneByOne'
import { tableSaves } from './saves'

const inTurn = oneByOne()

/**
 * Runs a task after all tasks given before it, one at a time, and answers once the disk has what it changed. Every
 * change of a table decides inside one task; a decision made outside could be based on what another change has replaced
 * meanwhile. A failed task fails its own caller only.
 */
export async function queue<T>(task: () => T | Promise<T>): Promise<T> {
  const { result, stored } = await inTurn(async () => ({ result: await task(), stored: tableSaves.saved() }))
  await stored
  return result
}

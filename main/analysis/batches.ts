/** The service silently drops the images beyond this number, whatever the prompt says. */
export const MAX_IMAGES_PER_CALL = 3

/** Consecutive batches in order; an item's place in the list is the sizes before plus its place in its batch. */
export function planBatches<T>(items: readonly T[], size: number = MAX_IMAGES_PER_CALL): T[][] {
  const step = Math.floor(size) > 0 ? Math.floor(size) : 1
  const batches: T[][] = []
  for (let i = 0; i < items.length; i += step) batches.push(items.slice(i, i + step))
  return batches
}

/** Runs an operation over a list, at most `limit` at a time; the results keep the order of the items. */
export async function mapPool<T, R>(
  items: readonly T[],
  limit: number,
  run: (item: T, index: number) => Promise<R>,
): Promise<R[]> {
  const results = new Array<R>(items.length)
  let next = 0
  const work = async () => {
    while (next < items.length) {
      const index = next++
      try {
        results[index] = await run(items[index]!, index)
      } catch (error) {
        // Each operation is a paid request: after a failure none is started whose result nobody gets.
        next = items.length
        throw error
      }
    }
  }
  const workers = Math.max(1, Math.min(Math.trunc(limit) || 1, items.length))
  await Promise.all(Array.from({ length: workers }, work))
  return results
}

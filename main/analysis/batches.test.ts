import { expect, test } from 'vitest'
import { mapPool, planBatches } from './batches'

test('batches respect the image limit and keep the order', () => {
  expect(planBatches([1, 2, 3, 4, 5, 6, 7])).toEqual([[1, 2, 3], [4, 5, 6], [7]])
  expect(planBatches([1, 2], 0)).toEqual([[1], [2]])
  expect(planBatches([])).toEqual([])
})

test('the pool keeps the limit and answers in item order, whatever ends first', async () => {
  const release: (() => void)[] = []
  let running = 0
  let most = 0
  const results = mapPool([0, 1, 2, 3, 4, 5, 6], 3, async (item) => {
    most = Math.max(most, ++running)
    await new Promise<void>((resolve) => release.push(resolve))
    running--
    return item * 10
  })
  // Always the youngest operation ends first.
  for (let ended = 0; ended < 7; ended++) {
    while (!release.length) await Promise.resolve()
    release.pop()!()
    await new Promise((resolve) => setImmediate(resolve))
  }
  expect(await results).toEqual([0, 10, 20, 30, 40, 50, 60])
  expect(most).toBe(3)
})

test('the first failure ends the pool and no further operation starts', async () => {
  const started: number[] = []
  const pool = mapPool([0, 1, 2, 3], 2, async (item) => {
    started.push(item)
    if (item === 0) throw new Error('断了')
    await new Promise((resolve) => setImmediate(resolve))
  })
  await expect(pool).rejects.toThrow('断了')
  await new Promise((resolve) => setTimeout(resolve, 5))
  expect(started).toEqual([0, 1])
})

/*
 * Hands three tasks to the queue in one go and reads their order from a shared list.
 */
import { expect, test } from 'vitest'
import { queue } from './queue'

test('tasks run one after the other, never at once, and a failed one harms only its caller', async () => {
  const steps: string[] = []
  const slow = queue(async () => {
    steps.push('slow begins')
    // Leaves time in which a task that didn't wait would slip in between.
    await new Promise((done) => setTimeout(done, 5))
    steps.push('slow ends')
  })
  const failing = queue(() => {
    steps.push('fails')
    throw new Error('磁盘满了')
  })
  const last = queue(() => steps.push('last'))
  // Even the first task begins only in a later microtask.
  expect(steps).toEqual([])

  await expect(failing).rejects.toThrow('磁盘满了')
  await Promise.all([slow, last])
  expect(steps).toEqual(['slow begins', 'slow ends', 'fails', 'last'])
})

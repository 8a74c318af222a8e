/*
 * Checks the three ways inTime can end: with the value, with the work's own error, or with a
 * timeout.
 */
import { expect, test } from 'vitest'
import { inTime } from './frame'

test('a measurement gives its outcome, or ends with a word on what didn’t come', async () => {
  expect(await inTime('回答', Promise.resolve(7))).toBe(7)
  await expect(inTime('回答', Promise.reject(new Error('断了')))).rejects.toThrow('断了')
  // 0.0001 minutes are 6 ms, so the promise that never settles fails quickly.
  await expect(inTime('回答', new Promise(() => {}), 0.0001)).rejects.toThrow('没有等到：回答')
})

/*
 * Checks that `SpokenEditing` sends only instructions to the model, here a fake bridge call: other
 * words neither reach it nor change the text.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { SpokenEditing } from './SpokenEditing'

afterEach(() => fakeBridge(null))

test.each([
  ['', '听不见', false],
  ['', '嗯，那个', false],
  ['', '背第三课', true],
  ['背第三课', '我想想', false],
  ['背第三课', '重来', true],
  ['背第三课', '好的', false],
])('with %j written, %j is something to write: %s', async (text, said, isAsked) => {
  const reciteAiEdit = vi.fn(async () => ({ text: '新', reply: '好了。' }))
  fakeBridge({ reciteAiEdit })
  const write = vi.fn()
  await new SpokenEditing({ text: () => text, write, unchanged: '没动' }).instruct(said, () => {})
  // A remark is turned away before it is queued, so both counts stay at zero.
  expect([reciteAiEdit.mock.calls.length, write.mock.calls.length]).toEqual(isAsked ? [1, 1] : [0, 0])
})

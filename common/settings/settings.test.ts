/*
 * Checks that doubtful stored settings still read as usable ones: camera turns become quarter
 * turns from 0 to 270, and a slot without a model falls through its chain.
 */
import { expect, test } from 'vitest'
import type { ModelSlots } from '../records/settings'
import { normalizeCamera } from './normalize'
import { resolveSlot, thinkEffortOf, thinkSwitchOf } from './slots'

// Halves go upward: -135 is -1.5 quarters, rounds to -1 and wraps to 270.
test.each([
  [45, 90],
  [-45, 0],
  [-90, 270],
  [-135, 270],
  [135, 180],
  [400, 0],
  ['90', 0],
  [NaN, 0],
  [undefined, 0],
])('a camera turned by %j reads as %i', (stored, turn) => {
  const view = normalizeCamera({ rotate: stored, afterRotate: stored })
  expect([view.rotate, view.afterRotate]).toEqual([turn, turn])
})

test('a slot that is not set hands over to the next one, with its switch and effort', () => {
  const stored = { llm: ' ', llmDeep: 'deep', vision: 'eye', visionExtract: true, thinkVision: 'false' }
  const models = { ...stored, effortLlmDeep: 'ultra', thinkLlmDeep: 'true' } as unknown as ModelSlots
  // The stored `true` is no text, so its id counts as empty.
  expect(resolveSlot(models, 'visionExtract')).toEqual({ slot: 'vision', model: 'eye' })
  expect(resolveSlot(models, 'visionStem')).toEqual({ slot: 'vision', model: 'eye' })
  expect(resolveSlot(models, 'llmJudge')).toEqual({ slot: 'llmDeep', model: 'deep' })
  expect([thinkSwitchOf(models, 'vision'), thinkSwitchOf(models, 'llmDeep')]).toEqual([false, true])
  // `ultra` is no known effort, so the slot's default applies.
  expect(thinkEffortOf(models, 'llmDeep')).toBe('medium')
  expect(resolveSlot({} as ModelSlots, 'vision')).toEqual({ slot: 'llmDeep', model: '' })
})

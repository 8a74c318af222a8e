/*
 * Checks which model and which thinking parameters come out of partly filled slots. Each case
 * names only the fields it needs, and the expectations show where a blank or unknown value falls
 * back.
 */
import { expect, test } from 'vitest'
import type { ModelSlots } from '../../common/records/settings'
import {
  analysisModel,
  lectureModel,
  lectureThinkingParam,
  thinkingParamsFor,
  transcribeModel,
  transcribeThinkingParam,
} from './slots'

const s = (models: Partial<ModelSlots>) => ({ models: models as ModelSlots })

test('an effort is only sent beside an enabled switch', () => {
  // No effort is set for vision, which gives high; the unknown one of llmJudge gives medium.
  const models = s({ thinkVision: true, thinkLlmJudge: true, effortLlmJudge: 'huge' as 'low' })
  expect(thinkingParamsFor(models, 'vision')).toEqual({
    thinking: { type: 'enabled' },
    reasoningEffort: 'high',
  })
  expect(thinkingParamsFor(models, 'llmJudge')).toMatchObject({ reasoningEffort: 'medium' })
  expect(thinkingParamsFor(models, 'llm')).toEqual({ thinking: { type: 'disabled' } })
})

test('model and thinking always come from the same slot', () => {
  // A model of blanks counts as none, so visionExtract falls back to vision and takes its effort,
  // low, along.
  const photos = s({ vision: 'v', visionExtract: ' ', thinkVision: true, effortVision: 'low' })
  expect(transcribeModel(photos)).toBe('v')
  expect(transcribeThinkingParam(photos)).toMatchObject({ reasoningEffort: 'low' })
  expect(analysisModel(s({ llm: ' ', llmDeep: 'deep' }))).toBe('deep')

  const stem = s({ vision: 'v', visionStem: 'stem', thinkVisionStem: true, effortVisionStem: 'medium' })
  expect(['高一化学', '数学(初中)', '语文', undefined].map((name) => lectureModel(stem, name))).toEqual([
    'stem',
    'stem',
    'v',
    'v',
  ])
  expect(lectureThinkingParam(stem, '初二物理')).toMatchObject({ reasoningEffort: 'medium' })
  // Thinking is on for visionStem alone, and this subject goes to vision.
  expect(lectureThinkingParam(stem, '语文')).toEqual({ thinking: { type: 'disabled' } })
})

import type { ModelSlots, ThinkEffort, ThinkSlot } from '../records/settings'

type SlotFields = {
  think: `think${Capitalize<ThinkSlot>}`
  effort: `effort${Capitalize<ThinkSlot>}`
  defaultEffort: ThinkEffort
  /** The slots that stand in, in this order, where this one is not set. */
  fallback: ThinkSlot[]
}

export const SLOTS: Record<ThinkSlot, SlotFields> = {
  llm: { think: 'thinkLlm', effort: 'effortLlm', defaultEffort: 'high', fallback: ['llmDeep'] },
  llmFast: {
    think: 'thinkLlmFast',
    effort: 'effortLlmFast',
    defaultEffort: 'high',
    fallback: ['llm', 'llmDeep'],
  },
  llmDeep: { think: 'thinkLlmDeep', effort: 'effortLlmDeep', defaultEffort: 'medium', fallback: ['llm'] },
  llmJudge: {
    think: 'thinkLlmJudge',
    effort: 'effortLlmJudge',
    defaultEffort: 'medium',
    fallback: ['llm', 'llmDeep'],
  },
  vision: {
    think: 'thinkVision',
    effort: 'effortVision',
    defaultEffort: 'high',
    fallback: ['llm', 'llmDeep'],
  },
  visionExtract: {
    think: 'thinkVisionExtract',
    effort: 'effortVisionExtract',
    defaultEffort: 'low',
    fallback: ['vision', 'llm', 'llmDeep'],
  },
  visionStem: {
    think: 'thinkVisionStem',
    effort: 'effortVisionStem',
    defaultEffort: 'high',
    fallback: ['vision', 'llm', 'llmDeep'],
  },
}

export const EFFORTS: readonly ThinkEffort[] = ['low', 'medium', 'high']

/** The model id of one slot, trimmed; older files may hold something other than a text there. */
export function modelIdOf(models: ModelSlots, slot: ThinkSlot): string {
  const id: unknown = models[slot]
  return typeof id === 'string' ? id.trim() : ''
}

/**
 * The slot that serves an intent, with its model id. Both come from one place, so that a call never sends the
 * thinking switch of one slot with the model of another. With nothing set at all the id is empty.
 */
export function resolveSlot(models: ModelSlots, wanted: ThinkSlot): { slot: ThinkSlot; model: string } {
  const chain = [wanted, ...SLOTS[wanted].fallback]
  const slot = chain.find((name) => modelIdOf(models, name)) ?? 'llmDeep'
  return { slot, model: modelIdOf(models, slot) }
}

export function thinkSwitchOf(models: ModelSlots, slot: ThinkSlot): boolean {
  const value: unknown = models[SLOTS[slot].think]
  return value === true || value === 'true'
}

export function thinkEffortOf(models: ModelSlots, slot: ThinkSlot): ThinkEffort {
  const value = models[SLOTS[slot].effort]
  return EFFORTS.includes(value) ? value : SLOTS[slot].defaultEffort
}

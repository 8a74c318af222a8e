import type { AppSettings, ThinkEffort, ThinkSlot } from '../../common/records/settings'
import {
  extractModel,
  modelIdOf,
  resolveSlot,
  thinkEffortOf,
  thinkSwitchOf,
} from '../../common/settings/slots'

type Models = Pick<AppSettings, 'models'>

export type ThinkingParams =
  { thinking: { type: 'enabled' }; reasoningEffort: ThinkEffort } | { thinking: { type: 'disabled' } }

export const thinkSwitchOfSlot = (s: Models, slot: ThinkSlot): boolean => thinkSwitchOf(s.models, slot)
export const thinkEffortOfSlot = (s: Models, slot: ThinkSlot): ThinkEffort => thinkEffortOf(s.models, slot)

/** Both parameters at once, because the provider refuses an effort beside a disabled switch. */
export function thinkingParamsFor(s: Models, slot: ThinkSlot): ThinkingParams {
  return thinkSwitchOfSlot(s, slot)
    ? { thinking: { type: 'enabled' }, reasoningEffort: thinkEffortOfSlot(s, slot) }
    : { thinking: { type: 'disabled' } }
}

/** The slot whose model serves: plain text, fast voice turns, deep answers, judging, copying off photos. */
export const llmThinkSlot = (s: Models): ThinkSlot => resolveSlot(s.models, 'llm').slot
export const llmFastThinkSlot = (s: Models): ThinkSlot => resolveSlot(s.models, 'llmFast').slot
export const llmDeepThinkSlot = (s: Models): ThinkSlot => resolveSlot(s.models, 'llmDeep').slot
export const judgeThinkSlot = (s: Models): ThinkSlot => resolveSlot(s.models, 'llmJudge').slot
export const extractThinkSlot = (s: Models): ThinkSlot => resolveSlot(s.models, 'visionExtract').slot

/** Names come from an editable list, so that a subject called 初二物理 counts as well. */
export const isStemSubject = (subject: string | null | undefined): boolean =>
  /数学|物理|化学/.test(subject ?? '')

/** Empty when maths, physics and chemistry have no model of their own. */
export const stemVisionModel = (s: Models): string => modelIdOf(s.models, 'visionStem')

const lecture = (s: Models, subject: string | null | undefined) =>
  resolveSlot(s.models, isStemSubject(subject) ? 'visionStem' : 'vision')

/** Explaining and grading photos of work. */
export const lectureThinkSlot = (s: Models, subject?: string | null): ThinkSlot => lecture(s, subject).slot
export const lectureModel = (s: Models, subject?: string | null): string => lecture(s, subject).model
export const lectureThinkingParam = (s: Models, subject?: string | null): ThinkingParams =>
  thinkingParamsFor(s, lectureThinkSlot(s, subject))

/** Writing material in the background: the everyday model, since the deep one is for questions on request. */
export const analysisModel = (s: Models): string => resolveSlot(s.models, 'llm').model
export const analysisThinkingParam = (s: Models): ThinkingParams => thinkingParamsFor(s, llmThinkSlot(s))

/** Copying text off photos; the subject plays no part in it. */
export const transcribeModel = extractModel
export const transcribeThinkingParam = (s: Models): ThinkingParams =>
  thinkingParamsFor(s, extractThinkSlot(s))

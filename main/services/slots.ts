import { subjectMeant } from '../../common/assignment/subjects'
import type { AppSettings, ThinkEffort, ThinkSlot } from '../../common/records/settings'
import { modelIdOf, resolveSlot, thinkEffortOf, thinkSwitchOf } from '../../common/settings/slots'

type Models = Pick<AppSettings, 'models'>

type ThinkingParams =
  { thinking: { type: 'enabled' }; reasoningEffort: ThinkEffort } | { thinking: { type: 'disabled' } }

export const NO_THINKING: ThinkingParams = { thinking: { type: 'disabled' } }

/** Both parameters at once, because the provider refuses an effort beside a disabled switch. */
export function thinkingParamsFor(s: Models, slot: ThinkSlot): ThinkingParams {
  return thinkSwitchOf(s.models, slot)
    ? { thinking: { type: 'enabled' }, reasoningEffort: thinkEffortOf(s.models, slot) }
    : NO_THINKING
}

/** Names come from an editable list, so that subjects called 初二物理 or 奥数 count as well. */
export const isStemSubject = (subject: string | null | undefined): boolean =>
  /数学|物理|化学/.test(subjectMeant(subject ?? ''))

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
export const analysisThinkingParam = (s: Models): ThinkingParams =>
  thinkingParamsFor(s, resolveSlot(s.models, 'llm').slot)

/** Copying text off photos; the subject plays no part in it. */
export const transcribeModel = (s: Models): string => resolveSlot(s.models, 'visionExtract').model
export const transcribeThinkingParam = (s: Models): ThinkingParams =>
  thinkingParamsFor(s, resolveSlot(s.models, 'visionExtract').slot)

/** What a pupil has to pass before an assignment of a type counts as done. */
import type { TypeCode } from '../../common/assignment/types'
import { knownCode, resolveTypeFeature, type TypeFeatures } from './features'

type DoneGate = 'summary' | 'photo' | 'quiz' | 'none'

const SUMMARY_GATE_TYPES: readonly TypeCode[] = ['paper', 'essay']
const QUIZ_GATE_TYPES: readonly TypeCode[] = ['recite', 'copy', 'reading', 'preview']

/** The gate that fits the type, and whether the pupil must pass it. */
function gateOf(
  type: string,
  features: TypeFeatures,
): { gate: 'summary' | 'quiz'; required: boolean } | undefined {
  const code = knownCode(type)
  const { doneSummary = false, doneQuiz = false } = resolveTypeFeature(features, type)
  if (code && SUMMARY_GATE_TYPES.includes(code)) return { gate: 'summary', required: doneSummary }
  if (code && QUIZ_GATE_TYPES.includes(code)) return { gate: 'quiz', required: doneQuiz }
  return undefined
}

/** `photo` asks for nothing but the photos of the answers. */
export function doneGateFor(type: string, features: TypeFeatures): DoneGate {
  const fitting = gateOf(type, features)
  if (fitting?.required) return fitting.gate
  return isPaperType(type) ? 'photo' : 'none'
}

/** A gate that is offered first, but may be skipped. */
export function optionalDoneGateFor(type: string, features: TypeFeatures): 'summary' | 'quiz' | undefined {
  const fitting = gateOf(type, features)
  return fitting?.required ? undefined : fitting?.gate
}

/** Papers are never done without photos of the answers. */
export const isPaperType = (type: string): boolean => knownCode(type) === 'paper'

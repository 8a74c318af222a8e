/** What a pupil has to pass before an assignment of a type counts as done. */
import { gateOf, isPaperType, resolveTypeFeature, type Gate, type TypeFeatures } from './features'

function isRequired(gate: Gate, type: string, features: TypeFeatures): boolean {
  const { doneSummary = false, doneQuiz = false } = resolveTypeFeature(features, type)
  return gate === 'summary' ? doneSummary : doneQuiz
}

/** `photo` asks for nothing but the photos of the answers. */
export function doneGateFor(type: string, features: TypeFeatures): Gate | 'photo' | 'none' {
  const gate = gateOf(type)
  if (gate && isRequired(gate, type, features)) return gate
  return isPaperType(type) ? 'photo' : 'none'
}

/** A gate that is offered first, but may be skipped. */
export function optionalDoneGateFor(type: string, features: TypeFeatures): Gate | undefined {
  const gate = gateOf(type)
  return gate && !isRequired(gate, type, features) ? gate : undefined
}

/** The three stored pages about a wrong item, and for which question they hold. */
import type { WrongMastery } from '../../../common/records/study'

export const MASTERY_VER = 3

/** Tells questions apart: after a new marking the id of an item may belong to another one. */
export function wrongStemHash(question: string | undefined, stem: string | undefined): string {
  const text = `${question ?? ''}\u0001${stem ?? ''}`
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 33) + text.charCodeAt(at)) >>> 0
  return hash.toString(16).padStart(8, '0')
}

export const isMasteryValid = (
  mastery: WrongMastery | undefined,
  question: string,
  stem: string,
): mastery is WrongMastery =>
  !!mastery?.stemHash &&
  Number(mastery.ver) === MASTERY_VER &&
  mastery.stemHash === wrongStemHash(question, stem)

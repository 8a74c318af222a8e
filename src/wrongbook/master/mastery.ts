/** The three stored pages about a wrong item, and for which question they hold. */
import type { WrongItem, WrongMastery } from '../../../common/records/study'
import { isWholeQuestion, wrongItemStem } from '../../assignment/questionStem'

export const MASTERY_VER = 4
/** Written from the short text of the question, which is shown in lists. */
const SHORT_VER = 3

/** Tells questions apart: after a new marking the id of an item may belong to another one. */
export function wrongStemHash(question: string | undefined, stem: string | undefined): string {
  const text = `${question ?? ''}\u0001${stem ?? ''}`
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 33) + text.charCodeAt(at)) >>> 0
  return hash.toString(16).padStart(8, '0')
}

/**
 * Tells the talks about the questions of one homework apart, through all its markings. Each report says in other words
 * what a question asks, so where only it does, the pupil's photos tell.
 */
export function talkHash(item: WrongItem, stem: string): string {
  const { question, photos = [] } = item
  const withoutHomework = (asked = '') => wrongItemStem({ ...item, asked }, '')
  const isReports = !withoutHomework() && stem === withoutHomework(item.asked)
  return wrongStemHash(question, isReports ? photos.join('\n') : stem)
}

export const isMasteryValid = (
  mastery: WrongMastery | undefined,
  question: string,
  stem: string,
  whole: string,
): mastery is WrongMastery =>
  !!mastery?.stemHash &&
  (Number(mastery.ver) === MASTERY_VER ||
    (Number(mastery.ver) === SHORT_VER && isWholeQuestion(stem, whole))) &&
  mastery.stemHash === wrongStemHash(question, stem)

/** The three stored pages about a wrong item, and for which question they hold. */
import type { WrongItem, WrongMastery } from '../../../common/records/study'
import { withoutUnderlines } from '../../../common/text/underlined'
import { autoWrapLatex } from '../../formulas/math'
import { isWholeQuestion, wrongItemStem } from '../../question/question'

export const MASTERY_VER = 4
/** Written from the short text of the question, which is shown in lists. */
const SHORT_VER = 3

const EARLIER_CUT = 120
const NUMBER_CHARS = 12

export function wrongStemHash(question: string | undefined, stem: string | undefined): string {
  const text = `${question ?? ''}\u0001${stem ?? ''}`
  let hash = 5381
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 33) + text.charCodeAt(at)) >>> 0
  return hash.toString(16).padStart(8, '0')
}

/**
 * Tells the questions of one homework apart, through all its markings: the id of an item may belong to another one
 * then. Each report says in other words what a question asks, so where only it does, the pupil's photos tell.
 */
export function questionHash(item: WrongItem, stem: string): string {
  const { question, photos = [] } = item.first ?? item
  const withoutHomework = (asked = '') => wrongItemStem({ ...item, asked }, '')
  const isReports = !withoutHomework() && stem === withoutHomework(item.asked)
  return wrongStemHash(question, isReports ? photos.join('\n') : withoutUnderlines(stem))
}

/** The stored pages of an item, if they are about this question. */
export function masteryOf(item: WrongItem, stem: string, whole: string): WrongMastery | undefined {
  const { mastery } = item
  const { question } = item.first ?? item
  const version = Number(mastery?.ver)
  const isUsable = version === MASTERY_VER || (version === SHORT_VER && isWholeQuestion(stem, whole))
  // Earlier ones name the words of the report that they were written from.
  const hashes = [questionHash(item, stem), wrongStemHash(question, stem)]
  if (!mastery?.stemHash || !isUsable) return undefined
  // What moved on with its question through a new marking stays, though that words the question in another way.
  const isReworded = item.first !== undefined && stem === wrongItemStem(item, '')
  const isOwn = isReworded || hashes.includes(mastery.stemHash) || wasCutShorter(mastery, question, stem)
  return isOwn ? mastery : undefined
}

/** Earlier versions cut a question by the source of its formulas, with the number that it no longer shows. */
function wasCutShorter({ stemHash }: WrongMastery, question: string, stem: string): boolean {
  const start = Array.from(stem).slice(0, EARLIER_CUT)
  for (let length = start.length; length > EARLIER_CUT - NUMBER_CHARS; length--) {
    const earlier = autoWrapLatex(`${start.slice(0, length).join('')}…`)
    if (wrongStemHash(question, earlier) === stemHash) return true
  }
  return false
}

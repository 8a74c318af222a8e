import { isElsewhere } from './answerSheets'
import { findHeadings } from './html'
import { isPartOf } from './questionNumber'
import {
  ANSWER_LABELS,
  isQuestionHead,
  lectureAsked,
  lectureLabel,
  parseLectureSections,
  pickLectureItem,
} from './report'
import { plain } from './results'
import { ENOUGH, pairUp, traitsOf, type Pair, type Told } from './samePage'

/**
 * Pupils photograph a page again: since the first photo was blurred, or with their corrections. Each of its questions
 * counts once.
 */

/** A question of one page of a report. */
export interface PageQuestion extends Told {
  start: number
  end: number
  /** Where its headings stand; a slip of the model writes one twice. */
  heads: { start: number; element: string }[]
  heading: string
  verdict: string
  body: string
}

export function questionsOf(html: string): PageQuestion[] {
  const found: PageQuestion[] = []
  for (const { start, element, attributes, text, rawBody } of findHeadings(html)) {
    if (!text || !isQuestionHead(attributes, text)) continue
    const end = start + element.length + rawBody.length
    const [section] = parseLectureSections(html.slice(start, end))
    const { verdict = '', body = '' } = section ?? {}
    const heads = [{ start, element }]
    const question = {
      start,
      end,
      heads,
      heading: text,
      label: lectureLabel(text, 0),
      verdict,
      body,
      asked: lectureAsked(text, body),
      way: pickLectureItem(body, '解题思路'),
      right: pickLectureItem(body, '正确答案'),
    }
    const last = found.at(-1)
    // Parts may have nothing but a question 1 each; only with other words below it, it is another one.
    if (last?.heading === text && (!last.body || !body || plain(last.body) === plain(body))) {
      const told = last.body ? last : question
      found[found.length - 1] = { ...told, start: last.start, end, heads: [...last.heads, ...heads] }
    } else found.push(question)
  }
  return found
}

/** How much a photo tells of an answer: that it stands elsewhere, that nobody can read it, that there is none, or all. */
function known({ verdict, body }: PageQuestion): number {
  if (isElsewhere(body)) return 0
  if (/看不清/.test(pickLectureItem(body, ...ANSWER_LABELS) + pickLectureItem(body, '判定'))) return 1
  return verdict === 'blank' ? 2 : 3
}

const isSheet = (page: readonly PageQuestion[]) => page.every((question) => known(question) === 0)

/** The questions that another photo shows better or has shown already, each with the place of that photo. */
export function repeatedQuestions(pages: readonly PageQuestion[][]): Map<PageQuestion, number> {
  const repeated = new Map<PageQuestion, number>()
  const traits = pages.map(traitsOf)
  pages.forEach((later, at) => {
    for (const [place, earlier] of pages.slice(0, at).entries()) {
      const { pairs, points } = pairUp(traits[place]!, traits[at]!)
      if (!mayOverlap(pairs, earlier, later) || points < enoughFor(pairs, earlier, later)) continue
      for (const { before, item } of pairs) {
        if (repeated.has(before) || repeated.has(item)) continue
        if (known(item) >= known(before)) repeated.set(before, at)
        else repeated.set(item, place)
      }
      for (const part of answeredParts(earlier, later)) repeated.set(part, at)
      for (const part of answeredParts(later, earlier)) repeated.set(part, place)
    }
  })
  return repeated
}

/** A sheet may hold one answer for all parts of a question. */
const answeredParts = (sheet: readonly PageQuestion[], answers: readonly PageQuestion[]) =>
  isSheet(sheet) ? sheet.filter(({ label }) => answers.some((answer) => isPartOf(label, answer.label))) : []

/** A photo shows a piece of a page, or some of its questions: where each has others between two of them, the pages differ. */
function mayOverlap(
  pairs: readonly Pair<PageQuestion>[],
  earlier: readonly PageQuestion[],
  later: readonly PageQuestion[],
): boolean {
  const areNeighbours = (places: readonly number[]) =>
    Math.max(...places) - Math.min(...places) === places.length - 1
  return (
    pairs.length === Math.min(earlier.length, later.length) ||
    (areNeighbours(pairs.map(({ before }) => earlier.indexOf(before))) &&
      areNeighbours(pairs.map(({ item }) => later.indexOf(item))))
  )
}

function enoughFor(
  pairs: readonly Pair<PageQuestion>[],
  earlier: readonly PageQuestion[],
  later: readonly PageQuestion[],
): number {
  if (isSheet(earlier) || isSheet(later)) return ENOUGH.sheet
  const areCorrections =
    pairs.length === later.length &&
    pairs.every(({ before, item }) => before.verdict !== 'ok' && item.verdict === 'ok')
  return areCorrections ? ENOUGH.corrections : ENOUGH.page
}

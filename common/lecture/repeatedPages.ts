import { isElsewhere } from './answerSheets'
import { findHeadings } from './html'
import {
  ANSWER_LABELS,
  isQuestionHead,
  lectureAsked,
  lectureLabel,
  parseLectureSections,
  pickLectureItem,
} from './report'
import { isPartOf } from './questionNumber'
import { countPoints, ENOUGH, ENOUGH_EXPECTED, pairUp, traitsOf, type Pair, type Told } from './samePage'

/**
 * Pupils photograph a page again: since the first photo was blurred, or with their corrections. Each of its questions
 * counts once.
 */

/** A question of one page of a report. */
export interface PageQuestion extends Told {
  start: number
  end: number
  verdict: string
  body: string
}

export const questionsOf = (html: string): PageQuestion[] =>
  findHeadings(html).flatMap(({ start, element, attributes, text, rawBody }) => {
    if (!text || !isQuestionHead(attributes, text)) return []
    const end = start + element.length + rawBody.length
    const { verdict, body } = parseLectureSections(html.slice(start, end))[0]!
    return {
      start,
      end,
      label: lectureLabel(text, 0),
      verdict,
      body,
      asked: lectureAsked(text, body),
      way: pickLectureItem(body, '解题思路'),
      right: pickLectureItem(body, '正确答案'),
      written: verdict === 'bad' ? pickLectureItem(body, ...ANSWER_LABELS) : '',
    }
  })

/** How much a photo tells of an answer: that it stands elsewhere, that nobody can read it, that there is none, or all. */
function known({ verdict, body }: PageQuestion): number {
  if (isElsewhere(body)) return 0
  if (/看不清/.test(pickLectureItem(body, ...ANSWER_LABELS) + pickLectureItem(body, '判定'))) return 1
  return verdict === 'blank' ? 2 : 3
}

/** The questions that another photo shows better or has shown already, each with the place of that photo. */
export function repeatedQuestions(pages: readonly PageQuestion[][]): Map<PageQuestion, number> {
  const repeated = new Map<PageQuestion, number>()
  const traits = pages.map(traitsOf)
  for (const at of pages.keys()) {
    for (const place of pages.slice(0, at).keys()) {
      const { pairs, points } = pairUp(traits[place]!, traits[at]!)
      const enough = isExpected(pairs, pages[place]!, pages[at]!) ? ENOUGH_EXPECTED : ENOUGH
      // Hardly anybody spoils what was right before his page is taken anew.
      const spoilt = pairs.filter(({ before, item }) => before.verdict === 'ok' && item.verdict === 'bad')
      if (points - 2 * spoilt.length < enough) continue
      for (const { before, item } of pairs) {
        if (repeated.has(before) || repeated.has(item)) continue
        const parts = pairs.filter((pair) => pair.before === before)
        const more = Math.max(...parts.map((pair) => known(pair.item))) - known(before)
        // The mistake in a question that is told whole may be in a part that the later photo doesn't show.
        const isAll =
          !isPartOf(item.label, before.label) || parts.length >= Math.max(2, countPoints(before.right))
        if (more < 0 || (more === 0 && !isAll)) repeated.set(item, place)
        else if (isAll || before.verdict !== 'bad') repeated.set(before, at)
      }
    }
  }
  return repeated
}

/**
 * Whoever photographs a paper without its answers, or mistakes, mostly has the answers or the corrections on another
 * photo. A sheet in two halves shows the question at the cut on both.
 */
const isExpected = (
  pairs: readonly Pair<PageQuestion>[],
  earlier: readonly PageQuestion[],
  later: readonly PageQuestion[],
): boolean =>
  pairs.every(({ before, item }) => known(before) === 0 || known(item) === 0) ||
  (pairs.length === later.length &&
    pairs.every(({ before, item }) => before.verdict !== 'ok' && item.verdict === 'ok')) ||
  (pairs.length === 1 &&
    Math.min(earlier.length, later.length) > 1 &&
    pairs.every(({ before, item }) => before === earlier.at(-1) && item === later[0]))

import { HEADING_START, looseTags } from './html'
import { repeatedMark } from './questionNumber'
import { questionsOf, repeatedQuestions, type PageQuestion } from './repeatedPages'

/**
 * Joins the pages of a report. Papers number each of their parts anew, and a question is known by its heading
 * everywhere: the second 第 1 题 becomes "第 1 题（第 2 个）", or it would vanish from the wrong-item book. A page that
 * calls itself 第 1 页 was the only one that the model saw, and gets the place of its photo; an empty text holds one.
 * 第 36 页 is printed on the paper.
 */
export function joinPages(pages: readonly string[]): string {
  const { named, order } = readPages(pages)
  return order
    .map((at) => named[at])
    .filter(Boolean)
    .join('\n')
}

/** The pages by their photos, each with the questions that no other photo shows better. */
export const namedPages = (pages: readonly string[]): string[] => readPages(pages).named

/** A photo that only repeats questions of an earlier one, or all of them, is joined where that one stands. */
function readPages(pages: readonly string[]): { named: string[]; order: number[] } {
  const placed = pages.map((page, at) => withPlace(page, at + 1))
  const questions = placed.map(questionsOf)
  const repeated = repeatedQuestions(questions)
  const places: number[] = []
  for (const [at, later] of questions.entries()) {
    const before = questions.slice(0, at).findIndex((earlier, place) => {
      const both = [...earlier, ...later].filter((one) => [place, at].includes(repeated.get(one) ?? -1))
      return both.length > 0 && both.length === Math.min(earlier.length, later.length)
    })
    places.push(places[before] ?? at)
  }
  const order = [...places.keys()].sort((a, b) => places[a]! - places[b]! || a - b)
  const seen = new Map<string, number>()
  const named = [...placed]
  for (const at of order) {
    named[at] = withEach(placed[at]!, questions[at]!, (one, html) => {
      if (repeated.has(one)) return looseTags(html)
      const count = (seen.get(one.label) ?? 0) + 1
      seen.set(one.label, count)
      return count === 1 ? html : html.replace(NUMBER, (number) => number + repeatedMark(count))
    })
  }
  return { named, order }
}

const FIRST_PAGE = new RegExp(String.raw`(${HEADING_START}第\s?)[1一](?=\s?页)`, 'giu')
const withPlace = (html: string, place: number): string => html.replace(FIRST_PAGE, `$1${place}`)

/** Before the colon of a heading, or at its end: the mark must show in the short label as well. */
const NUMBER = /^<h2[^>]*>[^：:]*?(?=[：:]|<\/h2>)/i

function withEach(
  html: string,
  questions: readonly PageQuestion[],
  change: (question: PageQuestion, html: string) => string,
): string {
  let result = ''
  let copied = 0
  for (const question of questions) {
    const { start, end } = question
    result += html.slice(copied, start) + change(question, html.slice(start, end))
    copied = end
  }
  return result + html.slice(copied)
}

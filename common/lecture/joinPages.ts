import { looseTags } from './html'
import { repeatedMark } from './questionNumber'
import { lectureLabel } from './report'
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

/** A page that was photographed again, as with corrections, is joined where it stood before. */
function readPages(pages: readonly string[]): { named: string[]; order: number[] } {
  const placed = pages.map((page, at) => withPlace(page, at + 1))
  const questions = placed.map(questionsOf)
  const repeated = repeatedQuestions(questions)
  const places: number[] = []
  for (const at of questions.keys()) {
    const before = questions
      .slice(0, at)
      .findIndex((earlier) => earlier.length > 0 && earlier.every((one) => repeated.get(one) === at))
    places.push(places[before] ?? at)
  }
  const order = [...places.keys()].sort((a, b) => places[a]! - places[b]! || a - b)
  const seen = new Map<string, number>()
  const named = [...placed]
  for (const at of order) named[at] = withOwnHeadings(placed[at]!, questions[at]!, repeated, seen)
  return { named, order }
}

/** The pages without the questions that another one shows better, as where a page that broke off begins anew. */
export function withoutRepeated(pages: readonly string[]): string[] {
  const questions = pages.map(questionsOf)
  const repeated = repeatedQuestions(questions)
  return pages.map((page, at) => {
    let result = ''
    let copied = 0
    for (const one of questions[at]!) {
      if (!repeated.has(one)) continue
      result += page.slice(copied, one.start) + looseTags(page.slice(one.start, one.end))
      copied = one.end
    }
    return result + page.slice(copied)
  })
}

const withPlace = (html: string, place: number): string =>
  html.replace(/(<h[1-6]\b[^<>]*>(?:\s|<[^<>]*>){0,4}第\s?)[1一](?=\s?页)/gi, `$1${place}`)

function withOwnHeadings(
  html: string,
  questions: readonly PageQuestion[],
  repeated: ReadonlyMap<PageQuestion, number>,
  seen: Map<string, number>,
): string {
  let result = ''
  let copied = 0
  for (const question of questions) {
    const { label, heading, heads, start, end } = question
    if (repeated.has(question)) {
      result += html.slice(copied, start) + looseTags(html.slice(start, end))
      copied = end
      continue
    }
    const count = (seen.get(label) ?? 0) + 1
    seen.set(label, count)
    if (count === 1) continue
    for (const head of heads) {
      result += html.slice(copied, head.start) + numbered(head.element, heading, repeatedMark(count))
      copied = head.start + head.element.length
    }
  }
  return result + html.slice(copied)
}

/** The mark must show in the short label as well: behind the number, or in front where the label is cut off. */
function numbered(element: string, text: string, mark: string): string {
  const open = element.indexOf('>') + 1
  const close = element.length - '</h2>'.length
  const isCut = lectureLabel(text, 0).endsWith('…')
  const at = isCut ? open : open + endOfNumber(element.slice(open, close))
  return element.slice(0, at) + mark + element.slice(at)
}

/** Where the first colon with words before it stands outside of tags, or the end. */
function endOfNumber(content: string): number {
  let hasWords = false
  for (const { 0: piece, index } of content.matchAll(/<[a-z/!?][^<>]*>|[\s\S]/gi)) {
    if (/^[：:]$/.test(piece) && hasWords) return index
    if (piece.length === 1 && piece.trim()) hasWords = true
  }
  return content.length
}

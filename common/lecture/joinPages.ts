import { questionPath, repeatedMark } from './questionNumber'
import { lectureLabel } from './report'
import { questionsOf, repeatedQuestions, type PageQuestion } from './repeatedPages'
import { ENOUGH, pairUp, traitsOf } from './samePage'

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

const numbersOf = ({ label }: PageQuestion) => questionPath(label).steps.map(({ no }) => no)

/** Whether a question stands behind the other one in the same part of the paper. */
function goesOn(before: PageQuestion, next: PageQuestion): boolean {
  const [a, b] = [numbersOf(before), numbersOf(next)]
  const at = b.findIndex((no, i) => no !== a[i])
  return at >= 0 && b[at]! > (a[at] ?? 0)
}

/**
 * A page that tells each question once. A model that finds its mistake writes the question again, so that the later one
 * counts; a part of the paper that begins with number 1 again has questions of its own.
 */
export function withoutRetold(html: string): string {
  const runs: PageQuestion[][] = []
  for (const question of questionsOf(html)) {
    const run = runs.at(-1)
    if (run && goesOn(run.at(-1)!, question)) run.push(question)
    else runs.push([question])
  }
  const retold = new Set<PageQuestion>()
  const traits = runs.map(traitsOf)
  for (const [at, run] of runs.entries()) {
    const enough = numbersOf(run[0]!)[0] === 1 ? ENOUGH.retold : ENOUGH.retoldAlone
    for (const before of traits.slice(0, at)) {
      const { pairs, points } = pairUp(before, traits[at]!)
      if (points >= enough) pairs.forEach((pair) => retold.add(pair.before))
    }
  }
  return without(html, [...retold])
}

/** The page without some of its questions. */
export function without(html: string, questions: readonly PageQuestion[]): string {
  let result = ''
  let copied = 0
  for (const { start, end } of [...questions].sort((a, b) => a.start - b.start)) {
    result += html.slice(copied, start) + looseTags(html.slice(start, end))
    copied = end
  }
  return result + html.slice(copied)
}

/** A page that broke off, with its rest, which may begin with questions that were finished. */
export function withRest(begun: string, rest: string): string {
  const [told, more] = [questionsOf(begun), questionsOf(rest)]
  const { pairs, points } = pairUp(traitsOf(told), traitsOf(more))
  const isTold = (question: PageQuestion) =>
    points >= ENOUGH.rest
      ? pairs.some(({ item }) => item === question)
      : told.some(({ heading, body }) => heading === question.heading && body === question.body)
  return `${begun}\n${without(rest, more.filter(isTold)).trim()}`.trim()
}

/** The frames around a question that begin or end outside of it. */
function looseTags(html: string): string {
  const tags = html.match(/<\/?(?:div|section|article|main)\b[^<>]*>/gi) ?? []
  const isEnd = (tag: string) => tag.startsWith('</')
  const ends = tags.filter(isEnd)
  const begins = tags.filter((tag) => !isEnd(tag))
  return (ends.length > begins.length ? ends.slice(begins.length) : begins.slice(ends.length)).join('')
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

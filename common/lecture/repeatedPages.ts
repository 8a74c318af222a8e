import { findHeadings } from './html'
import {
  ANSWER_LABELS,
  isQuestionHead,
  LECTURE_ITEM_LABELS,
  lectureLabel,
  parseLectureSections,
  pickLectureItem,
} from './report'

/**
 * Pupils photograph a page again: since the first photo was blurred, or with their corrections. Each of its questions
 * counts once.
 */

/** A question of one page of a report. */
export interface PageQuestion {
  start: number
  end: number
  /** Where its headings stand; a slip of the model writes one twice. */
  heads: { start: number; element: string }[]
  text: string
  label: string
  verdict: string
  body: string
  /** What the page gives as the right answer, without its signs. */
  right: string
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
      text,
      label: lectureLabel(text, 0),
      verdict,
      body,
      right: rightOf(body),
    }
    const last = found.at(-1)
    // Parts may have nothing but a question 1 each; only with other words below it, it is another one.
    if (last?.text === text && (!last.body || !body || plain(last.body) === plain(body))) {
      const told = last.body ? last : question
      found[found.length - 1] = { ...told, start: last.start, end, heads: [...last.heads, ...heads] }
    } else found.push(question)
  }
  return found
}

const plain = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/[^\p{L}\p{N}+\-×÷=<>√./:%]|[.:]$/gu, '')
    .toLowerCase()

/** Behind a number, reports write the unit in words, in letters or not at all. */
const UNIT = /(?<=\d)(?:\p{Script=Han}{1,5}|[cdmk]?m|[mk]?g|[mk]?l|min|[shnjwva])$/u
const YES = /^(?:是的?|对的?|正确|√|t)$/
const NO = /^(?:不是|否|不对|错误?|不正确|×|f)$/

function rightOf(body: string): string {
  const right = plain(pickLectureItem(body, '正确答案')).replace(UNIT, '')
  return YES.test(right) ? '√' : NO.test(right) ? '×' : right
}

const NO_ANSWER = /未作答|没作答|看不清|未填写|空白/
const isUnreadable = ({ body }: PageQuestion) =>
  /看不清/.test(pickLectureItem(body, ...ANSWER_LABELS) + pickLectureItem(body, '判定'))

/** Pairs of characters, without the words that each question has. */
function pairsOf(body: string): Set<string> {
  const text = plain(
    LECTURE_ITEM_LABELS.reduce((rest, label) => rest.replaceAll(label, ' '), body.slice(0, 2000)),
  )
  return new Set(Array.from({ length: Math.max(0, text.length - 1) }, (_, at) => text.slice(at, at + 2)))
}

/** Whether two explanations may be of one question: too short ones say nothing against it. */
function areAlike(a: PageQuestion, b: PageQuestion, few = true): boolean {
  const [one, other] = [pairsOf(a.body), pairsOf(b.body)]
  const least = Math.min(one.size, other.size)
  if (least < 12) return few
  return [...one].filter((pair) => other.has(pair)).length >= least / 5
}

const isSame = (a: PageQuestion, b: PageQuestion): boolean =>
  a.label === b.label && !!a.right && a.right === b.right && areAlike(a, b)

/** Without what is said of the pupil, which is the same for many questions. */
const asked = (question: PageQuestion): PageQuestion => ({
  ...question,
  body: ['这道题在问什么', '解题思路', '正确答案']
    .map((label) => pickLectureItem(question.body, label))
    .join(' '),
})

/** Whether a question is the one that is answered on another photo; their numbers are the same. */
export const isAnsweredBy = (question: PageQuestion, answer: PageQuestion): boolean =>
  (!!question.right && question.right === answer.right) || areAlike(asked(question), asked(answer), false)

/** The questions of an earlier photo by those of a later one, if both show the same page. */
function samePage(
  earlier: PageQuestion[],
  later: PageQuestion[],
): Map<PageQuestion, PageQuestion> | undefined {
  const pairs = new Map<PageQuestion, PageQuestion>()
  const open = new Set(earlier)
  const pair = (isPair: (a: PageQuestion, b: PageQuestion) => boolean) => {
    for (const question of later) {
      const match = pairs.has(question) ? undefined : [...open].find((one) => isPair(one, question))
      if (match) pairs.set(question, match)
      if (match) open.delete(match)
    }
  }
  pair(isSame)
  if (pairs.size * 2 <= Math.min(earlier.length, later.length)) return undefined
  // One √ proves nothing by itself.
  const [[one, other] = []] = pairs
  if (pairs.size === 1 && one && other && one.right.length < 4 && !areAlike(one, other, false))
    return undefined
  // The model may have solved the others in another way.
  const isSingle = (questions: PageQuestion[], { label }: PageQuestion) =>
    questions.filter((question) => question.label === label).length === 1
  pair((a, b) => a.label === b.label && isSingle(earlier, a) && isSingle(later, b))
  return pairs
}

/** What names a mistake, if the page says both what was asked and what was answered. */
function mistakeKey({ body, verdict, label }: PageQuestion): string {
  const asked = plain(pickLectureItem(body, '这道题在问什么'))
  const answer = pickLectureItem(body, ...ANSWER_LABELS)
  if (!asked || !plain(answer) || NO_ANSWER.test(answer)) return ''
  // Short ones, such as "which is right", are asked again under other numbers.
  return [asked.length < 12 ? label : '', verdict, asked, plain(answer)].join('\n')
}

/** For each page of a report, the questions that another photo shows better or has shown already. */
export function repeatedQuestions(pages: readonly PageQuestion[][]): Set<PageQuestion> {
  const repeated = new Set<PageQuestion>()
  const seen = new Map<string, PageQuestion>()
  pages.forEach((later, at) => {
    for (const earlier of pages.slice(0, at)) {
      const left = earlier.filter((question) => !repeated.has(question))
      for (const [question, before] of samePage(left, later) ?? []) {
        repeated.add(isUnreadable(question) && !isUnreadable(before) ? question : before)
      }
    }
    const counted = later.flatMap((question): [string, PageQuestion][] => {
      const key = repeated.has(question) ? '' : mistakeKey(question)
      return key ? [[key, question]] : []
    })
    for (const [key, question] of counted) {
      const before = seen.get(key)
      if (before && !repeated.has(before)) repeated.add(question)
    }
    // On one page it is asked twice.
    for (const [key, question] of counted) if (!repeated.has(question)) seen.set(key, question)
  })
  return repeated
}

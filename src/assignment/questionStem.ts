/** Finds the text of a question in the transcribed homework by its label, such as 第3题(2). */
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { replaceClosed } from '../../common/text/markup'
import { autoWrapLatex } from '../rich/math'
import { endsSection } from './homeworkLines'

interface QuestionNumber {
  no: number
  sub?: number
}

const STEM_MAX_CHARS = 120
const STEM_MIN_CHARS = 3

const CIRCLED_NUMBERS = '①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳'

const circled = (no: number): string | undefined => CIRCLED_NUMBERS[no - 1]

export function parseQuestionNumber(label: string): QuestionNumber | undefined {
  const text = label.replace(/\s+/g, '')
  const [, no, sub] = /(?<!\d)(\d+)题(?:[(（]?(\d+))?/.exec(text) ?? /(\d+)(?:[(（](\d+))?/.exec(text) ?? []
  if (!Number(no)) return undefined
  return { no: Number(no), ...(Number(sub) && { sub: Number(sub) }) }
}

const DOT_NUMBER = /^\s*(\d+)\s*[.、．:：]\s*/
const PAREN_NUMBER = /^\s*[(（]\s*(\d+)\s*[)）]\s*/

/** The number that opens a line. Questions end at the next number of their own style, so that (1), (2) stay inside 3. */
function leadingQuestionNumber(line: string): { no: number; style: 'dot' | 'paren' } | undefined {
  const dot = DOT_NUMBER.exec(line)?.[1]
  if (dot) return { no: Number(dot), style: 'dot' }
  const paren = PAREN_NUMBER.exec(line)?.[1]
  return paren ? { no: Number(paren), style: 'paren' } : undefined
}

/** The n-th question with this number: every part of a paper may begin with 1. */
function numberedStem(lines: string[], no: number, nth: number): string | undefined {
  const opened = lines.map(leadingQuestionNumber)
  const first = opened.find((number) => number?.no === no)
  if (!first) return undefined
  const start = opened.flatMap((number, at) => (number?.no === no && number.style === first.style ? at : []))[
    nth - 1
  ]
  if (start === undefined) return undefined
  const next = lines.findIndex(
    (line, at) => at > start && (opened[at]?.style === first.style || endsSection(line)),
  )
  const stem = lines.slice(start, next < 0 ? undefined : next).join('\n')
  return stem.replace(DOT_NUMBER, '').replace(PAREN_NUMBER, '')
}

function circledStem(text: string, no: number, nth: number): string | undefined {
  const mark = circled(no)
  const rest = mark ? text.split(mark)[nth] : undefined
  if (rest === undefined) return undefined
  const end = rest.slice(1).search(/[①-⑳]|【第/)
  return end < 0 ? rest : rest.slice(0, end + 1)
}

/** From the line of a sub-question on, where it has one. */
function fromSubQuestion(stem: string, sub: number): string {
  const lines = stem.split('\n')
  const at = lines.findIndex((line) => Number(PAREN_NUMBER.exec(line)?.[1]) === sub)
  return lines.slice(Math.max(0, at)).join('\n').replace(PAREN_NUMBER, '')
}

/** Without the pupil's writing, notes on figures, page marks and the score. */
const cleanStemText = (stem: string): string =>
  replaceClosed(withoutPageNotes(stem), '〕', /〔[^〕]*〕/g, ' ')
    .replace(/\[[^[\]\n]*学生手写.*/g, ' ')
    .replace(/【第\s*\d+\s*页】/g, ' ')
    .replace(/^[ \t\u3000]*\d+[ \t\u3000]*\/[ \t\u3000]*\d+[ \t\u3000]*$/gm, ' ')
    .replace(/^\s*[(（]\s*\d+(?:\.\d+)?\s*分\s*[)）]?\s*/, '')
    .replace(/\s+/g, ' ')
    .trim()

/** The mark of a number that a report uses once more, such as 第1题（第 2 个）. */
const REPEATED = /（第\s*(\d+)\s*个）/

export function extractQuestionStem(
  content: string | null | undefined,
  label: string,
  longest = STEM_MAX_CHARS,
): string | undefined {
  const number = parseQuestionNumber(label)
  if (!number || !content) return undefined
  const nth = Number(REPEATED.exec(label)?.[1] ?? 1)
  const stem = numberedStem(content.split(/\r?\n/), number.no, nth) ?? circledStem(content, number.no, nth)
  if (!stem) return undefined
  const text = Array.from(cleanStemText(number.sub ? fromSubQuestion(stem, number.sub) : stem))
  if (text.length < STEM_MIN_CHARS) return undefined
  return text.length > longest ? `${text.slice(0, longest).join('')}…` : text.join('')
}

const PREFIXES = [
  /^第\s*(\d+)\s*题(?:\s*[(（]\s*\d+\s*[)）])?\s*[.、．:：,，\-—]?\s*/,
  /^(\d+)\s*[.、．:：]\s*/,
  /^[(（]\s*(\d+)\s*[)）]\s*[.、．:：]?\s*/,
]

/** The text without the number that its label shows already. */
export function stripQuestionNumber(stem: string, label: string): string {
  const text = stem.trim()
  const number = parseQuestionNumber(label)
  if (!text || !number) return text
  for (const prefix of PREFIXES) {
    const match = prefix.exec(text)
    if (match?.[1] === String(number.no)) return text.slice(match[0].length).trim() || text
  }
  const mark = circled(number.no)
  return (mark && text.startsWith(mark) && text.slice(1).trim()) || text
}

/** Reports often head a question with nothing but its number. */
const isLabelOnly = (text: string) => /^[第题号\d\s.、．:：()（）]*$/.test(text)

/** What to show as the question of a wrong item: its stored text, else what the homework says. */
export function wrongItemStem(
  questionText: string | null | undefined,
  content: string | null | undefined,
  label: string,
): string {
  const stored = (questionText ?? '').replace(REPEATED, '').trim()
  const stem = isLabelOnly(stored) ? (extractQuestionStem(content, label) ?? '') : stored
  return stripQuestionNumber(autoWrapLatex(stem), label)
}

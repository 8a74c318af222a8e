/** Finds the text of a question in the transcribed homework by its label, such as 第3题(2). */
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { replaceClosed } from '../../common/text/markup'
import { autoWrapLatex } from '../rich/math'
import { endsSection, parseHomeworkLines } from './homeworkLines'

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

/** The place of the n-th question with this number: every part of a paper may begin with 1. */
function numberedLines(lines: string[], no: number, nth: number): [from: number, to: number] | undefined {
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
  return [start, next < 0 ? lines.length : next]
}

function numberedStem(lines: string[], no: number, nth: number): string | undefined {
  const place = numberedLines(lines, no, nth)
  const stem = place && lines.slice(...place).join('\n')
  return stem?.replace(DOT_NUMBER, '').replace(PAREN_NUMBER, '')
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

/** Without the pupil's writing, page marks and the score. */
const withoutMarks = (stem: string): string =>
  stem
    .replace(/\[[^[\]\n]*学生手写.*/g, ' ')
    .replace(/【第\s*\d+\s*页】/g, ' ')
    .replace(/^[ \t\u3000]*\d+[ \t\u3000]*\/[ \t\u3000]*\d+[ \t\u3000]*$/gm, ' ')
    .replace(/^\s*[(（]\s*\d+(?:\.\d+)?\s*分\s*[)）]?\s*/, '')

const oneLine = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** For lists: without notes on figures too, in one line. */
const cleanStemText = (stem: string): string =>
  oneLine(withoutMarks(replaceClosed(withoutPageNotes(stem), '〕', /〔[^〕]*〕/g, ' ')))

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

/** Questions of these parts are about a text that stands before them. */
const READING = /阅读|完[形型]填空|短文|材料|文言|语段|听力/
const WHOLE_MAX_CHARS = 6000

/** Where the part of the paper begins whose text a question is about; the question itself when there is none. */
function readingFrom(lines: string[], start: number): number {
  const head = lines.findLastIndex(
    (line, at) => at < start && !/^\s*第.*题/.test(line) && parseHomeworkLines(line)[0]?.kind === 'section',
  )
  return head >= 0 && READING.test(lines[head]!) ? head : start
}

/**
 * The whole question for a model that shall explain it: with what is given above its parts or before them, and the
 * notes on its figures. `stem` is what lists show, and all there is when the homework doesn't have the question.
 */
export function wholeQuestion(content: string | null | undefined, label: string, stem: string): string {
  const number = parseQuestionNumber(label)
  if (!number || !content) return stem
  const nth = Number(REPEATED.exec(label)?.[1] ?? 1)
  const lines = withoutPageNotes(content).split(/\r?\n/)
  const [start, end] = numberedLines(lines, number.no, nth) ?? []
  const found =
    start === undefined
      ? circledStem(content, number.no, nth)
      : lines.slice(readingFrom(lines, start), end).join('\n')
  const text = withoutMarks(stripQuestionNumber(found ?? '', label))
    .replace(/\[批改\].*/g, ' ')
    .replace(/[^\S\n]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim()
  return text.length < STEM_MIN_CHARS ? stem : autoWrapLatex(text.slice(-WHOLE_MAX_CHARS))
}

export const isWholeQuestion = (stem: string, whole: string): boolean => oneLine(stem) === oneLine(whole)

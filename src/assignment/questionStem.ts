/** Finds the text of a question in the transcribed homework by its label, such as 第3题(2). */
import { collapse } from '../../common/lecture/html'
import { LECTURE_ITEM_LABELS } from '../../common/lecture/report'
import type { WrongItem } from '../../common/records/study'
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { numeralValue } from '../../common/text/chinese'
import { replaceClosed } from '../../common/text/markup'
import { autoWrapLatex } from '../rich/math'
import { CIRCLED_NUMBERS, findQuestion, isPartHead, type QuestionNumber } from './questionPlaces'

const STEM_MAX_CHARS = 120
const STEM_MIN_CHARS = 3

const circled = (no: number): string | undefined => CIRCLED_NUMBERS[no - 1]

/** Papers and reports may number in words: 第三题, or 三、. */
function numeralLabel(text: string): QuestionNumber | undefined {
  const no = numeralValue(/^第?([一二三四五六七八九十]{1,3})(?:大?题|[、.．:：]|$)/.exec(text)?.[1] ?? '')
  return no ? { no } : undefined
}

export function parseQuestionNumber(label: string): QuestionNumber | undefined {
  const text = label.replace(/\s+/g, '')
  const [, no, sub] = /(?<!\d)(\d+)题(?:[(（]?(\d+))?/.exec(text) ?? /(\d+)(?:[(（](\d+))?/.exec(text) ?? []
  if (!no) return numeralLabel(text)
  if (!Number(no)) return undefined
  return { no: Number(no), ...(Number(sub) && { sub: Number(sub) }) }
}

/** Without the pupil's writing, page marks and the score. */
const withoutMarks = (stem: string): string =>
  stem
    .replace(/\[[^[\]\n]*学生手写.*/g, ' ')
    .replace(/【第\s*\d+\s*页】/g, ' ')
    .replace(/^[ \t\u3000]*\d+[ \t\u3000]*\/[ \t\u3000]*\d+[ \t\u3000]*$/gm, ' ')
    .replace(/^\s*[(（]\s*\d+(?:\.\d+)?\s*分\s*[)）]?\s*/, '')

/** For lists: without notes on figures too, in one line. */
const cleanStemText = (stem: string): string =>
  collapse(withoutMarks(replaceClosed(withoutPageNotes(stem), '〕', /〔[^〕]*〕/g, ' ')))

/** The mark of a number that a report uses once more, such as 第1题（第 2 个）. */
const REPEATED = /（第\s*(\d+)\s*个）/

const find = (content: string | null | undefined, label: string, asked: string) => {
  const number = parseQuestionNumber(label)
  if (!number || !content) return undefined
  return findQuestion(content, number, Number(REPEATED.exec(label)?.[1] ?? 1), asked)
}

/** `asked` is what the report says that the question asks, if anything. */
export function extractQuestionStem(
  content: string | null | undefined,
  label: string,
  longest = STEM_MAX_CHARS,
  asked = '',
): string | undefined {
  const text = (content ?? '').replace(/\r\n?/g, '\n')
  const own = find(text, label, asked)?.own
  const stem = Array.from(own ? cleanStemText(text.slice(own.text, own.end)) : '')
  if (stem.length < STEM_MIN_CHARS) return undefined
  return stem.length > longest ? `${stem.slice(0, longest).join('')}…` : stem.join('')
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

/** A wrong item, as far as it tells what its question is. */
export type AskedQuestion = Pick<WrongItem, 'question' | 'questionText' | 'asked'>

const TITLE = new RegExp(
  `(?:${LECTURE_ITEM_LABELS[0]}|(?:单项?|多项?)?(?:选择|填空|判断|计算|解答|应用|简答|作图|证明|实验|综合|阅读)题?|[大小]?题|[第号空问分共])`,
  'g',
)
/** Reports often head a question with nothing but its number and its kind. */
const isLabelOnly = (text: string) =>
  /^[一二三四五六七八九十\d\s.、．:：()（）·\-—]*$/.test(text.replace(TITLE, ''))

/** What the report says about the question, in its own words; nothing where it could not read it. */
export function askedOf({ questionText, asked }: AskedQuestion): string {
  const said = (asked ?? '').trim()
  if (said && !/看不清|存疑/.test(said) && said !== '无') return said
  const heading = (questionText ?? '').replace(REPEATED, '').trim()
  return isLabelOnly(heading) ? '' : heading
}

const shortened = (text: string): string => {
  const characters = Array.from(collapse(text))
  return characters.length > STEM_MAX_CHARS
    ? `${characters.slice(0, STEM_MAX_CHARS).join('')}…`
    : characters.join('')
}

/** What to show as the question of a wrong item: its heading, else what the homework says, else what the report says. */
export function wrongItemStem(item: AskedQuestion, content: string | null | undefined): string {
  const { question: label } = item
  const stored = (item.questionText ?? '').replace(REPEATED, '').trim()
  const asked = askedOf(item)
  const stem = isLabelOnly(stored)
    ? (extractQuestionStem(content, label, STEM_MAX_CHARS, asked) ?? shortened(asked))
    : stored
  return stripQuestionNumber(autoWrapLatex(stem), label)
}

/** Questions of these parts are about a text that stands before them. */
const READING = /阅读|完[形型]填空|短文|材料|文言|语段|听力/
const WHOLE_MAX_CHARS = 6000

/** Where the part of the paper begins whose text a question is about; the question itself when there is none. */
function readingFrom(content: string, start: number): number {
  const lines = content.slice(0, start).split('\n')
  const head = lines.findLastIndex((line) => !/^\s*(?:第.*题|【)/.test(line) && isPartHead(line))
  return head >= 0 && READING.test(lines[head]!) ? lines.slice(0, head).join('\n').length : start
}

/**
 * The whole question for a model that shall explain it: with what is given above its parts or before them, and the
 * notes on its figures. `stem` is what lists show, and all there is when neither the homework nor the report has more.
 */
export function wholeQuestion(content: string | null | undefined, item: AskedQuestion, stem: string): string {
  const text = withoutPageNotes((content ?? '').replace(/\r\n?/g, '\n'))
  const asked = askedOf(item)
  const found = find(text, item.question, asked)
  if (found) {
    const head = readingFrom(text, found.start)
    const whole = withoutMarks(text.slice(head < found.start ? head : found.text, found.end))
      .replace(/\[批改\].*/g, ' ')
      .replace(/[^\S\n]+/g, ' ')
      .replace(/\s*\n\s*/g, '\n')
      .trim()
    if (whole.length >= STEM_MIN_CHARS) return autoWrapLatex(whole.slice(-WHOLE_MAX_CHARS))
  }
  return asked.length > stem.length ? autoWrapLatex(asked) : stem
}

export const isWholeQuestion = (stem: string, whole: string): boolean => collapse(stem) === collapse(whole)

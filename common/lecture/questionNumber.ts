/** Reads the way in which a report names a question, such as ‹四、2（1）›, and compares such names. */
import { anyValue } from '../text/numerals'

/** Tells questions apart that earlier pages of a report number alike, as in 第 1 题（第 2 个）. */
export const repeatedMark = (count: number): string => `（第 ${count} 个）`
/** Finds that mark and its count, also where a model wrote it. */
export const REPEATED = /[(（]第\s{0,9}(\d+)\s{0,9}个[)）]/

/** What stands further up in a paper has the lower level, and ends what is below it. */
export const LEVEL = {
  volume: 0,
  section: 1,
  subsection: 2,
  numeral: 3,
  roman: 3,
  /** A heading without a number. */
  title: 4,
  inner: 5,
  letter: 5,
  /** What is given for the questions after it: ‹读图，完成4～5题。› */
  given: 6,
  example: 7,
  variant: 7,
  dot: 7,
  bracket: 8,
  circled: 9,
} as const
export type Style = keyof typeof LEVEL

/** Whether it numbers a part of the paper, and no question. */
export const isPart = ({ style }: { style: Style }): boolean => LEVEL[style] < LEVEL.dot

/** How English papers number their parts: Part A, Section II. */
export const PART_NUMBER = String.raw`\s?([A-H\d]|[IVX]{1,4}|[ⅠⅡⅢⅣⅤⅥ])(?![a-z])`

export interface Step {
  no: number
  /** What the heading writes; a bare number behind a question is one of its own. */
  style: Style
}

export interface QuestionPath {
  steps: Step[]
  /** A word for the kind of question or its part, such as ‹选择题›. */
  kind: string
  /** Which of the questions with that heading. */
  nth: number
  /** The page of the book and the blank of the question, or 0: no transcribed paper numbers these. */
  page: number
  blank: number
}

const NUMERALS = '[一二三四五六七八九十]{1,3}'
const END = String.raw`(?=$|[\s、.．:：,，(（【\d①-⑳])`
const STEPS: [Style, string][] = [
  ['volume', String.raw`第\s?([ⅠⅡⅢIVX一二三四\d]{1,3})\s?卷`],
  ['volume', String.raw`([A-D])[卷组]`],
  ['section', String.raw`第\s?(${NUMERALS}|\d{1,3})\s?大?部分`],
  ['subsection', String.raw`第\s?(${NUMERALS}|\d{1,3})\s?节`],
  ['section', `Part${PART_NUMBER}`],
  ['subsection', `Section${PART_NUMBER}`],
  ['letter', String.raw`(?:Passage|Text)\s?([A-H\d])(?![a-z])`],
  ['letter', String.raw`([A-F甲乙丙丁])(?:篇|${END})`],
  ['example', String.raw`例\s?(?:题\s?)?(\d{1,2})`],
  ['variant', String.raw`(?:变式|练习?|(?:针对|跟踪|巩固)训练)(?:题\s?)?(\d{1,2})`],
  ['numeral', String.raw`第\s?(${NUMERALS})\s?大?题`],
  ['numeral', String.raw`第\s?(\d{1,3})\s?大题`],
  ['bracket', String.raw`第\s?[(（]?\s?(${NUMERALS}|\d{1,3})\s?[)）]?\s?(?:小题|小问|问)`],
  ['dot', String.raw`第\s?(\d{1,3})\s?题`],
  ['inner', String.raw`[(（]\s?(${NUMERALS})\s?[)）]`],
  ['bracket', String.raw`[(（]\s?(\d{1,3})\s?[)）]`],
  ['bracket', String.raw`(\d{1,3})[)）]`],
  ['bracket', '([⑴-⒇])'],
  ['circled', '([①-⑳])'],
  ['roman', String.raw`([ⅠⅡⅢⅣⅤⅥⅦⅧⅨⅩ]|[IVX]{1,4}(?=[\s.．、]|$))`],
  ['numeral', String.raw`(?<![\p{L}\p{N}])(${NUMERALS})${END}`],
  ['dot', String.raw`(\d{1,3})(?:\s?题)?`],
]
const STEP = new RegExp(STEPS.map(([, source]) => source).join('|'), 'giu')
const PAGE = String.raw`第\s?(${NUMERALS}|\d{1,3})\s?页`
const BLANK = String.raw`第\s?(${NUMERALS}|\d{1,3})\s?个?空`
const SCORE = String.raw`[(（]?(?:共|每[小空]?题?)?\s?\d{1,3}(?:\.\d)?\s?分[)）]?`
const BESIDE = new RegExp([REPEATED.source, PAGE, BLANK, SCORE].join('|'), 'g')

export function questionPath(heading: string): QuestionPath {
  const text = heading.slice(0, 300).replace(/[０-９]/g, (digit) => digit.normalize('NFKC'))
  let [nth, page, blank] = [1, 0, 0]
  const numbers = text.replace(BESIDE, (_, ofSame?: string, ofPage?: string, ofBlank?: string) => {
    if (ofSame) nth = Number(ofSame)
    if (ofPage) page = anyValue(ofPage)
    if (ofBlank) blank = anyValue(ofBlank)
    return ' '
  })
  const steps: Step[] = []
  const kind = numbers.replace(STEP, (...match: (string | undefined)[]) => {
    const at = match.slice(1, STEPS.length + 1).findIndex((group) => group !== undefined)
    const no = anyValue(match[at + 1] ?? '')
    let style = STEPS[at]![0]
    const isInside = steps.some((step) => !isPart(step))
    if (isInside && (style === 'dot' || style === 'inner')) style = 'bracket'
    // ‹第21小题› is a question of its own.
    else if (style === 'bracket' && steps.length === 0 && match[0]!.startsWith('第')) style = 'dot'
    // Behind the number of a question no part begins: ‹第5题 He is a boy›.
    if (no && !(isInside && isPart({ style }))) steps.push({ no, style })
    return ' '
  })
  return { steps, kind: kind.replace(/[^\p{L}]+/gu, ' ').trim(), nth, page, blank }
}

const isInner = ({ style }: Step): boolean => LEVEL[style] > LEVEL.dot

/** All that a label numbers, from the outside in: a page is around the questions, and a blank within one. */
function numbersIn(label: string): Step[] {
  const { page, steps, blank } = questionPath(label)
  const all: Step[] = [{ no: page, style: 'volume' }, ...steps, { no: blank, style: 'circled' }]
  return all.filter(({ no }) => no > 0)
}

const areEqual = (a: readonly Step[], b: readonly Step[]) => a.every(({ no }, at) => no === b[at]?.no)

function isWithin(part: readonly Step[], whole: readonly Step[]): boolean {
  const inner = part.slice(whole.length)
  return whole.length > 0 && inner.length > 0 && inner.every(isInner) && areEqual(whole, part)
}

/** Whether a label names a part of the question that the other one names whole. */
export const isPartOf = (part: string, question: string): boolean =>
  isWithin(numbersIn(part), numbersIn(question))

/** Whether two labels may name one question: reports don't always name the part of the paper, or of the question. */
export function mayBeOneNumber(a: string, b: string): boolean {
  const [one, other] = [numbersIn(a), numbersIn(b)]
  const [short, long] = one.length < other.length ? [one, other] : [other, one]
  const [first] = short
  if (!first) return long.length === 0 && questionPath(a).kind === questionPath(b).kind
  const outer = long.slice(0, -short.length)
  const end = long.slice(-short.length)
  // ‹第3题(2)› may be ‹(2)›, but not ‹第2题›.
  const isSameKind = outer.every(isPart) || isInner(end[0]!) === isInner(first)
  return (isSameKind && areEqual(short, end)) || isWithin(long, short)
}

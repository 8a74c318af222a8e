/** Reads the heading of a report, such as ‹四、2（1）›, as the way to a question. */
import { REPEATED } from '../../common/lecture/questionNumber'
import { anyValue, PART_NUMBER, type Style } from './paper/numbers'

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
  ['circled', String.raw`([①-⑳])`],
  ['roman', String.raw`([ⅠⅡⅢⅣⅤⅥⅦⅧⅨⅩ]|[IVX]{1,4}(?=[\s.．、]|$))`],
  ['numeral', String.raw`(?<![\p{L}\p{N}])(${NUMERALS})${END}`],
  ['dot', String.raw`(\d{1,3})(?:\s?题)?`],
]
const STEP = new RegExp(STEPS.map(([, source]) => source).join('|'), 'giu')
const IGNORED =
  /第\s?(?:\d{1,3}|[一二三四五六七八九十]{1,3})\s?(?:页|空|个空)|[(（]?(?:共|每[小空]?题?)?\s?\d{1,3}(?:\.\d)?\s?分[)）]?/g

export function questionPath(heading: string): QuestionPath {
  const nth = Number(REPEATED.exec(heading)?.[1] ?? 1)
  const text = heading.slice(0, 300).replace(REPEATED, ' ').replace(IGNORED, ' ')
  const steps: Step[] = []
  const kind = text.replace(STEP, (...match: (string | undefined)[]) => {
    const at = match.slice(1, STEPS.length + 1).findIndex((group) => group !== undefined)
    const no = anyValue(match[at + 1] ?? '')
    let style = STEPS[at]![0]
    const isInside = steps.some(({ style }) => ['dot', 'example', 'variant', 'bracket'].includes(style))
    if (style === 'dot' && isInside) style = 'bracket'
    // ‹第21小题› is a question of its own.
    else if (style === 'bracket' && steps.length === 0 && match[0]!.startsWith('第')) style = 'dot'
    if (no) steps.push({ no, style })
    return ' '
  })
  return { steps, kind: kind.replace(/[^\p{L}]+/gu, ' ').trim(), nth }
}

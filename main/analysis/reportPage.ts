import { attributeRe, findHeadings, pickAttr, stripBlocks } from '../../common/lecture/html'
import { isQuestionHead, LECTURE_ITEM_LABELS, pickLectureItem } from '../../common/lecture/report'
import type { LectureVerdict } from '../../common/records/assignment'
import { findHtml } from '../../common/replies/blocks'
import { findVerdict } from '../../common/replies/verdicts'
import { escapeLooseSigns } from '../../common/text/looseSigns'

/** Takes one page of a report out of the reply that brought it. */

const BODY = /<body\b[^<>]*>([^]*?)(?:<\/body\s*>|$)/i

export interface ReportPage {
  html: string
  /** Its block has no end. Some forget that; whether the reply broke off is told by its finish reason. */
  isCut: boolean
}

/** The page in a reply, or null when it holds none. Only a paper's has questions with verdicts. */
export function readReportPage(reply: string, isPaper = true): ReportPage | null {
  const found = findHtml(reply)
  if (!found) return null
  const html = escapeLooseSigns(BODY.exec(found.html)?.[1]?.trim() ?? found.html)
  return { ...found, html: isPaper ? asPaper(html) : html }
}

const OTHER_HEADING = /<(h[13-6])\b([^<>]*\bdata-no\b[^<>]*)>([^<]*)<\/\1>/gi
/** With a number, a sign or a bracket before it: ④ 你的作答, 【你的作答】. */
const LABEL = new RegExp(
  `(<(?:p|li|div|td|h[3-6])\\b[^<>]*>\\s*(?:<(?:strong|b)>)?)[^\\p{L}<>]{1,9}(${LECTURE_ITEM_LABELS.join('|')})(】[:：]?)?`,
  'gu',
)

const plainLabel = (_: string, start: string, label: string, bracket = '') =>
  start + label + (bracket && '：')

const asPaper = (html: string) =>
  withVerdicts(html.replace(OTHER_HEADING, '<h2$2>$3</h2>').replace(LABEL, plainLabel))

export const questionsOf = (html: string) =>
  findHeadings(html).filter(({ attributes, text }) => isQuestionHead(attributes, text))

export const hasQuestions = (html: string): boolean => questionsOf(html).length > 0

const WORD = String.raw`(?:(?:部分|回答|不)?正确|错误|[答半]?[对错]了?|未作?答|存疑)(?!\p{L})`
/** 第 2 题 ❌ 错误, 第 2 题（部分正确） */
const SIGN = new RegExp(
  String.raw`[\s：:·✓✔✗✘—-]{0,4}[（(【]?([✅❌⬜❓]|(?<=[\s：:（(【])${WORD})\uFE0F?(?:[^<（）()【】]{0,5}[）)】]|\s?${WORD})?`,
  'u',
)
const SAID: readonly (readonly [LectureVerdict, RegExp])[] = [
  ['blank', /^\P{L}*(?:未作?答|没有?作答)|^⬜/u],
  // Half right is not right: the pupil shall find it in his book.
  ['bad', /^\P{L}*部分|^❌/u],
  ['unknown', /^\P{L}*(?:存疑|看不清)|^❓/u],
  ['ok', /^✅/u],
]

const KNOWN = /^(?:ok|bad|blank|unknown)$/

function verdictIn(text: string): LectureVerdict | undefined {
  const said = SAID.find(([, words]) => words.test(text))?.[0]
  if (said || !text) return said
  const found = findVerdict(text)?.verdict
  return found && (found === 'right' ? 'ok' : 'bad')
}

/**
 * Puts each verdict into the attribute of its heading. A model writes that before it has worked the question out, so that
 * what it says below is what it found. A heading is the key of its question, and how that went is no part of it.
 */
function withVerdicts(html: string): string {
  let result = ''
  let copied = 0
  for (const { start, element, attributes, text, rawBody } of questionsOf(html)) {
    const given = pickAttr(attributes, 'data-verdict') ?? ''
    const sign = SIGN.exec(text)?.[1] ?? ''
    const said = verdictIn(pickLectureItem(stripBlocks(rawBody), '判定'))
    const verdict = said ?? (KNOWN.test(given) ? given : verdictIn(sign || given))
    if (!verdict || (verdict === given && !sign)) continue
    const head = element.replace(new RegExp(SIGN, 'gu'), '').replace(attributeRe('data-verdict'), '')
    result += `${html.slice(copied, start)}<h2 data-verdict="${verdict}"${head.slice('<h2'.length)}`
    copied = start + element.length
  }
  return result + html.slice(copied)
}

/** Tells where a question ends above what else is printed at the end of its page or part. */
import { isPart } from '../../../common/lecture/questionNumber'
import { CONTENT, FIGURE, OPTION, type Place } from './numbers'
import { ROOM, withFilledBrackets, WRITTEN } from './written'

/** So long an option may go on in the next line. */
const ROW = 25
const isAnswered = (line: string): boolean =>
  OPTION.test(line) ? line.length < ROW : line.trimEnd().endsWith(WRITTEN)

const END = String.raw`\s*(?:[(（][^()（）]{1,6}分[)）])?[\s${WRITTEN}]*$`
const ASKED = new RegExp(`[？?]${END}`)
const STATED = new RegExp(`。${END}`)
const FILLED = new RegExp(`(?:${ROOM.source})[^，。${WRITTEN}]{0,6}${END}`)
/** ‹（单位：厘米）› */
export const REMARK = /^\s*[(（].*[)）]\s*$/
/** Words that announce more text, or ask to do something with it. */
const ANNOUNCING = /下面|下列|以下|写给|短文|作文|[下价]表|表[格中]|[如例图读选填默仿连圈改哪]|[：:，,、]\s*$/

/** Whether nothing more belongs to a question: it is answered, asked or stated, or ends with its blanks. */
function isComplete(line: string, isFirst: boolean): boolean {
  const isWhole = ASKED.test(line) || FILLED.test(line) || (STATED.test(line) && (isFirst || ROOM.test(line)))
  return isAnswered(line) || REMARK.test(line) || (isWhole && !ANNOUNCING.test(line))
}

/** ‹妈妈的悄悄话：____›; shorter ones name who speaks, or the answer. */
const LABEL = /^\s*([^：:，。|〔]{3,12})[：:]/
const REASON = /理由|原因|答案|要求|提示|参考/
/** Numbers and figures are given, and English is no furniture. */
const GIVEN = new RegExp(`[\\d${FIGURE}]|^[^\\p{Script=Han}]*$`, 'u')
const BELONGS = /^\s*(?:[(（“—]|.{1,2}[：:])|[。？?”)）]\s*$/

/** Whether a line below a finished question may be none of its own; `above` is what that says. */
function isLoose(line: string, above: string): boolean {
  if (GIVEN.test(line) || OPTION.test(line)) return false
  const label = LABEL.exec(line)?.[1]
  if (label) return !REASON.test(label) && !above.includes(label.slice(0, 2))
  return !BELONGS.test(line) && !CONTENT.test(line)
}

/** So much of a text is read beside the end of a page. */
const NEAR = 600
const linesBefore = (end: number, { text: start }: Place, text: string): string[] =>
  withFilledBrackets(text.slice(Math.max(start, end - NEAR), end))
    .split('\n')
    .reverse()

/** Where the last question before `end` is over, though its page or part goes on. */
export function ownEnd(end: number, last: Place | undefined, text: string): number {
  if (!last || isPart(last)) return end
  const lines = linesBefore(end, last, text)
  let over = end
  for (const [at, line] of lines.entries()) {
    const isFirst = at === lines.length - 1
    const above = text.slice(Math.max(last.text, end - NEAR), over - line.length)
    const isOutside = !line.trim() || (!isAnswered(line) && isLoose(line, above))
    if (isFirst || !isOutside) return isComplete(line, isFirst) ? over : end
    over -= line.length + 1
  }
  return end
}

/** What a question goes on with, as opposed to the running head of a page. */
const SENTENCE = /[。，、？！；：,.?!;:]/

/** Whether the last question of a page goes on in the next one, which begins with that line. */
export function goesOn(end: number, last: Place | undefined, next: string, text: string): boolean {
  if (!last || isPart(last)) return false
  const lines = linesBefore(end, last, text)
  const at = lines.findIndex((one) => one.trim())
  const line = lines[at] ?? ''
  if (OPTION.test(line) || OPTION.test(next)) return OPTION.test(next)
  const isOver = isComplete(line, at === lines.length - 1)
  return CONTENT.test(withFilledBrackets(next)) || (SENTENCE.test(next) && !isOver)
}

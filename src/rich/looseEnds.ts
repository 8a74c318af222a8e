import { count } from './markdownParts'
import { replaceEnvironments, ROUND_MATH_PATTERN, SQUARE_MATH_PATTERN } from '../formulas/math'

/** So much may wait for its end; what takes longer was no formula. */
const LONGEST_WAIT = 600

/** What is whole already: code and formulas. */
const WHOLE = new RegExp(
  String.raw`\`[^\`\n]*\`|\$\$[^]+?\$\$|\$[^$\n]+\$|${SQUARE_MATH_PATTERN}|${ROUND_MATH_PATTERN}`,
  'g',
)

/** Where a formula begins; behind a price follow words or the end of a sentence. */
const BEGINNING =
  /\$(?!\s|\d[\d.,\s]*(?:[A-Za-z]{1,2} )*(?:[A-Za-z]{3}|["\u3000-\u9fff\uff00-\uffef]))|\\\(|\\[A-Za-z]*$/

/** A line that only has the mark of a list, a title, a rule or a table yet, or the number that may become one. */
const BARE_MARK = /^[ \t]*(?:[-+*>#|=]{1,9}|\d{1,3}[.)]?)[ \t]*$/

/** Without such a line at the end. A title alone would be a remark of a program; it gets the end of its line. */
function withoutBareMark(text: string): string {
  const lineStart = text.lastIndexOf('\n') + 1
  const line = text.slice(lineStart)
  if (BARE_MARK.test(line)) return text.slice(0, lineStart)
  return line.startsWith('# ') ? `${text}\n` : text
}

/**
 * The last part of a reply that is still being written, as it will look: a formula waits until it is whole, and bold
 * text is bold from its first word on.
 */
export function withoutLooseEnds(text: string): string {
  const from = text.lastIndexOf('\n\n') + 1
  const done = text.slice(0, from)
  const tail = text.slice(from)
  const hide = (whole: string) => '\0'.repeat(whole.length)
  const rest = replaceEnvironments(tail.replace(WHOLE, hide), hide)
  const lineStart = rest.lastIndexOf('\n') + 1
  const line = rest.slice(lineStart)
  const inLine = [line.search(BEGINNING), openCommand(line)]
  const open = [
    rest.search(/\$\$|\\\[|\\begin\{/),
    ...inLine.map((index) => (index < 0 ? -1 : lineStart + index)),
  ]
  const cut = Math.min(...open.filter((index) => index >= 0))
  return done + withoutBareMark(closeBold(tail.length - cut < LONGEST_WAIT ? tail.slice(0, cut) : tail))
}

/** Where a command begins that has an open group, or that may still get another one; -1 without one. */
function openCommand(line: string): number {
  /** Where the opened groups begin, with the groups right before them that belong to the same command. */
  const open: number[] = []
  let end = -1
  let start = -1
  for (let at = 0; at < line.length; at++) {
    if (line[at] === '{') open.push(end === at ? start : at)
    else if (line[at] === '}' && open.length) {
      start = open.pop()!
      end = at + 1
    }
  }
  const groups = [...open, ...(end === line.length ? [start] : [])]
  for (const group of groups) {
    let from = group
    while (/[A-Za-z]/.test(line[from - 1] ?? '')) from--
    if (from < group) return line[from - 1] === '\\' ? from - 1 : from
  }
  return -1
}

function closeBold(text: string): string {
  const marks = /(?<!\*)\**$/.exec(text)![0].length
  const whole = marks % 2 ? text.slice(0, -1) : text
  if (count(whole.slice(whole.lastIndexOf('\n') + 1), '**') % 2 === 0) return whole
  return whole.endsWith('**') ? whole.slice(0, -2) : `${whole.trimEnd()}**`
}

/**
 * Lines of exercises that begin as quotes, lists, headings and rules do: `+ 35` in a sum, `> 5`, a line of blanks. A
 * mark that means nothing in Markdown, set before such a sign, lets it be read as text.
 */

const DIVIDER = /^ {0,3}(?:-{3,}|\*{3,})[ \t]*$/
/** Quotes and one list item that a line begins with. */
const BEGINNING = /^[ \t]*(?:>[ \t]*)*(?:(?:[-*]|(\d{1,9})[.)])[ \t]+)?/
const ONLY_MARKS = /^[ \t]*(?:(?:[-*+>_]|\d{1,9}[.)])[ \t]*)+$/
const NUMBER = /^[ \t]*[\d.]+[ \t]*$/
const CODE_LINE =
  /^[ \t]*(?:[A-Za-z_]\w{0,40}[ \t]*(?:[-+*/]?=|\(|\[)|(?:for|if|else|while|def|import|from|return|int)\b)/

const isBlank = (line: string | undefined) => !line?.trim()
const isQuote = (line: string | undefined) => !!line && /^[ \t]*>/.test(line)

/** Whether a line is no quote, list, heading or rule, whatever it begins with. */
function isPlain(line: string, before: string | undefined, after: string | undefined): boolean {
  const [sign] = line.trimStart()
  if (ONLY_MARKS.test(line)) {
    // A rule has something below it, and isn't the line of a sum; there are empty lines in quotes, and items that
    // begin on the next line.
    if (DIVIDER.test(line)) return after === undefined || (!isBlank(before) && !/^\s*(?:#|$)/.test(after))
    if (sign === '>') return !isQuote(before) && !isQuote(after)
    return isBlank(after) || !/^[ \t]/.test(after!)
  }
  if (sign === '+') return true
  if (sign === '>') {
    const isSum =
      /^[ \t]*>[ \t]*[-+*/=\d.()%×÷√a-z \t]{1,40}$/.test(line) && !isQuote(before) && !isQuote(after)
    return isSum || /^[ \t]*>(?:[=\d_.<]|[ \t]*\d+[ \t]*的)/.test(line)
  }
  if (sign === '#') {
    if (!/^[ \t]*#[ \t]/.test(line)) return false
    // Beside lines of code it is a remark.
    const isAlone = before === undefined && after === undefined
    return isAlone || [before, after].some((beside) => CODE_LINE.test(beside ?? ''))
  }
  // A year that ends a sentence, and what is taken away in a column of numbers.
  if (/^[ \t]*\d{4,}[.)][ \t]/.test(line)) return true
  return /^[ \t]*[-*][ \t]+[\d.]+[ \t]*$/.test(line) && NUMBER.test(before ?? '')
}

/** What stands behind the mark of a list item and would begin a block inside it: `2. >5的数`, `1. - 3`, `3. ____`. */
const isPlainItem = (text: string, isNumbered: boolean) =>
  /^(?:\+[ \t]|#[ \t]|>[ \t]?[=\d]|[-*_][-*_ \t]*$)/.test(text) || (isNumbered && /^[-*][ \t]/.test(text))

export function guardBlocks(text: string, mark: string): string {
  const lines = text.split('\n')
  return guardBars(lines)
    .map((line, at) => {
      if (!/^[ \t]*[-+*>#_\d]/.test(line)) return line
      if (isPlain(line, lines[at - 1], lines[at + 1])) return line.replace(/^[ \t]*/, `$&${mark}`)
      const [beginning, number] = BEGINNING.exec(line)!
      const rest = line.slice(beginning.length)
      return /[-*\d.)][ \t]+$/.test(beginning) && isPlainItem(rest, !!number) ? beginning + mark + rest : line
    })
    .join('\n')
}

const cellsOf = (row: string) =>
  row
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/).length
const TABLE_RULE = /^[ \t]*[|:-][|: \t-]*$/
/** The bars of |x| in a cell. */
const BARS = /(?<=[\s=+\-*/(<>,，])\|([^\s|][^|\n]{0,12})\|(?=[\s=+\-*/)<>,，^²])/g

/** Lets a row keep the cells that its table has, where the bars of |x|=3 would make more. */
function guardBars(lines: string[]): string[] {
  let columns = 0
  return lines.map((line) => {
    if (!line.includes('|')) columns = 0
    else if (line.includes('-') && TABLE_RULE.test(line)) columns = cellsOf(line)
    else if (columns && cellsOf(line) > columns) {
      const guarded = line.replace(BARS, '\\|$1\\|')
      if (cellsOf(guarded) === columns) return guarded
    }
    return line
  })
}

import { stripTags } from '../lecture/html'
import { escapeLooseSigns } from '../text/looseSigns'
import { withoutWrapping } from './wrapping'

const RULE = /^[^\S\n]{0,9}\|?[ :-]{0,40}-[ :|-]{1,200}$/m
const ROW = /^[^\S\n]{0,9}\|([^\n]*)\|[^\S\n]{0,9}$/gm

/** Rows of a Markdown table as lines with a label: "| 判定 | 错 |" becomes "判定：错", also where the labels stand above. */
function tableAsLines(text: string): string {
  if (!RULE.test(text)) return text
  const rows = [...text.matchAll(ROW)]
    .map(([, cells = '']) => cells.split('|').map((cell) => cell.trim()))
    .filter((cells) => !/^[\s:-]*$/.test(cells.join('')))
  const [above = [], values = []] = rows
  const lines = rows.length === 2 ? above.map((label, i) => [label, values[i] ?? '']) : rows
  const first = text.search(ROW)
  return [
    text.slice(0, first),
    ...lines.map((cells) => cells.join('：')),
    text.slice(first).replace(ROW, ''),
  ].join('\n')
}

const PAIRS = new Map(
  ['""', "''", '``', '“”', '‘’', '「」', '『』', '（）', '()'].map((pair) => [pair[0], pair[1]!]),
)

/** :) and ;-) close no bracket. */
const SMILEY = /[:;]-?\)$/

/** Marks around the whole text; "「错」字的写法" has its own. */
export function withoutQuotes(text: string): string {
  const close = PAIRS.get(text[0])
  const end = close ? text.indexOf(close, 1) : -1
  if (close && (end < 0 || end === text.length - 1)) return text.slice(1, end < 0 ? undefined : -1)
  const last = text.at(-1)
  const isLoose = [...PAIRS].some(
    ([open, mark]) => mark === last && text.lastIndexOf(open!, text.length - 2) < 0,
  )
  return isLoose && !SMILEY.test(text) ? text.slice(0, -1) : text
}

const TAG = /<\/?(?:p|div|li|ul|ol|br|h[1-6]|b|strong)\b[^<>]*>/i
const BLOCK_END = /<(?:\/(?:p|div|li|h[1-6])|br)\b[^<>]*>/gi

/** What a short reply says, line by line, whether it came as words, HTML, a table or one text with escaped line ends. */
export function plainLines(reply: string): string[] {
  const text = withoutQuotes(withoutWrapping(reply)).replace(/\*\*([^*\n]{1,200})\*\*/g, '$1')
  // "a<b … a>b" has no tag.
  const markup = escapeLooseSigns(text)
  const isMarkup = TAG.test(markup)
  const said = isMarkup ? markup : text
  const broken = said.includes('\n') ? said : said.replace(/\\n(?![a-z])/g, '\n')
  const lines = tableAsLines(broken).split('\n')
  return isMarkup ? lines.flatMap((line) => line.replace(BLOCK_END, '\n').split('\n').map(stripTags)) : lines
}

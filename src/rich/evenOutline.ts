/**
 * Brings the outlines that models write into one form, so that every screen reads the same branches: titles with `#`,
 * each level one below its parent, and under them a list with two blanks a level.
 */
interface Node {
  kind: 'title' | 'item'
  /** From 1. */
  level: number
  /** Its blanks as they were written, and as they are now. */
  indent: number
  now: number
  text: string
  /** The number that Markdown takes for a mark of the list. */
  mark: string
  children: Node[]
}

/** Whatever else stands between them, as it was written. */
type Line = Node | string

const HEADING = /^\s*(#{1,6})(?:\s+|(?=\p{Script=Han}))(\S.*)$/u
const ITEM = /^(\s*)(?:[-*+•–—－]|(\d{1,3})[.)])\s+(\S.*)$/
/** The same without a sign of Markdown; the number may also be the first of several that the text is about. */
const NUMBERED =
  /^(\s*)(?=\d{1,2}[、)）.．]\s*\S|[（(]\d{1,2}[）)]|[①-⑳]|\*\*[^*]{1,40}\*\*[：:]\s*\S)()(\S.*)$/
const CHINESE_TITLE = /^(?:[一二三四五六七八九十]{1,3}、|[（(][一二三四五六七八九十]{1,3}[）)])\s*\S/
const RULE = /^\s*([-*_])(?:\s*\1){2,}\s*$/
const FENCE = /^\s*(?:```|~~~)/

/** The words of a line that is bold from its beginning to its end. */
function boldTitle(line: string): string {
  const text = line.replace(/[：:]$/, '')
  const words = text.slice(2, -2)
  const isBold = text.length > 4 && text.startsWith('**') && text.endsWith('**') && !words.includes('**')
  return isBold ? words.replace(/^\*|\*$|[：:]$/g, '').trim() : ''
}

type Found = Pick<Node, 'kind' | 'indent' | 'text' | 'mark'> & {
  /** How far a title reaches: as many as it has `#`, and half of one more without any. */
  rank: number
}

function find(line: string, next: () => string): Found | undefined {
  if (RULE.test(line)) return undefined
  const title = (rank: number, text: string): Found => ({ kind: 'title', indent: 0, mark: '', rank, text })
  const [, signs, words] = HEADING.exec(line) ?? []
  if (signs && words) return title(signs.length, words)
  const [, indent, mark = '', text] = ITEM.exec(line) ?? NUMBERED.exec(line) ?? []
  if (text) return { kind: 'item', indent: indent!.length, mark, rank: 0, text }
  const bold = boldTitle(line)
  if (bold) return title(0.5, bold)
  return CHINESE_TITLE.test(line) && ITEM.test(next()) ? title(0.5, line) : undefined
}

function readLines(lines: readonly string[]): Line[] {
  const read: Line[] = []
  const titles: { rank: number; level: number }[] = []
  let items: Node[] = []
  let isCode = false
  let last: Node | undefined
  lines.forEach((line, at) => {
    const next = () => lines.slice(at + 1, at + 9).find((one) => one.trim()) ?? ''
    if (FENCE.test(line)) isCode = !isCode
    const found = isCode ? undefined : find(line, next)
    if (!found) {
      // What belongs to an item moves with it.
      const moved = last?.kind === 'item' ? Math.max(0, line.search(/\S|$/) + last.now - last.indent) : 0
      read.push(last?.kind === 'item' && line.trim() ? ' '.repeat(moved) + line.trimStart() : line)
      return
    }
    // A list of one item, over headings, is their title.
    if (!last && found.kind === 'item' && HEADING.test(next())) found.kind = 'title'
    const { kind, indent, text, mark } = found
    if (kind === 'title') {
      let { rank } = found
      if (rank === 0.5) {
        const above = titles.findLast((title) => Number.isInteger(title.rank))
        // The first one names the whole where another title follows at once.
        const names = !last && !ITEM.test(next()) && !NUMBERED.test(next())
        rank = names ? 0 : (above?.rank ?? 0) + 0.5
      }
      while (titles.length && titles.at(-1)!.rank >= rank) titles.pop()
      titles.push({ rank, level: titles.length + 1 })
      items = []
    } else while (items.length && items.at(-1)!.indent >= indent) items.pop()
    const level = titles.length + (kind === 'item' ? items.length + 1 : 0)
    last = { kind, level, indent, now: 2 * items.length, text: text.trimEnd(), mark, children: [] }
    if (kind === 'item') items.push(last)
    read.push(last)
  })
  return read
}

/** The nodes that nothing stands above; the others hang on their parents afterwards. */
function connect(nodes: readonly Node[]): Node[] {
  const tops: Node[] = []
  const open: Node[] = []
  for (const node of nodes) {
    while (open.length && open.at(-1)!.level >= node.level) open.pop()
    ;(open.at(-1)?.children ?? tops).push(node)
    open.push(node)
  }
  return tops
}

/** The maps number two levels. Below them the steps of a solution keep the numbers that they were written with. */
function settleNumbers(tops: readonly Node[]): void {
  const first = tops.length === 1 ? tops[0]!.children : tops
  const below = (nodes: readonly Node[]) => nodes.flatMap(({ children }) => children)
  for (let nodes = below(below(first)); nodes.length; nodes = below(nodes))
    for (const node of nodes)
      if (node.mark && !/^\$?\d/.test(node.text)) node.text = `${node.mark}、${node.text}`
}

const isNode = (line: Line): line is Node => typeof line !== 'string'

/** The first line of a list that has no root may be the title of the map. */
function titlePlace(lines: readonly Line[], tops: readonly Node[]): number {
  const place = lines.findIndex((line) => isNode(line) || line.trim())
  const first = lines[place]
  const isTitle =
    typeof first === 'string' && first.trim().length <= 40 && !/[：:。！!]$|^\s*[`|]/.test(first.trim())
  return isTitle && tops.length > 1 && tops.every(({ kind }) => kind === 'item') ? place : -1
}

/** The drawing forgets the list of a section when a title follows inside of that section. */
const hasMixed = (nodes: readonly Node[]): boolean =>
  nodes.some(({ kind, level }, at) => {
    const before = nodes[at - 1]
    return kind === 'title' && before?.kind === 'item' && before.level - before.now / 2 <= level
  })

/** The whole may still stand in the block in which it came. */
function unwrapped(text: string): string {
  const lines = text.trimEnd().split('\n')
  const first = lines.findIndex((line) => line.trim())
  if (first < 0 || !FENCE.test(lines[first]!)) return text
  return lines.slice(first + 1, FENCE.test(lines.at(-1)!) ? -1 : undefined).join('\n')
}

export function evenOutline(text: string): string {
  const lines = readLines(unwrapped(text).split('\n'))
  const nodes = lines.filter(isNode)
  const tops = connect(nodes)
  if (!tops.length) return text
  const title = titlePlace(lines, tops)
  settleNumbers(tops)
  if (hasMixed(nodes)) return nodes.map(({ level, text }) => `${'  '.repeat(level - 1)}- ${text}`).join('\n')
  return lines
    .map((line, at) => {
      if (!isNode(line)) return at === title ? `# ${line.trim()}` : line
      const { kind, level, now, text } = line
      return kind === 'title' ? `${'#'.repeat(Math.min(level, 6))} ${text}` : `${' '.repeat(now)}- ${text}`
    })
    .join('\n')
}

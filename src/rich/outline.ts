/** Repairs the outlines that models write, and turns a parsed one into the nodes of a mind map. */
import { outlineFromJson } from '../../common/knowledge/jsonOutline'
import { chineseNumeral } from '../../common/text/numerals'
import { evenOutline } from './evenOutline'
import { startsWithDigit, startsWithNumeral, withoutListNumbers } from './listNumbers'
import { markdownToPlain } from './plainText'

const TREE_GLYPHS = /[├└┌╰╭]/
const MIN_COMMON_PREFIX = 8
const DEGENERATE_RUN_RULES = [
  { tail: 3, minRun: 6 },
  { tail: 7, minRun: 12 },
]
const MIN_RUN = Math.min(...DEGENERATE_RUN_RULES.map(({ minRun }) => minRun))
const MAX_TAIL = Math.max(...DEGENERATE_RUN_RULES.map(({ tail }) => tail))
const KEEP_RUN_HEAD = 2
const IDENTICAL_RUN_MIN = 8

/** A node as the Markdown outline transformer answers it; the content is HTML. */
export interface OutlineTree {
  content: string
  children?: OutlineTree[]
}

/** A node as the mind-map drawing takes it. */
export interface MindNode {
  id: string
  topic: string
  children?: MindNode[]
}

const treeGlyphColumn = (line: string): number => line.search(TREE_GLYPHS)

/** The longest shared beginning, never ending inside a character. */
export function commonPrefix(texts: string[]): string {
  if (!texts.length) return ''
  const [first, ...others] = texts.map((text) => Array.from(text))
  let length = first!.length
  for (const other of others) {
    let shared = 0
    while (shared < length && first![shared] === other[shared]) shared++
    length = shared
  }
  return first!.slice(0, length).join('')
}

const listLine = (depth: number, text: string) => `${'  '.repeat(depth)}- ${text}`

function drawnTreeToOutline(text: string): string {
  const lines = text
    .split('\n')
    .map((line) => {
      const indent = treeGlyphColumn(line)
      const words =
        indent < 0
          ? line.trim().replace(/^[-*+]\s+/, '')
          : line
              .trim()
              .replace(/^[│├└┌╰╭─\s]+/, '')
              .replace(/^[-–—>•·*\s]+/, '')
      return { indent, words: words.trim() }
    })
    .filter(({ words }) => words)
  const indents = [...new Set(lines.map(({ indent }) => indent).filter((indent) => indent >= 0))]
  indents.sort((a, b) => a - b)
  const title = lines.find(({ indent }) => indent < 0)
  const depths = lines.map((line) =>
    line === title ? 0 : line.indent < 0 ? 1 : indents.indexOf(line.indent) + 1,
  )
  const top = depths.reduce((least, depth) => Math.min(least, depth), Infinity)
  return lines.map(({ words }, index) => listLine(depths[index]! - top, words)).join('\n')
}

/** A Markdown list of an outline that may have come as a JSON array or as a drawn tree. */
export function normalizeOutline(text: string): string {
  const unified = text.replace(/\r\n?/g, '\n').replaceAll('\t', '  ')
  // A Markdown text may begin with a bracket too.
  const outline = /^\s*[[{]\s*["'“[{]/.test(unified) && outlineFromJson(unified)
  if (outline) return outline
  return (treeGlyphColumn(unified) >= 0 && drawnTreeToOutline(unified)) || evenOutline(unified)
}

interface OutlineLine {
  /** Only lines of the same indent and kind can repeat each other. */
  key: string
  /** Characters, not UTF-16 units. */
  body: string[]
}

function parseLine(line: string): OutlineLine | undefined {
  const match = /^(\s*)([-*+]|#{1,6})\s+(.*)$/s.exec(line)
  if (!match) return undefined
  const [, indent, mark, body] = match as unknown as [string, string, string, string]
  const width = indent.replaceAll('\t', '  ').length
  return { key: `${width}${mark[0] === '#' ? `h${mark.length}` : 'l'}`, body: Array.from(body.trimEnd()) }
}

function sharedLength(a: string[], b: string[]): number {
  let shared = 0
  while (shared < a.length && a[shared] === b[shared]) shared++
  return shared
}

/**
 * How many lines from `start` on differ in a short tail only, where that makes them a model's loop; else 0.
 * `withLast` says how much of its beginning each line shares with the one before it.
 */
function degenerateRun(group: OutlineLine[], withLast: number[], start: number): number {
  let shared = group[start]!.body.length
  let longest = shared
  let next = start + 1
  for (; next < group.length; next++) {
    const prefix = Math.min(shared, withLast[next]!)
    if (prefix < MIN_COMMON_PREFIX) break
    // A line that is too long ends the run and still counts in its tail.
    longest = Math.max(longest, group[next]!.body.length)
    if (longest - prefix > MAX_TAIL) break
    shared = prefix
  }
  const run = next - start
  const tail = longest - shared
  const degenerate =
    run >= MIN_RUN && DEGENERATE_RUN_RULES.some((rule) => run >= rule.minRun && tail <= rule.tail)
  return degenerate ? run : 0
}

/** Takes out the lines that a model repeated in a loop, and says how many they were. */
export function trimDegenerateOutline(text: string): { text: string; dropped: number } {
  const lines = text.split('\n')
  const parsed = lines.map(parseLine)
  const drop = new Set<number>()
  const mark = (from: number, to: number) => {
    for (let line = from; line < to; line++) drop.add(line)
  }
  for (let start = 0, end: number; start < lines.length; start = end) {
    end = start + 1
    const key = parsed[start]?.key
    if (key === undefined) continue
    while (parsed[end]?.key === key) end++
    const group = parsed.slice(start, end) as OutlineLine[]
    const withLast = group.map(({ body }, line) => (line ? sharedLength(group[line - 1]!.body, body) : 0))
    let same = 0
    let marked = 0
    for (let line = 0; line < group.length; line++) {
      // What begins with a repeated line ends where the run of the first one does.
      if (line === same) {
        const runEnd = line + degenerateRun(group, withLast, line)
        mark(start + Math.max(line + KEEP_RUN_HEAD, marked), start + runEnd)
        marked = Math.max(marked, runEnd)
      }
      if (group[line]!.body.join('') === group[line + 1]?.body.join('')) continue
      if (line + 1 - same >= IDENTICAL_RUN_MIN) mark(start + same + 1, start + line + 1)
      same = line + 1
    }
  }
  if (!drop.size) return { text, dropped: 0 }
  return { text: lines.filter((_, line) => !drop.has(line)).join('\n'), dropped: drop.size }
}

export const countNodes = (tree: OutlineTree): number =>
  (tree.children ?? []).reduce((sum, child) => sum + countNodes(child), 1)

export const countLeaves = (tree: OutlineTree): number =>
  tree.children?.length ? tree.children.reduce((sum, child) => sum + countLeaves(child), 0) : 1

/** The numbers that a Chinese outline carries: 一、 on the first level and 1、 on the second. */
function numbered(topic: string, depth: number, index: number): string {
  if (index < 0) return topic
  if (depth === 1 && !startsWithNumeral(topic)) return `${chineseNumeral(index + 1)}、${topic}`
  if (depth === 2 && !startsWithDigit(topic) && !startsWithNumeral(topic)) return `${index + 1}、${topic}`
  return topic
}

/** The nodes of a subtree with the ids n1, n2, … in reading order. */
export function toMindNodes(
  node: OutlineTree,
  counter = { value: 0 },
  depth = 0,
  index = -1,
  noNumbering = false,
  text = markdownToPlain(node.content),
): MindNode {
  const topic = noNumbering ? text : numbered(text, depth, index)
  const id = `n${++counter.value}`
  if (!node.children?.length) return { id, topic }
  const texts = node.children.map(({ content }) => markdownToPlain(content))
  // Where the map writes numbers, those of the model would double them.
  const own = noNumbering || depth > 1 ? texts : withoutListNumbers(texts)
  const children = node.children.map((child, place) =>
    toMindNodes(child, counter, depth + 1, place, noNumbering, own[place]),
  )
  return { id, topic, children }
}

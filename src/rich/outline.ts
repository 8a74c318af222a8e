/** Repairs the outlines that models write, and turns a parsed one into the nodes of a mind map. */
import { outlineFromJson } from '../../common/knowledge/jsonOutline'
import { OUTLINE_SETTINGS } from '../../common/knowledge/outline'
import { anyValue, chineseNumeral } from '../../common/text/numerals'
import { evenOutline } from './evenOutline'
import { startsWithDigit, startsWithNumeral, withoutListNumbers } from './listNumbers'
import { markdownToPlain } from './plainText'

const TREE_GLYPHS = /[├└┌╰╭]/
const MIN_COMMON_PREFIX = 8
const ALIKE_RUN_MIN = 6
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
  const unified = text
    .replace(/\r\n?/g, '\n')
    .replace(/[\t\u2028\u2029]/g, '  ')
    .replace(OUTLINE_SETTINGS, '')
  // A Markdown text may begin with a bracket too.
  const outline = /^\s*[[{]\s*["'“[{]/.test(unified) && outlineFromJson(unified)
  if (outline) return outline
  return (treeGlyphColumn(unified) >= 0 && drawnTreeToOutline(unified)) || evenOutline(unified)
}

interface OutlineLine {
  /** Only lines of the same indent and kind can repeat each other. */
  same: string
  /** Equal for lines that only count on: 勾股定理的应用题型 1, 2, 3. Those that differ in a word are branches of their own. */
  alike: string
  numbers: number[]
}

const NUMBER = /[\d零〇一二两三四五六七八九十百①-⒇]+|(?<![A-Za-z])[A-Za-z](?![A-Za-z])/g

function parseLine(line: string): OutlineLine | undefined {
  const match = /^(\s*)([-*+]|#{1,6})\s+(.*)$/s.exec(line)
  if (!match) return undefined
  const [, indent, mark, body] = match as unknown as [string, string, string, string]
  const width = indent.replaceAll('\t', '  ').length
  const key = `${width}${mark[0] === '#' ? `h${mark.length}` : 'l'} `
  const signs = Array.from(body.trimEnd())
  const start = signs.slice(0, MIN_COMMON_PREFIX).join('')
  const rest = signs.slice(MIN_COMMON_PREFIX).join('').replace(NUMBER, '#')
  return {
    same: key + signs.join(''),
    alike: signs.length < MIN_COMMON_PREFIX ? '' : key + start + rest,
    numbers: (body.match(NUMBER) ?? []).map(anyValue),
  }
}

/** Whether most numbers follow the one above. The years of an age, its events and the primes tell something. */
function countsOn(lines: readonly OutlineLine[]): boolean {
  const following = lines.slice(1)
  return lines[0]!.numbers.every((_, place) => {
    const steps = following.map(({ numbers }, at) => numbers[place]! - lines[at]!.numbers[place]!)
    return steps.filter((step) => step === 0 || step === 1).length >= steps.length / 2
  })
}

/** Takes out the lines that a model repeated in a loop, and says how many they were. */
export function trimDegenerateOutline(text: string): { text: string; dropped: number } {
  const lines = text.split('\n')
  const parsed = lines.map(parseLine)
  const drop = new Set<number>()
  const dropRuns = (by: 'same' | 'alike', minRun: number, kept: number) => {
    for (let start = 0, end: number; start < lines.length; start = end) {
      end = start + 1
      const first = parsed[start]?.[by]
      if (!first) continue
      while (parsed[end]?.[by] === first) end++
      if (end - start < minRun || !countsOn(parsed.slice(start, end) as OutlineLine[])) continue
      for (let line = start + kept; line < end; line++) drop.add(line)
    }
  }
  dropRuns('alike', ALIKE_RUN_MIN, KEEP_RUN_HEAD)
  dropRuns('same', IDENTICAL_RUN_MIN, 1)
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

/** Reads the structure of an outline literally, for indexes that no model has to write. */
import { markdownToPlain } from '../rich/plainText'

interface OutlineLine {
  kind: 'heading' | 'item'
  /** From 1. */
  level: number
  text: string
  /** The texts that it stands under, outermost first. */
  path: string[]
}

export interface OutlineNode {
  text: string
  children: OutlineNode[]
}

const HEADING = /^\s*(#{1,6})\s+(\S.*)$/
const ITEM = /^(\s*)(?:[-*+]|\d+[.)])\s+(\S.*)$/

export function parseOutlineLines(text: string): OutlineLine[] {
  const lines: OutlineLine[] = []
  /** The open text of each level. */
  const open: string[] = []
  let heading = 0
  /** The blanks of the open items: models indent by as many as they like. */
  let indents: number[] = []
  const add = (kind: OutlineLine['kind'], level: number, text: string) => {
    lines.push({ kind, level, text, path: open.slice(1, level).filter(Boolean) })
    open.length = Math.min(open.length, level)
    open[level] = text
  }
  for (const raw of text.split(/\r?\n/)) {
    const line = raw.trimEnd()
    if (/^\s*```/.test(line)) continue
    const [, marks, title] = HEADING.exec(line) ?? []
    if (marks && title) {
      heading = marks.length
      indents = []
      add('heading', heading, title)
      continue
    }
    const [, indent, words] = ITEM.exec(line) ?? []
    if (words === undefined) continue
    const width = indent!.replaceAll('\t', '  ').length
    while (indents.length && indents.at(-1)! >= width) indents.pop()
    add('item', Math.max(heading, 1) + indents.push(width), words)
  }
  return lines
}

/** The upper `depth` levels of an outline as a tree. */
export function outlineTree(text: string, depth = 3): { root: string; children: OutlineNode[] } {
  const lines = parseOutlineLines(text)
  const top = lines.reduce((least, { level }) => Math.min(least, level), Infinity)
  const deepest = top + Math.max(depth, 1) - 1
  let at = 0
  const collect = (level: number): OutlineNode[] => {
    const nodes: OutlineNode[] = []
    while (at < lines.length && lines[at]!.level >= level) {
      const line = lines[at++]!
      if (line.level > level) continue
      const node = { text: markdownToPlain(line.text), children: level < deepest ? collect(level + 1) : [] }
      if (node.text) nodes.push(node)
    }
    return nodes
  }
  const nodes = collect(top)
  const [first] = nodes
  if (!first) return { root: '', children: [] }
  return { root: first.text, children: nodes.length > 1 ? nodes : first.children }
}

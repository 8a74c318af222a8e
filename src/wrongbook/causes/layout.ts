/** Where the boxes of the map of causes stand: the question, what it tests, the usual pitfalls, the causes. */
import type { WrongItem } from '../../../common/records/study'
import { fallbackCauseGraph, storedCauseGraph, type CauseGraph } from './readCauses'

export type CauseKind = 'stem' | 'kp' | 'pit' | 'cause'

/** The left edge and the width of each kind's column. */
const CAUSE_COLUMNS: Record<CauseKind, { x: number; w: number }> = {
  stem: { x: 20, w: 210 },
  kp: { x: 288, w: 202 },
  pit: { x: 548, w: 202 },
  cause: { x: 808, w: 210 },
}
export const CAUSE_FONT_PX = 13.5
const CAUSE_TEXT_INSET = 12
const CAUSE_TEXT_PAD_Y = 9
const CAUSE_LINE_HEIGHT = 19
/** For a fraction, or a reaction with its condition over the arrow. */
const CAUSE_TALL_LINE = 28
const TALL = /(?:->|<-|<=>)\s*\[|\\(?:[dt]?frac|x[a-z]*arrow|overset|underset|stackrel|sum|int)(?![a-z])/
const CAUSE_MARGIN = 18
const CAUSE_SIBLING_GAP = 12
const CAUSE_MAX_CAUSES = 26

interface Node {
  kind: CauseKind
  text: string
  lines: string[]
  lineHeight: number
  children: Node[]
}

export interface CauseBox {
  id: string
  kind: CauseKind
  /** The whole text, for the boxes whose formulas are typeset. */
  text: string
  lines: string[]
  lineHeight: number
  x: number
  y: number
  w: number
  h: number
}

export interface CauseEdge {
  id: string
  kind: CauseKind
  x1: number
  y1: number
  x2: number
  y2: number
  /** The control points of the curve lie at the heights of its ends. */
  cx1: number
  cx2: number
}

export interface CauseMap {
  w: number
  h: number
  boxes: CauseBox[]
  edges: CauseEdge[]
  counts: Record<CauseKind, number>
}

const widthOf = (character: string) =>
  character.codePointAt(0)! <= 0xff ? CAUSE_FONT_PX * 0.55 : CAUSE_FONT_PX

/** Estimates the widths, so that the map needs no measuring on the screen. */
export function wrapBoxText(text: string, width: number, most = 4): string[] {
  const room = Math.max(4, width - 2 * CAUSE_TEXT_INSET)
  const lines = ['']
  let used = 0
  for (const character of text) {
    const wide = widthOf(character)
    if (used > 0 && used + wide > room) {
      if (lines.length === most) {
        const last = Array.from(lines.pop()!)
        return [...lines, `${last.slice(0, -1).join('')}…`]
      }
      lines.push('')
      used = 0
    }
    lines[lines.length - 1] += character
    used += wide
  }
  return lines
}

const boxHeight = ({ lines, lineHeight }: Pick<Node, 'lines' | 'lineHeight'>): number =>
  Math.max(34, lines.length * lineHeight + 2 * CAUSE_TEXT_PAD_Y)

function node(kind: CauseKind, text: string, children: Node[] = []): Node {
  const lines = wrapBoxText(text, CAUSE_COLUMNS[kind].w, kind === 'stem' ? 5 : 3)
  return { kind, text, lines, lineHeight: TALL.test(text) ? CAUSE_TALL_LINE : CAUSE_LINE_HEIGHT, children }
}

function treeOf(item: Pick<WrongItem, 'question' | 'questionText'>, graph: readonly CauseGraph[]): Node {
  let left = CAUSE_MAX_CAUSES
  const causeNodes = (texts: readonly string[]) => {
    const taken = texts.slice(0, Math.min(3, left))
    left -= taken.length
    return taken.map((text) => node('cause', text))
  }
  const points: Node[] = []
  for (const { kp, pits, causes } of graph.slice(0, 4)) {
    if (left === 0) break
    const pitNodes = pits
      .slice(0, 3)
      .map((pit) => node('pit', pit.name, causeNodes(pit.causes)))
      .filter(({ text, children }) => text || children.length > 0)
    points.push(node('kp', kp, [...pitNodes, ...causeNodes(causes)]))
  }
  const stem = (item.questionText || item.question || '').trim() || '这道题'
  return node('stem', `${item.question || '题目'}：${stem}`, points)
}

/** The height that a node takes with everything that hangs on it. */
function bandOf(node: Node): number {
  const bands = node.children.reduce(
    (sum, child) => sum + bandOf(child) + CAUSE_SIBLING_GAP,
    -CAUSE_SIBLING_GAP,
  )
  return Math.max(boxHeight(node), bands)
}

/** The map of `graph`, else of the one stored with the item, else of what its marking says in words. */
export function buildCauseGraph(
  item: Pick<WrongItem, 'question' | 'questionText' | 'knowledgePoint' | 'reason' | 'graph'> &
    Partial<Pick<WrongItem, 'diagnosis'>>,
  graph: readonly CauseGraph[] = [],
): CauseMap {
  const ways = [graph, storedCauseGraph(item), fallbackCauseGraph(item)]
  const root = treeOf(item, ways.find(({ length }) => length > 0) ?? [])
  const boxes: CauseBox[] = []
  const edges: CauseEdge[] = []
  const counts = { stem: 0, kp: 0, pit: 0, cause: 0 }

  const place = (node: Node, top: number): CauseBox => {
    const { kind, text, lines, lineHeight, children } = node
    const h = boxHeight(node)
    const y = top + (bandOf(node) - h) / 2
    const box = { id: `${kind}-${boxes.length}`, kind, text, lines, lineHeight, ...CAUSE_COLUMNS[kind], y, h }
    boxes.push(box)
    counts[kind]++
    let at = top
    for (const child of children) {
      edges.push(edgeBetween(box, place(child, at)))
      at += bandOf(child) + CAUSE_SIBLING_GAP
    }
    return box
  }
  place(root, CAUSE_MARGIN)
  const { x, w } = CAUSE_COLUMNS.cause
  return { w: x + w + 20, h: Math.max(220, bandOf(root) + 2 * CAUSE_MARGIN), boxes, edges, counts }
}

function edgeBetween(from: CauseBox, to: CauseBox): CauseEdge {
  const [x1, x2] = [from.x + from.w, to.x]
  const bend = Math.max(24, (x2 - x1) * 0.5)
  return {
    id: `${from.id}->${to.id}`,
    kind: to.kind,
    x1,
    y1: from.y + from.h / 2,
    x2,
    y2: to.y + to.h / 2,
    cx1: x1 + bend,
    cx2: x2 - bend,
  }
}

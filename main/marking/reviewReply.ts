import { findJson } from '../../common/replies/json'
import { judgementOf } from '../../common/replies/verdicts'
import { isRecord } from '../../common/settings/normalize'

/** Reads the re-check's reply. Models name its members freely and leave some out; none of this fails. */

/** One reason. */
const REASON_MAX = 120
/** Where an answer went wrong, or why: it has to name the step or digit at fault. */
const WHY_MAX = 240
/** A longer solution is a model that has run off. */
const SOLVE_MAX = 2400
/** Positions at and above this one can't be meant. */
const INDEX_LIMIT = 512

export interface ReviewReply {
  /** Whether each answer position is right, in the order of the service's answers; nothing where none was said. */
  blocks: (boolean | undefined)[]
  reasons: string[]
  wrongAt: string[]
  whyWrong: string[]
  /** The model's own solution with its line breaks. */
  solve: string
}

/** The reply to a question with so many `located` answers, or null when it holds no JSON. */
export function readReview(reply: string, located: number): ReviewReply | null {
  const value = findJson(reply)?.value
  const whole = isRecord(value) ? value : Array.isArray(value) ? { blocks: value } : undefined
  if (!whole) return null
  const entries = entriesOf(whole)
  const from = firstPosition(entries, located)
  const found: Record<string, unknown>[] = []
  for (const entry of entries) {
    const position = positionOf(entry)
    found[position === undefined ? found.length : position - from] = entry
  }
  const all = Array.from({ length: Math.max(found.length, located) }, (_, i) => found[i] ?? {})
  return {
    blocks: all.map(judgementOf),
    reasons: all.map((entry) => oneLine(entry.reason ?? entry.why ?? entry.note, REASON_MAX)),
    wrongAt: all.map((entry) => oneLine(entry.wrongAt ?? entry.where ?? entry.wrongWhere, WHY_MAX)),
    whyWrong: all.map((entry) =>
      oneLine(entry.whyWrong ?? entry.cause ?? entry.whyWrongText ?? entry.reasonWhy, WHY_MAX),
    ),
    solve: solveText(whole.solve ?? whole.solution ?? whole.steps ?? whole.process ?? whole.reasoning),
  }
}

/** One entry for each answer: a list, an object by position, or the reply itself for a single answer. */
function entriesOf(reply: Record<string, unknown>): Record<string, unknown>[] {
  const blocks = reply.blocks ?? reply.answers ?? reply.results ?? reply.items
  if (isRecord(blocks)) {
    if (blocks.correct !== undefined) return [blocks]
    return Object.entries(blocks).map(([i, entry]) => ({
      i,
      ...(isRecord(entry) ? entry : { correct: entry }),
    }))
  }
  if (!Array.isArray(blocks)) return reply.correct === undefined ? [] : [{ ...reply, i: 0 }]
  return blocks.map((entry: unknown) => (isRecord(entry) ? entry : { correct: entry }))
}

/** Asked to count from 0, models count from 1 as well; it shows when they reach a position too far. */
function firstPosition(entries: Record<string, unknown>[], located: number): 0 | 1 {
  const positions = entries.flatMap((entry) => positionOf(entry) ?? [])
  const count = located || entries.length
  return positions.length > 0 && Math.min(...positions) > 0 && Math.max(...positions) === count ? 1 : 0
}

function positionOf({ i, index, no }: Record<string, unknown>): number | undefined {
  const position = Number(i ?? index ?? no ?? undefined)
  return position >= 0 && position < INDEX_LIMIT ? Math.trunc(position) : undefined
}

function solveText(value: unknown): string {
  const lines: unknown = isRecord(value) ? Object.values(value) : value
  const text = Array.isArray(lines)
    ? lines.map((line: unknown) => plain(line) ?? JSON.stringify(line)).join('\n')
    : plain(lines)
  return (text ?? '').trim().slice(0, SOLVE_MAX)
}

function oneLine(value: unknown, max: number): string {
  return (plain(value) ?? '').replace(/\s+/g, ' ').trim().slice(0, max)
}

/** The text form of a simple value, empty for none; nothing for an object. */
function plain(value: unknown): string | undefined {
  return typeof value === 'object' && value !== null ? undefined : String(value ?? '')
}

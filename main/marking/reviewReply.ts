import { isRecord } from '../../common/settings/normalize'
import { doubleFormulaBackslashes } from '../analysis/reply'

/** Readers of the re-check's reply. Models name its members freely and leave some out; none of this fails. */

/** One reason. */
const REASON_MAX = 120
/** Where an answer went wrong, or why: it has to name the step or digit at fault. */
const WHY_MAX = 240
/** A longer solution is a model that has run off. */
const SOLVE_MAX = 2400
/** Positions at and above this one can't be meant. */
const INDEX_LIMIT = 512

/** The object from the first to the last brace, since a solution may hold braces of its own. */
export function extractJson(text: string): Record<string, unknown> | null {
  const object = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1)
  try {
    const value: unknown = JSON.parse(doubleFormulaBackslashes(object))
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

export interface ReviewBlocks {
  /** Whether each answer position is right, in the order of the service's answers. */
  blocks: boolean[]
  reasons: string[]
  wrongAt: string[]
  whyWrong: string[]
}

/** The verdicts by position, at least `located` of them; a position that was left out counts as right. */
export function reviewBlocks(reported: unknown, located = 0): ReviewBlocks {
  const found: { correct: boolean; reason: string; where: string; why: string }[] = []
  for (const entry of Array.isArray(reported) ? (reported as unknown[]) : []) {
    if (typeof entry !== 'object' || entry === null) continue
    const block = entry as Record<string, unknown>
    found[positionOf(block.i) ?? found.length] = {
      correct: block.correct === true,
      reason: oneLine(block.reason ?? block.why ?? block.note, REASON_MAX),
      where: oneLine(block.wrongAt ?? block.where ?? block.wrongWhere, WHY_MAX),
      why: oneLine(block.whyWrong ?? block.cause ?? block.whyWrongText ?? block.reasonWhy, WHY_MAX),
    }
  }
  const all = Array.from({ length: Math.max(found.length, located) }, (_, i) => found[i])
  return {
    blocks: all.map((block) => block?.correct ?? true),
    reasons: all.map((block) => block?.reason ?? ''),
    wrongAt: all.map((block) => block?.where ?? ''),
    whyWrong: all.map((block) => block?.why ?? ''),
  }
}

function positionOf(i: unknown): number | undefined {
  const position = Number(i)
  return position >= 0 && position < INDEX_LIMIT ? Math.trunc(position) : undefined
}

/** The model's own solution with its line breaks; empty when there is none. */
export function reviewSolve(reply: unknown): { solve: string } {
  if (!isRecord(reply)) return { solve: '' }
  const { solve, solution, steps, process, reasoning } = reply
  return { solve: solveText(solve ?? solution ?? steps ?? process ?? reasoning) }
}

function solveText(value: unknown): string {
  const text = Array.isArray(value)
    ? value.map((line: unknown) => plain(line) ?? JSON.stringify(line)).join('\n')
    : plain(value)
  return (text ?? '').trim().slice(0, SOLVE_MAX)
}

function oneLine(value: unknown, max: number): string {
  return (plain(value) ?? '').replace(/\s+/g, ' ').trim().slice(0, max)
}

/** The text form of a simple value, empty for none; nothing for an object. */
function plain(value: unknown): string | undefined {
  return typeof value === 'object' && value !== null ? undefined : String(value ?? '')
}

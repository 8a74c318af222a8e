import { findJson } from '../../common/replies/json'
import { memberOf, rowsWith, type MemberName, type Members } from '../../common/replies/members'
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
  /**
   * Whether each answer position is right, in the order of the service's answers; nothing where none was said, and null
   * where the picture can't tell.
   */
  blocks: (boolean | null | undefined)[]
  reasons: string[]
  wrongAt: string[]
  whyWrong: string[]
  /** The model's own solution with its line breaks. */
  solve: string
}

/** The reply to a question with so many `located` answers, or null when it holds no JSON. */
export function readReview(reply: string, located: number): ReviewReply | null {
  const value = findJson(reply)?.value
  if (typeof value !== 'object' || !value) return null
  const [whole = {}] = [...rowsWith(value, 'blocks'), ...rowsWith(value, 'solve')]
  const entries = entriesOf(memberOf(whole, 'blocks')) ?? rowsWith(value, 'correct')
  const from = firstPosition(entries, located)
  const found: Members[] = []
  for (const entry of entries) {
    const position = positionOf(entry)
    found[position === undefined ? found.length : position - from] = entry
  }
  const all = Array.from({ length: Math.max(found.length, located) }, (_, i) => found[i] ?? {})
  const said = (name: MemberName, max: number) => all.map((entry) => oneLine(memberOf(entry, name), max))
  return {
    blocks: all.map((entry) => (entry.correct === null ? null : judgementOf(entry))),
    reasons: said('reason', REASON_MAX),
    wrongAt: said('wrongAt', WHY_MAX),
    whyWrong: said('whyWrong', WHY_MAX),
    solve: solveText(memberOf(whole, 'solve')),
  }
}

/** One entry for each answer of a list or of an object by position; nothing when there is neither. */
function entriesOf(blocks: unknown): Members[] | undefined {
  if (typeof blocks !== 'object' || !blocks) return undefined
  if (isRecord(blocks) && judgementOf(blocks) !== undefined) return [blocks]
  return Object.entries(blocks).map(([i, entry]) =>
    isRecord(entry) ? { i, ...entry } : { i, correct: entry },
  )
}

/** Asked to count from 0, models count from 1 as well; it shows when they reach a position too far. */
function firstPosition(entries: Members[], located: number): 0 | 1 {
  const positions = entries.flatMap((entry) => positionOf(entry) ?? [])
  const count = located || entries.length
  return positions.length > 0 && Math.min(...positions) > 0 && Math.max(...positions) === count ? 1 : 0
}

function positionOf(entry: Members): number | undefined {
  const position = Number(memberOf(entry, 'i') ?? undefined)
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

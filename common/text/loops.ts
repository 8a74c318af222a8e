/**
 * A model sometimes gets stuck and copies the same few lines until its output limit stops it. These rules find
 * such a looping tail and cut the reply back to the first copy. Whenever the evidence isn't clear the text stays
 * as it is: a wrong cut loses content for good, a missed loop costs a few needless lines.
 */
import type { ChatMessage } from '../records/conversation'

/** Longest repeated block, in lines. */
const DEGEN_MAX_PERIOD = 6
const DEGEN_MIN_REPS = 3
/** Fewest lines that all copies cover together. */
const DEGEN_MIN_LINES = 6
/** Fewest normalised characters in the different lines of one copy, below which many lines are needed. */
const DEGEN_MIN_BLOCK_CHARS = 24
/** Twenty answers to sums may all get the same ✅ 正确. */
const DEGEN_MIN_SHORT_LINES = 60
const DEGEN_TAIL_LINES = 160
/** A streaming reply is cut short only when this many lines could go. */
const DEGEN_LIVE_DROP_LINES = 10
/** Growth of a streaming reply between two tests. */
export const DEGEN_CHECK_EVERY_CHARS = 160

/** Below this length neither a common beginning nor a last line says anything. */
const MIN_TELLING_CHARS = 10
const TRAILING_MARKS = '。．.、,，;；:：!！?？~～…—－-'

interface TailLoop {
  period: number
  reps: number
  /** Index of the first line of the earliest copy counted. */
  start: number
}

export interface TrimResult {
  text: string
  /** Number of lines removed; 0 when nothing was cut. */
  dropped: number
  /** Index of the first removed line. */
  from: number
  period: number
  reps: number
}

const untouched = (text: string): TrimResult => ({ text, dropped: 0, from: 0, period: 0, reps: 0 })

/** Reduces a line to its content: copies differ in list marks, emphasis, blanks and final punctuation. */
export function normalizeDegenerateLine(line: string | null | undefined): string {
  const content = (line ?? '')
    .trim()
    .replace(/^>+\s*/, '')
    .replace(/^#{1,6}\s*/, '')
    .replace(/^(?:[-*+•·‣▪]|\d+[.、)）])\s*/, '')
    .replace(/[*_`\s]/g, '')
  // Not a pattern: on a long run of marks inside a line it would take quadratic time.
  let end = content.length
  while (end > 0 && TRAILING_MARKS.includes(content[end - 1]!)) end--
  return content.slice(0, end)
}

function sameDegenLine(a: string, b: string): boolean {
  if (!a || !b) return false
  if (a === b) return true
  // The output limit may have cut the last line in the middle.
  return Math.min(a.length, b.length) >= MIN_TELLING_CHARS && (a.startsWith(b) || b.startsWith(a))
}

/** The longest run of copies at the end of the first `count` normalised lines; of equal runs, the shortest block. */
function detectTailLoop(lines: string[], count: number): TailLoop | null {
  if (count < DEGEN_MIN_LINES) return null
  const window = Math.max(0, count - DEGEN_TAIL_LINES)
  const matches = (a: string, b: string) => (!a && !b) || sameDegenLine(a, b)
  let best: TailLoop | null = null
  for (let period = 1; period <= DEGEN_MAX_PERIOD && count - 3 * period >= window; period++) {
    const block = lines.slice(count - period, count)
    const isCopy = (from: number) => block.every((line, i) => matches(lines[from + i]!, line))
    const most = Math.floor((count - window) / period)
    let reps = 1
    while (reps < most && isCopy(count - (reps + 1) * period)) reps++

    const total = period * reps
    const others = block.filter((line, at) => !block.slice(0, at).some((one) => sameDegenLine(one, line)))
    const chars = others.join('').length
    const least = chars < DEGEN_MIN_BLOCK_CHARS ? DEGEN_MIN_SHORT_LINES : DEGEN_MIN_LINES
    if (reps < DEGEN_MIN_REPS || total < least || !chars) continue
    if (!best || total > best.period * best.reps) best = { period, reps, start: count - total }
  }
  return best
}

export function trimDegenerateReply(text: string | null | undefined): TrimResult {
  if (!text) return untouched('')
  const raw = text.split('\n')
  if (raw.length < DEGEN_MIN_LINES) return untouched(text)
  // Only the tail is compared, and a reply that still arrives is tested hundreds of times.
  const tail = raw.length - DEGEN_TAIL_LINES - 1
  const lines = raw.map((line, at) => (at < tail ? '' : normalizeDegenerateLine(line)))
  // An unfinished last line would throw every copy out of alignment.
  const fragment = lines.at(-1)!.length < MIN_TELLING_CHARS
  const loop =
    detectTailLoop(lines, lines.length) ?? (fragment ? detectTailLoop(lines, lines.length - 1) : null)
  if (!loop) return untouched(text)

  const from = loop.start + loop.period
  // Dropping one end of a code fence would turn the rest of the reply into code.
  if (raw.slice(from).some((line) => /^\s*(?:```|~~~)/.test(line))) return untouched(text)
  return {
    text: raw.slice(0, from).join('\n').trimEnd(),
    dropped: raw.length - from,
    from,
    period: loop.period,
    reps: loop.reps,
  }
}

/** Tests a reply that is still streaming; a false hit would end a sound answer, so it takes more lines. */
export function degenerateLiveHit(text: string): TrimResult | null {
  const trimmed = trimDegenerateReply(text)
  return trimmed.dropped >= DEGEN_LIVE_DROP_LINES ? trimmed : null
}

/** Trims stored replies in place, since a looping reply given back as context teaches the model to loop again. */
export function healDegenerateReplies(messages: unknown): { healed: number; droppedLines: number } {
  const result = { healed: 0, droppedLines: 0 }
  if (!Array.isArray(messages)) return result
  for (const message of messages as (ChatMessage | null | undefined)[]) {
    if (message?.role !== 'ai' || typeof message.text !== 'string') continue
    const { text, dropped } = trimDegenerateReply(message.text)
    if (dropped === 0) continue
    message.text = text
    message.looped = true
    result.healed++
    result.droppedLines += dropped
  }
  return result
}

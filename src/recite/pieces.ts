/** A text cut into what is shown, what is covered and the core words, so that no formula is ever cut. */
import type { HintSpan } from '../../common/records/assignment'
import { splitMath } from '../formulas/math'
import { clauseSpans, isMaskedClause, type MaskMode, type Span } from './clauses'
import { reciteLines, type ReciteLine } from './lines'

interface Marks {
  /** The covered block that it belongs to; a block may run over several lines. */
  cover?: number
  /** The core word that it is, by its place in the list, and all that is shown for it. */
  core?: Span & { index: number }
}
export type Piece = Marks & { text: string }

function formulaSpans(text: string): Span[] {
  let s = 0
  return splitMath(text).flatMap(({ math, text: { length }, display }) => {
    const span = { s, e: s + length + (math ? (display ? 4 : 2) : 0) }
    s = span.e
    return math ? [span] : []
  })
}

type Formulas = readonly Span[]
const formulaAround = (at: number, formulas: Formulas) => formulas.find(({ s, e }) => s < at && at < e)

/** Cuts a text at the spans, which are in order; what lies between them gets the marks of `rest`. */
function cut(text: string, spans: readonly (Span & Marks)[], rest: (s: number) => Marks): Piece[] {
  const pieces: Piece[] = []
  let done = 0
  const fill = (to: number) => {
    if (to > done) pieces.push({ text: text.slice(done, to), ...rest(done) })
  }
  for (const { s, e, cover, core } of spans) {
    if (e <= done) continue
    fill(s)
    const from = Math.max(s, done)
    pieces.push({ text: text.slice(from, e), cover, core })
    done = e
  }
  fill(text.length)
  return pieces
}

/** A core word inside a formula stands for the whole of it. */
const coreSpans = (tokens: readonly HintSpan[], formulas: Formulas): (Span & Marks & { on: boolean })[] =>
  tokens.map((token, index) => {
    const s = formulaAround(token.s, formulas)?.s ?? token.s
    const e = formulaAround(token.e, formulas)?.e ?? token.e
    return { s, e, on: token.on !== false, core: { index, s, e } }
  })

/** Every core word, also those that the pupil struck out. */
export const editorPieces = (text: string, tokens: readonly HintSpan[]): Piece[] =>
  cut(text, coreSpans(tokens, formulaSpans(text)), () => ({}))

export function maskedPieces(text: string, tokens: readonly HintSpan[], mode: MaskMode): Piece[] {
  const formulas = formulaSpans(text)
  if (mode === 'word') {
    const shown = coreSpans(tokens, formulas).filter(({ on }) => on)
    return cut(text, shown, (cover) => ({ cover }))
  }
  // A formula with a comma belongs to the clause that it begins in.
  const end = (at: number) => formulaAround(at, formulas)?.e ?? at
  const covered = clauseSpans(text).flatMap(({ s, e }, cover) =>
    isMaskedClause(mode, cover) ? [{ s: end(s), e: end(e), cover }] : [],
  )
  return cut(text, covered, () => ({}))
}

/** The part of the pieces that lies between two offsets of their text. */
export function sliceTokens(pieces: readonly Piece[], from: number, to: number): Piece[] {
  const slice: Piece[] = []
  let s = 0
  for (const piece of pieces) {
    if (s >= to) break
    const text = piece.text.slice(Math.max(0, from - s), to - s)
    if (text) slice.push({ ...piece, text })
    s += piece.text.length
  }
  return slice
}

/** The lines of a text as they are laid out: a formula that is written over several of them makes them one. */
export function wholeLines(text: string, kinds?: readonly unknown[]): ReciteLine[] {
  const formulas = formulaSpans(text)
  const lines: ReciteLine[] = []
  for (const line of reciteLines(text, kinds)) {
    const last = lines.at(-1)
    if (last && formulaAround(last.e, formulas)) last.e = line.e
    else lines.push({ ...line })
  }
  return lines
}

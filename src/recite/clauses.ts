/** The text of a recitation and the clauses that it is learnt by. Offsets count UTF-16 code units. */
export type MaskMode = 'word' | 'odd' | 'even' | 'all'

export interface Span {
  s: number
  e: number
}

/** At most one empty line between two others, none around the text. */
export const normalizeReciteText = (text: string): string =>
  text
    .replace(/\r\n?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+/, '')
    .replace(/(?<!\n)\n+$/, '')

/** The full stop of an English sentence, as opposed to those of 3.5, of Mr. Li and of "decide v. 决定". */
const STOP = String.raw`(?<=[A-Za-z])(?<!\b(?:Mrs?|Ms|Dr|[A-HJ-Za-z]))\.(?=["'”’)]*(?:\s*$|\s+(?!\p{Script=Han})))|(?<=\b[ap]\.m|[a-z:] ?\d{1,4})\.(?=\s+[A-Z])`
/** 1,000,000 is one number. */
const COMMA = String.raw`[，,](?!(?<=\d,)\d{3}(?!\d))`
const END = `(?:[。！？!?…]|${STOP})`
/** What closes a clause goes with it; behind a comma a straight quotation mark opens the next one. */
const CLOSING = '[”’」』）)】》〉\\]，,；;。！？!?…]'
const MARK = `(?:${END}(?:${CLOSING}|["'](?![A-Za-z]))*|(?:${COMMA}|[；;])${CLOSING}*)`
/** 父母呼　应勿缓 has no other mark between its halves. */
const GAP = String.raw`(?<=\p{Script=Han}{3})\u3000+(?=\p{Script=Han}{3})`
/** A clause ends behind a mark, at a gap, or with its line. */
const CLAUSE_RE = new RegExp(String.raw`(?:(?!${MARK}|${GAP})[^\r\n])+${MARK}?|${MARK}|${GAP}`, 'gmu')

export function clauseSpans(text: string): Span[] {
  return [...text.matchAll(CLAUSE_RE)].flatMap(({ 0: piece, index }) => {
    const clause = piece.trim()
    const s = index + piece.length - piece.trimStart().length
    return clause ? [{ s, e: s + clause.length }] : []
  })
}

/** Whether a mode covers a clause; the 1st has the index 0. */
export const isMaskedClause = (mode: MaskMode, index: number): boolean =>
  mode === 'all' || (mode === 'odd' && index % 2 === 0) || (mode === 'even' && index % 2 === 1)

/** Finds the formulas in what models and text recognition write, with or without their dollar signs. */

interface MathSegment {
  math: boolean
  /** A formula without its dollar signs, or plain text. */
  text: string
  display: boolean
}

/** The source of `MATH_SEGMENT_RE`, for the scripts inside page frames, which can't import it. */
export const MATH_SEGMENT_PATTERN = String.raw`\$\$([\s\S]+?)\$\$|\$(?!\s)([^$\n]*?[^$\s])\$(?!\d)`
const MATH_SEGMENT_RE = new RegExp(MATH_SEGMENT_PATTERN, 'g')

export function splitMath(text: string): MathSegment[] {
  const segments: MathSegment[] = []
  const plain = (from: number, to?: number) => {
    const between = text.slice(from, to)
    if (between) segments.push({ math: false, text: between, display: false })
  }
  let end = 0
  for (const match of text.matchAll(MATH_SEGMENT_RE)) {
    plain(end, match.index)
    segments.push({ math: true, text: match[1] ?? match[2]!, display: match[1] !== undefined })
    end = match.index + match[0].length
  }
  plain(end)
  return segments.length ? segments : [{ math: false, text, display: false }]
}

const BARE_COMMANDS =
  'frac dfrac tfrac sqrt overrightarrow overleftarrow overline underline widehat widetilde bar hat vec dot ddot ' +
  'text textrm mathrm mathbf boldsymbol mathbb mathcal operatorname'
const BARE_WORD = String.raw`(?<![A-Za-z0-9_\\])(?:${BARE_COMMANDS.replaceAll(' ', '|')})(?=\s*[{[])`
const BARE_WORD_RE = new RegExp(BARE_WORD, 'g')
const LATEX_HINT_RE = new RegExp(
  String.raw`\\[A-Za-z]{2,}|\\[{}$&#_%]|[\^_]\{[^}]*\}|\^[A-Za-z0-9(]|_[A-Za-z0-9]|${BARE_WORD}`,
  'g',
)
const FORMULA_CHARACTER = /[A-Za-z0-9^{}_&+\-*/=<>()[\]|.,:;!?~'"]/

/** Fenced code up to an equal marker, or to the end while it is still being written; or code within a line. */
export const CODE_PATTERN =
  '(?<ticks>`{3,})[\\s\\S]*?(?:\\k<ticks>`*|(?![\\s\\S]))' +
  '|^ {0,3}(?<tildes>~{3,})[\\s\\S]*?(?:^ {0,3}\\k<tildes>~*|(?![\\s\\S]))' +
  '|`[^`\\n]+`'
const CODE_RE = new RegExp(CODE_PATTERN, 'gm')

/** The place of the brace that matches the one at `from`, on the same line; -1 without one. */
function matchingBrace(text: string, from: number): number {
  const step = text[from] === '{' ? 1 : -1
  let depth = 0
  for (let at = from; at >= 0 && at < text.length && text[at] !== '\n'; at += step) {
    if (text[at] === '{') depth += step
    else if (text[at] === '}') depth -= step
    if (depth === 0) return at
  }
  return -1
}

function growLeft(text: string, start: number): number {
  while (start > 0) {
    if (text[start - 1] === '}') {
      const opening = matchingBrace(text, start - 1)
      if (opening < 0) return start
      start = opening
    } else if (FORMULA_CHARACTER.test(text[start - 1]!)) start--
    else return start
  }
  return start
}

function growRight(text: string, end: number): number {
  while (end < text.length) {
    if (text[end] === '{') {
      const closing = matchingBrace(text, end)
      if (closing < 0) return end
      end = closing + 1
    } else if (text[end] === '\\') {
      const next = text[end + 1]
      if (next === undefined || /\s/.test(next)) return end
      end += 2
      if (/[A-Za-z]/.test(next)) while (/[A-Za-z]/.test(text[end] ?? '')) end++
    } else if (FORMULA_CHARACTER.test(text[end]!)) end++
    else return end
  }
  return end
}

function balanced(text: string, open: string, close: string): boolean {
  let depth = 0
  for (const character of text) {
    if (character === open) depth++
    else if (character === close && --depth < 0) return false
  }
  return depth === 0
}

function looksLikeFormula(candidate: string): boolean {
  if (candidate.length < 2 || /^[\^_]|[\^_]$/.test(candidate)) return false
  if (/[A-Za-z]:[\\/]/.test(candidate)) return false
  // An escaped dollar sign is a price; between dollar signs it would end the formula.
  if (candidate.includes('$')) return false
  if (!balanced(candidate, '(', ')') || !balanced(candidate, '{', '}')) return false
  let rest = candidate.replace(/\\[A-Za-z]+/g, ' ').replace(BARE_WORD_RE, ' ')
  for (let round = 0; round < 4; round++) {
    const fewer = rest.replace(/\{[^{}]*\}/g, ' ')
    if (fewer === rest) break
    rest = fewer
  }
  return !/[A-Za-z]{3}/.test(rest)
}

function wrapBareFormulas(text: string): string {
  const spans: { start: number; end: number }[] = []
  for (const { index, 0: hint } of text.matchAll(LATEX_HINT_RE)) {
    const last = spans.at(-1)
    // Without a brace to jump over, growing from inside a span ends at the same two places.
    if (last && index + hint.length <= last.end && !text.slice(last.start, last.end).includes('}')) continue
    spans.push({ start: growLeft(text, index), end: growRight(text, index + hint.length) })
  }
  spans.sort((a, b) => a.start - b.start)
  const merged: typeof spans = []
  for (const span of spans) {
    const last = merged.at(-1)
    if (last && span.start <= last.end) last.end = Math.max(last.end, span.end)
    else merged.push(span)
  }
  const out: string[] = []
  let done = 0
  for (const { start, end } of merged) {
    const formula = text.slice(start, end).replace(BARE_WORD_RE, '\\$&')
    out.push(text.slice(done, start), looksLikeFormula(formula) ? `$${formula}$` : text.slice(start, end))
    done = end
  }
  return out.join('') + text.slice(done)
}

/** Puts every recognisable formula between dollar signs; code and existing formulas stay as they are. */
export function autoWrapLatex(text: string | null | undefined): string {
  if (!text) return ''
  if (!/[\\^_${]/.test(text)) return text
  const kept: string[] = []
  const keep = (piece: string) => `\0${kept.push(piece) - 1}\0`
  const open = text
    .replaceAll('\0', '')
    .replace(CODE_RE, keep)
    .replace(MATH_SEGMENT_RE, keep)
    .replace(/(?<!\\)\\\[([\s\S]+?)\\\]/g, (_, tex: string) => keep(`$$${tex}$$`))
    .replace(/(?<!\\)\\\(([^\n]+?)\\\)(\d?)/g, (whole, tex: string, digit: string) => {
      if (!tex.trim()) return whole
      // A digit right behind a closing dollar sign would make it a price.
      return keep(`$${tex.trim()}$`) + (digit && `\u2060${digit}`)
    })
  let result = wrapBareFormulas(open)
  // A kept piece can hold places of earlier ones, such as code inside a formula.
  for (let index = kept.length - 1; index >= 0; index--) {
    result = result.split(`\0${index}\0`).join(kept[index])
  }
  return result
}

/** Finds the formulas in what models and text recognition write, with or without their dollar signs. */

interface MathSegment {
  math: boolean
  /** A formula without its dollar signs, or plain text. */
  text: string
  display: boolean
}

/**
 * A formula between single signs; "5$和6$" are prices. With blanks inside its signs it has to look like a formula:
 * "$ 5 或 $ 6" doesn't.
 */
const INLINE_MATH_PATTERN =
  String.raw`\$(?!(?<=\d\$)[一-鿿，。、；：,;+=-])((?!\s)[^$\n]*?[^$\s]|` +
  String.raw`(?=[^$\n]*(?:\\[A-Za-z%]|[\w)}][\^_](?!_)[\w{(]))[^$\n]*|` +
  String.raw`[ \t](?=[ -#%-~]*[\w)}'|!] \$)(?![^$\n]*[A-Za-z]{3})[^$\n]*[ \t])\$(?!\d)`

export const MATH_SEGMENT_PATTERN = String.raw`\$\$([\s\S]+?)\$\$|${INLINE_MATH_PATTERN}`
const MATH_SEGMENT_RE = new RegExp(MATH_SEGMENT_PATTERN, 'g')

/** Formulas between \\[ and \\], and between \\( and \\) on one line. None holds the beginning of another one. */
export const SQUARE_MATH_PATTERN = String.raw`(?<!\\)\\\[((?:(?!(?<!\\)\\\[)[\s\S])+?)\\\]`
export const ROUND_MATH_PATTERN = String.raw`(?<!\\)\\\(((?:(?!(?<!\\)\\\()[^\n])+?)\\\)`

/** What pages may write: whatever stands between double signs is a formula. */
export const PAGE_MATH_RE = new RegExp(
  String.raw`\$\$([^]+?)\$\$|${INLINE_MATH_PATTERN}|${SQUARE_MATH_PATTERN}|${ROUND_MATH_PATTERN}`,
  'g',
)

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
  String.raw`\\[A-Za-z]{2,}|\\[{}$&#_%]|[\^_](?=\{)|\^[A-Za-z0-9(]|(?<!_)_[A-Za-z0-9]|${BARE_WORD}`,
  'g',
)
const FORMULA_CHARACTER = /[A-Za-z0-9^{}_&+\-*/=<>()[\]|.,:;!?~'"]/

/** Fenced code up to an equal marker, or to the end while it is still being written; or code within a line. */
export const CODE_PATTERN =
  '(?<ticks>`{3,})[\\s\\S]*?(?:\\k<ticks>`*|(?![\\s\\S]))' +
  '|^ {0,3}(?<tildes>~{3,})[\\s\\S]*?(?:^ {0,3}\\k<tildes>~*|(?![\\s\\S]))' +
  '|`[^`\\n]+`'
const CODE_RE = new RegExp(CODE_PATTERN, 'gm')

/** The place of the matching brace on the same line, for each brace that has one. */
function matchingBraces(text: string): Map<number, number> {
  const pairs = new Map<number, number>()
  let open: number[] = []
  for (let at = 0; at < text.length; at++) {
    if (text[at] === '\n') open = []
    else if (text[at] === '{') open.push(at)
    else if (text[at] === '}' && open.length) {
      const opening = open.pop()!
      pairs.set(opening, at).set(at, opening)
    }
  }
  return pairs
}

/** For every place, how far a formula that holds it reaches to the left; worked out from the start on. */
function leftEnds(text: string, braces: Map<number, number>): Uint32Array {
  const ends = new Uint32Array(text.length + 1)
  for (let at = 1; at <= text.length; at++) {
    const before = text[at - 1]!
    const next = before === '}' ? braces.get(at - 1) : FORMULA_CHARACTER.test(before) ? at - 1 : undefined
    ends[at] = next === undefined ? at : ends[next]!
  }
  return ends
}

/** The same to the right, worked out from the end on. */
function rightEnds(text: string, braces: Map<number, number>): Uint32Array {
  const ends = new Uint32Array(text.length + 1).fill(text.length)
  /** Where the letters end that stand at the place. */
  let word = text.length
  for (let at = text.length - 1; at >= 0; at--) {
    const character = text[at]!
    const next = text[at + 1]
    let to: number | undefined
    if (character === '{') to = braces.has(at) ? braces.get(at)! + 1 : undefined
    else if (character === '\\') {
      if (next !== undefined && !/\s/.test(next)) to = /[A-Za-z]/.test(next) ? word : at + 2
    } else if (FORMULA_CHARACTER.test(character)) to = at + 1
    ends[at] = to === undefined ? at : ends[to]!
    if (!/[A-Za-z]/.test(character)) word = at
  }
  return ends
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
  // A face has powers of nothing: (^o^)
  if (/\(\^|\^\)/.test(candidate)) return false
  if (/[A-Za-z]:[\\/]/.test(candidate)) return false
  // An escaped dollar sign is a price; between dollar signs it would end the formula.
  if (candidate.includes('$')) return false
  // An environment whose end is still to come; a whole one has been taken before.
  if (/\\(?:begin|end)\{/.test(candidate)) return false
  if (!balanced(candidate, '(', ')') || !balanced(candidate, '{', '}')) return false
  let rest = candidate.replace(/\\[A-Za-z]+/g, ' ').replace(BARE_WORD_RE, ' ')
  for (let round = 0; round < 4; round++) {
    const fewer = rest.replace(/\{[^{}]*\}/g, ' ')
    if (fewer === rest) break
    rest = fewer
  }
  return !/[A-Za-z]{3}/.test(rest)
}

/** c_t and p_n only lack their vowel, while b_n, v_t and m_b are formulas. */
const WITHOUT_VOWEL = /^(?:[bcd]_[df-hjlp-tw-z]|[f-hjlmpr-tw]_[df-hj-np-tw-z])$/

/**
 * "c_t 猫" and "m_th_r" are words with letters to be filled in, T_T is a face. Another single letter below one is a
 * formula where its line has anything else of mathematics, or Chinese words, and no English word stands beside it.
 */
function isWordWithBlank(text: string, start: number, end: number): boolean {
  const [, word, base, index] =
    /^(?:\(?\d{1,2}[.)])?(([A-Za-z]+)_([A-Za-z]+)(?:_[A-Za-z]+)*)[,.;:!?]*$/.exec(text.slice(start, end)) ??
    []
  if (!word || !base || !index) return false
  if (word.length > 3) return /^[A-Za-z]?[a-z_]+$/.test(word)
  if (WITHOUT_VOWEL.test(word)) return true
  const before = text
    .slice(Math.max(0, start - 60), start)
    .split('\n')
    .at(-1)!
  const after = text.slice(end, end + 60).split('\n')[0]!
  if (/[A-Za-z]{3}[ |,]{1,3}$/.test(before) || /^[ |,]{1,3}[A-Za-z]{3}/.test(after)) return true
  const line = before + after
  return base.toLowerCase() === index.toLowerCase() || !/[^A-Za-z_\s,.?!;']/.test(line)
}

function wrapBareFormulas(text: string): string {
  const hints = [...text.matchAll(LATEX_HINT_RE)]
  if (!hints.length) return text
  const braces = matchingBraces(text)
  const left = leftEnds(text, braces)
  const right = rightEnds(text, braces)
  const spans = hints
    .map(({ index, 0: hint }) => ({ start: left[index]!, end: right[index + hint.length]! }))
    .sort((a, b) => a.start - b.start)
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
    const isFormula = looksLikeFormula(formula) && !isWordWithBlank(text, start, end)
    out.push(text.slice(done, start), isFormula ? `$${formula}$` : text.slice(start, end))
    done = end
  }
  return out.join('') + text.slice(done)
}

/** The name of a function or an unknown with its equals sign, and a large bracket, right before an environment. */
const LED_BY = /\$?(?:[A-Za-z]\w{0,3}(?:\([^()\n]{0,9}\))?[ \t]*=[ \t]*)?(?:\\left[ \t]*\\?[{([|.][ \t]*)?$/
const ENDED_BY = /^(?:[ \t]*\\right[ \t]*\\?[})\]|.])?\$?/

/** Changes each whole environment, such as a system of equations, together with what belongs to it. */
export function replaceEnvironments(text: string, change: (formula: string) => string): string {
  const open: { name: string; start: number }[] = []
  const found: { start: number; end: number }[] = []
  for (const { index, 0: tag, 1: kind, 2: name } of text.matchAll(/\\(begin|end)\{(\w+\*?)\}/g)) {
    if (kind === 'begin') open.push({ name: name!, start: index })
    else if (open.at(-1)?.name === name) {
      const { start } = open.pop()!
      while (found.length && found.at(-1)!.start > start) found.pop()
      found.push({ start, end: index + tag.length })
    }
  }
  const out: string[] = []
  let done = 0
  for (const { start, end } of found) {
    const from = start - LED_BY.exec(text.slice(Math.max(start - 40, done), start))![0].length
    const to = end + ENDED_BY.exec(text.slice(end, end + 20))![0].length
    out.push(text.slice(done, from), change(text.slice(from, to)))
    done = to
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
    // Around the words that a question is about; a sum may stand between them.
    .replace(/<\/?u>/g, keep)
    .replace(MATH_SEGMENT_RE, keep)
    .replace(new RegExp(SQUARE_MATH_PATTERN, 'g'), (_, tex: string) => keep(`$$${tex}$$`))
    .replace(new RegExp(String.raw`${ROUND_MATH_PATTERN}(\d?)`, 'g'), (whole, tex: string, digit: string) => {
      if (!tex.trim()) return whole
      // A digit right behind a closing dollar sign would make it a price.
      return keep(`$${tex.trim()}$`) + (digit && `\u2060${digit}`)
    })
  // A kept piece can hold places of earlier ones, such as code inside a formula.
  const restore = (piece: string): string =>
    piece.replace(/\0(\d+)\0/g, (_, index: string) => restore(kept[Number(index)]!))
  const display = (tex: string) => keep(`$$${tex.replace(/^\$|\$$/g, '')}$$`)
  return restore(wrapBareFormulas(replaceEnvironments(open, display)))
}

/** Cuts running text into what signs stand between. */
import { markFixed } from './speechFixed'
import { BEGINS, ENDS, PART, type Kind } from './speechParts'
import { table } from './speechTables'
import { unitAt } from './speechUnits'

export interface Token {
  kind: Kind
  text: string
  /** What is said for it, where that isn't what is written. */
  said?: string
  /** What a number amounts to. */
  size?: number
  /** A unit that can be an unknown as well. */
  unsure?: boolean
  /** The blanks before it. */
  space: string
}

/** What stands behind a number and is said before it, and the other way round. */
const NUMBER = String.raw`(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?`
const AMOUNTS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`(${NUMBER}|□) {0,2}%`, 'y'), '百分之 $1'],
  [new RegExp(`(□) ?/ ?(\\d+|□)|(\\d+) ?/ ?(□)`, 'y'), '$2$4 分之 $1$3'],
  [new RegExp(`(${NUMBER}|□) ?‰`, 'y'), '千分之 $1'],
  [new RegExp(`¥ ?(${NUMBER}|□)(?: ?元)?`, 'y'), '$1 元'],
  [new RegExp(`\\$ ?(${NUMBER}|□)`, 'y'), '$1 美元'],
  [new RegExp(String.raw`(\d+\.\d*?)(\d)\u0307(?:(\d*)(\d)\u0307)?`, 'y'), '$1$2$3$4，$2$3$4 循环'],
  [new RegExp(`(${NUMBER})`, 'y'), '$1'],
]

const LATIN = 'A-Za-zÀ-ÖØ-öø-ǿ'
const INDEX = '[\\d₀-₉]*'
const PATTERNS: readonly (readonly [Kind, RegExp])[] = [
  ['item', /[①-⑳]|第[^，。、\s~—–-]{1,8}?(?:[题问空句课页章节段行组]|单元)/uy],
  ['letter', /(?:sin|cos|tan|cot|log|ln|lg)(?=[²³]? ?[\dA-Zα-ω∠(（]| [a-z](?![a-z]))/y],
  ['power', /⁻?[⁰¹²³⁴-⁹]+(?![⁺⁻⁰¹²³⁴-⁹])|ⁿ|[⁰¹²³⁴-⁹]*[⁺⁻]/y],
  [
    'name',
    new RegExp(`(?:[A-Z][a-z]?${INDEX}){1,9}(?!['’]?[a-z])|[a-z](?:[a-z]|\\d+)${INDEX}(?![${LATIN}'])`, 'uy'),
  ],
  ['letter', new RegExp(`[a-z][\u0304\u0305]?[₀-₉]*(?![${LATIN}'])|[α-ωϕϵϑΓΔΘΛΠΣΦΨΩ]`, 'uy')],
  ['word', new RegExp(`[${LATIN}]+(?:['’][a-z]+)?`, 'y')],
  ['han', /\p{Script=Han}+/uy],
  ['gap', /□/y],
  ['open', /[(（[【{〔《]/y],
  ['close', /[)）\]】}〕》]/y],
  ['quote', /["“”‘’「」『』]/y],
  ['point', /[，。；！？、,;!?.]|—{2,}/y],
]

/** Signs that an operand begins or ends with, and others that stand for something. */
const BESIDE = table('√/∛/∜/∠/△/⊙/▱:open ℃/℉/°/′/″:unit ……:whole ∞:number') as Readonly<Record<string, Kind>>

/** What a value follows, never a unit of the number before it: 3 乘以 -2 */
const LEADS = /[得是为到至从和跟作示于成与比或者及的在有加上减去乘以除变改写取填记显带]$/
const SIGN = /……|([-=~*_/|])\1*|[^]/uy

const matchAt = (pattern: RegExp, text: string, at: number) => {
  pattern.lastIndex = at
  return pattern.exec(text)
}

const PART_AT = new RegExp(PART, 'y')
const BLANKS = /\s*/y
const COUNTER = /\p{Script=Han}{1,2}/uy
const COUNTED: ReadonlySet<Kind> = new Set<Kind>(['number', 'gap', 'whole', 'power'])
/** 5万km, 走多少m, 单位：g */
const LEADS_TO_UNIT = /(?:\d[万亿]|多少|几|单位[是为：:]?)$/

/** 1. or (1) before a question */
const NUMBERING = /\d{1,2}[.、．](?!\d)|[(（]\d{1,2}[)）]/y

function tokenAt(text: string, at: number, last: Token | undefined, isApart: boolean): Omit<Token, 'space'> {
  const made = matchAt(PART_AT, text, at)?.[0]
  if (made) {
    const [, kind, said] = /^\ue000(\w+):([^]*)\ue001$/.exec(made)!
    const mixed = last?.kind === 'number' && /^\d+ 分之 \d+$/.test(said!)
    return { kind: kind as Kind, text: made, said: mixed ? `又 ${said}` : said! }
  }
  const numbering = isApart && matchAt(NUMBERING, text, at)?.[0]
  if (numbering) return { kind: 'item', text: numbering }
  const isCounted =
    last !== undefined && (COUNTED.has(last.kind) || LEADS_TO_UNIT.test(text.slice(Math.max(0, at - 3), at)))
  const unit = unitAt(text, at)
  // 平方厘米写作cm²
  if (unit && (isCounted ? !unit.unsure || isApart || !/whole|power/.test(last.kind) : unit.isLone)) {
    const { length, said } = unit
    // Nobody writes a blank before an unknown.
    const unsure = unit.unsure && !(isApart && /[^AC]/.test(text[at]!))
    return { kind: 'unit', text: text.slice(at, at + length), said, unsure }
  }
  if (isCounted) {
    const counter = matchAt(COUNTER, text, at)?.[0]
    if (counter && !LEADS.test(counter)) return { kind: 'unit', text: counter }
  }
  for (const [pattern, said] of AMOUNTS) {
    const found = matchAt(pattern, text, at)
    if (!found) continue
    const [whole, digits = ''] = found
    // 007 is no amount.
    if (/^0\d/.test(whole)) return { kind: 'fixed', text: whole }
    pattern.lastIndex = 0
    const spoken = whole.replace(pattern, said).replaceAll('□', '空格')
    return { kind: 'number', text: whole, said: spoken, size: Number(digits.replaceAll(',', '')) }
  }
  for (const [kind, pattern] of PATTERNS) {
    const found = matchAt(pattern, text, at)?.[0]
    if (found) return { kind: kind === 'han' && LEADS.test(found) ? 'lead' : kind, text: found }
  }
  const sign = matchAt(SIGN, text, at)![0]
  return { kind: BESIDE[sign] ?? 'sign', text: sign }
}

export function tokensOf(written: string): Token[] {
  const text = markFixed(written)
  const tokens: Token[] = []
  for (let at = 0; at < text.length;) {
    const space = matchAt(BLANKS, text, at)![0]
    at += space.length
    const isLine = space.includes('\n')
    if (isLine) tokens.push({ kind: 'point', text: space, space: '' })
    if (at >= text.length) break
    const token = tokenAt(text, at, tokens.at(-1), space !== '' || at === 0)
    at += token.text.length
    tokens.push({ ...token, space: isLine ? '' : space })
    const [above, stroke, below] = tokens.slice(-3)
    // 3/4 amounts to less than 1.
    if (stroke?.text === '/' && above?.size && below?.size) above.size = below.size = above.size / below.size
  }
  measure(tokens)
  pairBars(tokens)
  return tokens
}

/** Calls `visit` with each clause. */
function eachClause(tokens: Token[], visit: (clause: Token[]) => void): void {
  let start = 0
  for (let at = 0; at <= tokens.length; at++) {
    if (at < tokens.length && tokens[at]!.kind !== 'point' && !/^[:：]$/.test(tokens[at]!.text)) continue
    visit(tokens.slice(start, at))
    start = at + 1
  }
}

/** What the letters of physics are measured in: t=5s. */
const MEASURED_IN = table('t:sh s:m l:m h:m r:m d:m m:gt')

/**
 * 3m is a length and 60W a power where every number has a unit and no letter is an unknown. In 3m+2m=5m small letters are
 * unknowns, unless a unit that can be none stands beside them: 1m=100cm.
 */
const measure = (tokens: Token[]) =>
  eachClause(tokens, (clause) => {
    const unsure = clause.filter((token) => token.unsure)
    if (!unsure.length) return
    const isSure = clause.some(
      ({ kind, said, unsure, text }) => (kind === 'unit' && said && !unsure) || /电[流荷]/.test(text),
    )
    const hasUnit = ({ text }: Token, at: number) =>
      /[%‰]/.test(text) || clause[at + 1]?.kind === 'unit' || clause[at + 1]?.text === '/'
    const isQuantity = (letter: string) => unsure.every(({ text }) => MEASURED_IN[letter]?.includes(text))
    // The minus of -155m calculates nothing.
    const signs = clause.filter(
      ({ kind }, at) => kind === 'sign' && ENDS.includes(clause[at - 1]?.kind ?? 'point'),
    )
    const isCalculated = signs.some(({ text }) => !/^[=/]$/.test(text))
    const isMeasured =
      clause.every(
        (token, at) =>
          (token.kind !== 'letter' || isQuantity(token.text)) &&
          (token.kind !== 'number' || hasUnit(token, at)),
      ) &&
      !(isCalculated && unsure.every(({ text }) => /[a-z]/.test(text))) &&
      // 5A景区, A.3 C.5
      (signs.length > 0 || !unsure.every(({ text }) => /[AC]/.test(text)))
    const [sign, number, equals, , last] = clause.slice(-5)
    // G=mg=50×9.8=490N
    const isResult =
      unsure.length === 1 &&
      last?.unsure &&
      sign?.kind === 'sign' &&
      number?.kind === 'number' &&
      equals?.text === '='
    if (isSure || isMeasured || isResult) return
    for (const token of unsure) {
      token.kind = /[A-Z]/.test(token.text) ? 'name' : 'letter'
      token.said = undefined
    }
  })

const BAR = /^[|∣]$/
/** Two bars around something to be calculated are its absolute value, others part the cells of a table. */
function pairBars(tokens: Token[]): void {
  let open = -1
  tokens.forEach((token, at) => {
    if (!BAR.test(token.text)) {
      if (![...ENDS, 'open', 'sign'].includes(token.kind)) open = -1
      return
    }
    const { kind: before = 'point' } = tokens[at - 1] ?? {}
    const next = tokens[at + 1]
    const after = next?.kind ?? 'point'
    if (open >= 0 && at > open + 1 && ENDS.includes(before) && !BEGINS.includes(after)) {
      tokens[open]!.kind = 'open'
      token.kind = 'close'
      open = -1
    } else {
      token.kind = 'point'
      open = !next?.space && (BEGINS.includes(after) || /^[-−]$/.test(next?.text ?? '')) ? at : -1
    }
  })
}

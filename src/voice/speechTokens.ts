/** Cuts running text into what signs stand between. */
import { BEGINS, ENDS, part, PART, type Kind } from './speechParts'
import { raised, table, VARIANTS } from './speechTables'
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

const TIME = String.raw`\d{1,2}[:：][0-5]\d(?:[:：][0-5]\d)?`
/** Text whose signs are none. */
const FIXED = [
  // Dates, days, months and phone numbers
  String.raw`\d{4}([-/.])\d{1,2}\1\d{1,2}`,
  String.raw`(?:\d{1,4}年)?\d{1,2}月(?:\d{1,2}[日号])?|(?:周|星期)[一二三四五六日]`,
  String.raw`(?:\+86[- ]?)?\d{3,4}-\d{3,4}-\d{4}(?!\d)|0\d{2,3}-\d{7,8}`,
  // Aircraft, rockets and isotopes; classes, houses and the numbers of pictures
  String.raw`[歼轰运直强风征舟娥宫碳铀钴碘锶铯氢氧氮钾]-\d{1,3}[A-Z]?`,
  String.raw`(?:[初高][一二三]|[一二三四五六七八九]年级?)-\d{1,2}班|\d+[号栋]楼?\d+-\d{3,4}|[图表例式习]\d?[一二三四五六七八九十]?[- ]?\d{1,2}-\d{1,2}`,
  String.raw`第\d{1,2}-\d{1,2}[节单课]`,
  // An s-t图 shows how s depends on t.
  '[A-Za-z]-[a-z] ?图',
  // Endings of English words
  '(?<![\\w)])-(?:s|es|ed|ing|er|est|ly)(?!\\w)',
]
const FIXED_TEXT = new RegExp(FIXED.join('|'), 'g')
const TIMES = new RegExp(`(?<![\\d:：])${TIME}(?![\\d:：])`, 'g')
/** 3:20 is a time unless something is compared, counted or divided. */
const COMPARED = /[比赢胜负按=]/

const END = /[，。；！？\n]/
const clauseAt = (text: string, at: number) =>
  text
    .slice(Math.max(0, at - 8), at)
    .split(END)
    .at(-1)! + text.slice(at, at + 9).split(END)[0]!

/** What stands behind a number and is said before it, and the other way round. */
const NUMBER = String.raw`(?:\d{1,3}(?:,\d{3})+(?![\d,])|\d+)(?:\.\d+)?`
const AMOUNTS: readonly (readonly [RegExp, string])[] = [
  [new RegExp(`(${NUMBER}|□) {0,2}%`, 'y'), '百分之 $1'],
  [new RegExp(`(□) ?/ ?(\\d+|□)|(\\d+) ?/ ?(□)`, 'y'), '$2$4 分之 $1$3'],
  [new RegExp(`(${NUMBER}|□) ?‰`, 'y'), '千分之 $1'],
  [new RegExp(`¥ ?(${NUMBER}|□)(?: ?元)?`, 'y'), '$1 元'],
  [new RegExp(`\\$ ?(${NUMBER}|□)`, 'y'), '$1 美元'],
  [new RegExp(String.raw`(\d+\.\d*?)(\d)\u0307(?:(\d*)(\d)\u0307)?`, 'y'), '$1$2$3$4，$2$3$4 循环'],
  [new RegExp(`(${NUMBER}(?:/${NUMBER})?)`, 'y'), '$1'],
]

const CONDITION =
  /(?:=+|—+) ?([△Δ]|点燃|加热|高温|高压|通电|电解|光照|放电|常温|催化剂|一定条件|浓硫酸|MnO[2₂]) ?(?:=+|—*→)/g
const FRACTION = /[½⅓⅔¼¾⅕⅛]/g

/** The same signs, however they were typed or typeset. */
export const unifySigns = (text: string): string =>
  text
    .replace(/\ufe0f/g, '')
    .replace(/[０-９Ａ-Ｚａ-ｚ]/g, (wide) => wide.normalize('NFKC'))
    .replace(/[^\p{L}\p{N}\s]|º/gu, (char) => (Object.hasOwn(VARIANTS, char) ? VARIANTS[char]! : char))
    .replace(/(?<!\d|\bn)!=|<=>|<=|>=|-{1,2}>|=>/g, (sign) => ARROWS[sign]!)

/** The cells of a table are parted by pauses. */
const TABLE_ROW = /^[ \t]*\|(?!.*\|[=<>≤≥≠+−×-]\|).*\|.*\|[ \t]*$/gm
const CORNERS = "(?=(?:[A-Z](?:['′]|[\\d₀-₉])?){4}(?![A-Za-z]))"
const PARALLELOGRAM = new RegExp(`[□▱]\\s*${CORNERS}`, 'g')

/** Marks as parts what can't be told later. */
const prepare = (text: string): string =>
  text
    .replace(TABLE_ROW, (line) => line.replaceAll('|', '，'))
    .replace(PARALLELOGRAM, '▱')
    .replace(/\b([a-z])'(?=\()/g, '$1′')
    .replace(
      /(\d|\bn|\))!(?= ?[=+×÷/-])|(?<=[\dn]\))!/g,
      (_, before = '') => before + part('power', '的阶乘'),
    )
    .replace(CONDITION, (_, condition: string) =>
      part('sign', `在 ${/[△Δ]/.test(condition) ? '加热' : condition} 的条件下生成`),
    )
    .replace(/\.{3,}|·{3,}|…+/g, '……')
    .replace(
      /([\p{L}\p{N})])\^(?:\(([^()\n]{1,20})\)|(-?\d+|[A-Za-z]))/gu,
      (_, base: string, group?: string, one = '') => base + exponent(group ?? one),
    )
    .replace(/° ?C(?![A-Za-z])/g, '℃')
    .replace(FRACTION, (char) => part('whole', char.normalize('NFKC').replace(/(\d)⁄(\d)/, '$2 分之 $1')))
    .replace(TIMES, (time, at: number, whole: string) =>
      !/[:：]0/.test(time) && COMPARED.test(clauseAt(whole, at)) ? time : part('fixed', time),
    )
    .replace(FIXED_TEXT, (text) =>
      part('fixed', /^(?:\+86|\d{3,4}-\d{3,4}-)/.test(text) ? text.replaceAll('-', ' ') : text),
    )

const exponent = (above: string) =>
  /^(?:-?\d+|n)$/.test(above) ? raised(above) : part('power', `的 ${above} 次方`)

const ARROWS: Readonly<Record<string, string>> = {
  '<=>': '⇔',
  '<=': '≤',
  '>=': '≥',
  '!=': '≠',
  '->': '→',
  '-->': '→',
  '=>': '⇒',
}

const LATIN = 'A-Za-zÀ-ÖØ-öø-ǿ'
const INDEX = '[\\d₀-₉]*'
const PATTERNS: readonly (readonly [Kind, RegExp])[] = [
  ['item', /[①-⑳]|第[^，。、\s~-]{1,8}?[题问空句]/uy],
  ['letter', /(?:sin|cos|tan|cot|log|ln|lg)(?=[²³]? ?[\dA-Zα-ω∠(（])/y],
  ['power', /⁻?[⁰¹²³⁴-⁹]+(?![⁺⁻⁰¹²³⁴-⁹])|ⁿ|[⁰¹²³⁴-⁹]*[⁺⁻]/y],
  [
    'name',
    new RegExp(`(?:[A-Z][a-z]?${INDEX}){1,9}(?![a-z])|[a-z](?:[a-z]|\\d+)${INDEX}(?![${LATIN}'])`, 'uy'),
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
const BESIDE = table('√/∛/∜/∠/△/⊙/▱:open ℃/℉/°/′/″/㎡/㎠/㎥/㎝/㎏:unit ……:whole ∞:number') as Readonly<
  Record<string, Kind>
>

const LEADS = /[得是为到至从和作示于成与比]$/
const SIGN = /……|([-=~*_/])\1*|[^]/uy

const matchAt = (pattern: RegExp, text: string, at: number) => {
  pattern.lastIndex = at
  return pattern.exec(text)
}

const PART_AT = new RegExp(PART, 'y')
const BLANKS = /\s*/y
const COUNTED: ReadonlySet<Kind> = new Set<Kind>(['number', 'gap', 'whole', 'power'])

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
  const isCounted = last !== undefined && COUNTED.has(last.kind)
  const unit = unitAt(text, at)
  // 平方厘米写作cm²
  if (unit && (isCounted ? !unit.unsure || last.kind === 'number' : unit.isPowered)) {
    const { length, said } = unit
    // Nobody writes a blank before an unknown.
    const unsure = unit.unsure && !(isApart && /[^AC]/.test(text[at]!))
    return { kind: 'unit', text: text.slice(at, at + length), said, unsure }
  }
  if (isCounted) {
    const counter = matchAt(/\p{Script=Han}{1,2}(?!\p{Script=Han})/uy, text, at)?.[0]
    if (counter && !LEADS.test(counter)) return { kind: 'unit', text: counter }
  }
  for (const [pattern, said] of AMOUNTS) {
    const found = matchAt(pattern, text, at)
    if (!found) continue
    const [whole, digits = ''] = found
    pattern.lastIndex = 0
    const [above, below = '1'] = digits.replaceAll(',', '').split('/')
    const size = Number(above) / Number(below)
    if (/^0\d/.test(whole)) return { kind: 'fixed', text: whole }
    return {
      kind: 'number',
      text: whole,
      said: whole.replace(pattern, said).replaceAll('□', '空格'),
      size,
    }
  }
  for (const [kind, pattern] of PATTERNS) {
    const found = matchAt(pattern, text, at)?.[0]
    if (found) return { kind: kind === 'han' && LEADS.test(found) ? 'lead' : kind, text: found }
  }
  const sign = matchAt(SIGN, text, at)![0]
  return { kind: BESIDE[sign] ?? 'sign', text: sign }
}

export function tokensOf(written: string): Token[] {
  const text = prepare(written)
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
  }
  measure(tokens)
  pairBars(tokens)
  return tokens
}

/** Calls `visit` with each clause. */
function eachClause(tokens: Token[], visit: (clause: Token[]) => void): void {
  let start = 0
  for (let at = 0; at <= tokens.length; at++) {
    if (at < tokens.length && tokens[at]!.kind !== 'point') continue
    visit(tokens.slice(start, at))
    start = at + 1
  }
}

/** 3m is a length where every number has a unit and nothing else is a letter: 2m+3=7 counts with an unknown. */
const measure = (tokens: Token[]) =>
  eachClause(tokens, (clause) => {
    const unsure = clause.filter((token) => token.unsure)
    const isSure = clause.some((token) => token.kind === 'unit' && token.said && !token.unsure)
    const isMeasured = clause.every(
      ({ kind, text }, at) =>
        kind !== 'letter' &&
        (kind !== 'number' || clause[at + 1]?.kind === 'unit') &&
        !(unsure.includes(clause[at]!) && /[AC]/.test(text)),
    )
    if (isSure || isMeasured) return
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

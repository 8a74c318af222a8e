/** Finds in running text what has to be known before its signs are read. */
import { raised } from '../../common/text/raised'
import { isRatio } from './speechNumbers'
import { part } from './speechParts'

/** Text whose signs are none, each with an example. */
export const FIXED: readonly (readonly [pattern: string, example: string])[] = [
  [String.raw`\d{4}([-/.])\d{1,2}\1\d{1,2}`, '2024-05-01'],
  [String.raw`(?:\d{1,4} ?年 ?)?\d{1,2} ?月(?: ?\d{1,2} ?[日号])?`, '2025 年 5 月 1 日'],
  ['公元前? ?\\d{1,4}(?: ?年)?', '公元前 221 年'],
  ['(?:周|星期)[一二三四五六日]', '周五'],
  ['[歼轰运直强风征舟娥宫碳铀钴碘锶铯氢氧氮钾]-\\d{1,3}[A-Z]?', '歼-20'],
  ['(?:[初高][一二三]|[一二三四五六七八九]年级?)-\\d{1,2}班', '初二-3班'],
  ['(?:[图表例]|习题|实验) ?\\d{1,2}(?:-\\d{1,2}){1,2}(?!\\d| ?[=课题页])', '图2-1-3'],
  ['\\d{2,}-0\\d{2,}', '2025-0312'],
  ['第\\d{1,2}-\\d{1,2}[节单课]', '第2-1节'],
  ['(?:韵母|鼻音) ?-n', '韵母-n'],
  ['练习[一二三四五六七八九十]+-\\d{1,2}', '练习八-3'],
  ['[A-Za-z]-[a-z] ?图', 's-t图'],
  ['the \\d{3}0s', 'the 1990s'],
  ['(?<![\\w)])-(?:s|es|ed|ing|er|est|ly|ng)', '-ing'],
]
/**
 * Where two rows fit at one place, the earlier wins. The \1 of the date row counts groups over the
 * whole joined pattern, so a capturing group in a row before it would break it.
 */
const FIXED_TEXT = new RegExp(FIXED.map(([pattern]) => pattern).join('|'), 'g')
/**
 * Replaced before FIXED_TEXT, whose last number row would otherwise take 400-012 out of
 * 400-012-3456.
 */
const PHONE = /(?:\+86[- ]?)?\d{3,4}-\d{3,4}-\d{4}|0\d{2,3}-\d{7,8}/g
const TIME = String.raw`\d{1,2}[:：][0-5]\d(?:[:：][0-5]\d)?`
/**
 * Nothing is taken out of a longer chain: 2:30:45 is one time with seconds, but in 2:30:4 nothing
 * matches.
 */
const TIMES = new RegExp(`(?<!\\d[:：]?)${TIME}(?![\\d:：])`, 'g')

const END = /[，。；！？\n]/
/** How far a clause is looked at. */
const NEAR = 20
/**
 * Only words of the pair's own clause count: the text before is cut behind its last END, the text
 * behind at its first.
 */
const isRatioAt = (text: string, at: number, pair: string) => {
  const end = at + pair.length
  const [before, behind] = [text.slice(Math.max(0, at - NEAR), at), text.slice(end, end + NEAR)]
  return isRatio(before.split(END).at(-1)!, pair, behind.split(END)[0]!)
}

/**
 * Group 1 is a bare condition, group 2 one of up to 12 characters in brackets: =(MnO2)= gives
 * MnO2.
 */
const CONDITION =
  /(?:=+|—+) ?(?:([△Δ]|点燃|加热|高温|高压|通电|电解|光照|放电|常温|催化剂|一定条件|浓硫酸|MnO[2₂])|[(（]([^()（）=\n]{1,12})[)）]) ?(?:=+|—*→)/g
/**
 * NFKC turns ½ into 1⁄2 with the slash U+2044, which markFixed then turns round into 2 分之 1.
 */
const FRACTION = /[½⅓⅔¼¾⅕⅛]/g

/** The cells of a table are parted by pauses. */
const TABLE_ROW = /^[ \t]*\|(?!.*\|[=<>≤≥≠+−×-]\|).*\|.*\|[ \t]*$/gm
/**
 * The four corners are looked at but not taken, so □ABCD becomes ▱ABCD, while a □ to be filled in
 * stays.
 */
const CORNERS = "(?=(?:[A-Z](?:['′]|[\\d₀-₉])?){4})"
const PARALLELOGRAM = new RegExp(`[□▱]\\s*${CORNERS}`, 'g')

/**
 * Whole numbers and n go to raised; anything else, like the x of 2^x, becomes 的 x 次方.
 */
const exponent = (above: string) =>
  /^(?:-?\d+|n)$/.test(above) ? raised(above) : part('power', `的 ${above} 次方`)

/** Dates, times, reaction conditions and powers become parts, so that no sign in them is met later. */
export const markFixed = (text: string): string =>
  text
    .replace(TABLE_ROW, (line) => line.replaceAll('|', '，'))
    .replace(PARALLELOGRAM, '▱')
    .replace(/\b([a-z])'(?=\()/g, '$1′')
    .replace(
      /(\d|\bn|\))!(?= ?[=+×÷/-])|(?<=[\dn]\))!/g,
      (_, before = '') => before + part('power', '的阶乘'),
    )
    .replace(CONDITION, (_, condition?: string, inBrackets = '') =>
      part('sign', `在 ${(condition ?? inBrackets).replace(/[△Δ]/, '加热')} 的条件下生成`),
    )
    .replace(/log_?([₀-₉]+|(?<=_)\d+)/g, (_, base: string) =>
      part('letter', `log 以 ${base.normalize('NFKC')} 为底`),
    )
    .replace(/={3,}/g, '==')
    .replace(/\.{3,}|·{3,}|…+/g, '……')
    .replace(
      /([\p{L}\p{N})])\^(?:\(([^()\n]{1,20})\)|(-?\d+|[A-Za-z]))/gu,
      (_, base: string, group?: string, one = '') => base + exponent(group ?? one),
    )
    .replace(/° ?C(?![A-Za-z])/g, '℃')
    .replace(FRACTION, (char) => part('whole', char.normalize('NFKC').replace(/(\d)⁄(\d)/, '$2 分之 $1')))
    .replace(TIMES, (time, at: number, whole: string) =>
      !/[:：]0/.test(time) && isRatioAt(whole, at, time) ? time : part('fixed', time),
    )
    .replace(PHONE, (number) => part('fixed', number.replaceAll('-', ' ')))
    .replace(FIXED_TEXT, (text) => part('fixed', text))

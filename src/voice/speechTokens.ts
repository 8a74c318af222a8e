/** Cuts a clause into what it is made of. */
import { AS_WRITTEN } from './speechColons'
import { sayUnit, UNIT } from './speechUnits'

export interface Token {
  /** What the signs beside it go by. */
  kinds: readonly string[]
  text: string
  /** The blank before it. */
  gap: string
  said: string
}

const N = String.raw`\d+(?:,\d{3})*(?:\.\d+)?`
const AMOUNT = `(${N}|□)`
const HAN = String.raw`\p{Script=Han}`
/** What ends a noun. Behind the words left out here a number has its own sign: 或 -1, 记作 +3 */
const NOUN = `(?![或且和与到比及是为的得即则以去在当加减乘于作成填选之下么此果知显示拔])${HAN}`

type Said = string | ((text: string) => string)
const spelt: Said = (text) => text.replace(/[-—·]/g, ' ')
/** 3/4 is a part of something, 24/6 a division. */
const divided: Said = (fraction) => {
  const [above, below] = fraction.split('/').map(Number) as [number, number]
  return above > below && below > 1 && above % below === 0 ? `${above} 除以 ${below}` : fraction
}

/**
 * The first that fits is taken, and said as it is written or as told there: $1 is what its brackets hold. Whoever reads
 * the table of signs goes by the kinds: a value can be calculated with, what is closed ends one, what is open begins one.
 */
const KINDS: readonly (readonly [kinds: string, pattern: string, said?: Said])[] = [
  // She has three cats.
  ['english', '\ue000([^\ue001]*)\ue001', '$1'],
  // 2024-05-01, 12-29的作业, 读/θ/
  ['name', String.raw`\d{4}(?:-\d\d?-|/\d\d?/|\.\d\d?\.)\d\d?|\d\d?-\d\d?(?=的作业)`],
  ['name', String.raw`/[^\s/]{0,9}θ[^\s/]{0,9}/`],
  // 400-123-4567, 010-12345678
  ['name', String.raw`\d{3,4}-\d{3,4}-\d{4}|0\d{2,3}-\d{7,8}`, spelt],
  // 歼-20, 图2-1, 门牌号3-502
  ['name', String.raw`(?<=[歼轰运碳铀舟风征娥]|[图表例号] ?\d)-\d+(?! ?[\d=题页道遍])`, spelt],
  // 练习3-2, but not 练习3-5题 and 练习1-2小时
  ['name', String.raw`(?<=(?:练习|习题|实验|作业本) ?\d)-\d+(?! ?[\d=题页道遍次个组天课张单小分])`, spelt],
  // 加-es, 加 -d
  ['name', String.raw`(?<![\w)] ?)-e?s\b|(?<=[加变掉以] ?)-[dery]\b`, spelt],
  // a-p-p-l-e, but not y=a-b-c-d
  ['name', String.raw`(?<!-)(?!a.b.c|x.y.z)[A-Za-z](?:[-—·][A-Za-z]){2,}(?![\w-]| ?=)`, spelt],
  // b-à, g-u-ā, h-e → he, s-t图
  ['name', String.raw`[a-z-]{1,4}-[a-z]?[à-öø-ɏ][a-z]{0,2}|[A-Za-z]{1,2}-[a-z]{1,3}(?= ?[图→])`, spelt],
  // 物镜40×
  ['name', String.raw`(?<=镜 ?)(\d+) ?×`, '$1 倍'],
  // (1) -3+5, but not ①-②
  ['name', String.raw`(?<=^\s{0,2})(?:[(（]\d{1,2}[)）]|[①-⑳])(?! ?[-–—~] ?[(（①-⑳])`],
  ['time', String.raw`\d\d?(?:${AS_WRITTEN}\d\d)+`],
  ['value number', `${AMOUNT} ?%|([a-z])%`, ' 百分之 $1$2'],
  ['value number', `${AMOUNT} ?‰`, ' 千分之 $1'],
  ['value number', `¥ ?${AMOUNT}(?: ?元)?|${AMOUNT} ?¥`, ' $1$2 元'],
  ['value number', String.raw`\$ ?(${N})|(${N})\$`, ' $1$2 美元'],
  // 第3题, P15, Unit 3, 前479, 公元8, 2月, (3)题
  ['value number place', `(?:第|P|Unit|Lesson|Module|前|公元前?) ?${N}|${N}(?= ?(?:[月日号]|世纪))`],
  ['value number place', String.raw`(?:[①-⑳]|[(（]\d+[)）])(?= ?小?[题段句])`],
  ['value number', String.raw`\d+/\d+`, divided],
  ['value number', N],
  ['value unit', UNIT, sayUnit],
  ['value', '(?:sin|cos|tan|lim|ln|lg)(?![a-wyz])'],
  // x, 3ab
  ['value letters unknown', String.raw`(?:(?<=\d)[a-z]+|[a-z])(?![A-Za-z])[₀-₉]*`],
  ['english', String.raw`(?=[A-Za-z]{3})[A-Za-z]*[aeiou][a-z]*`],
  // AB, H₂O, ōng
  ['letters', String.raw`[A-Za-zà-öø-ɏ][A-Za-zà-öø-ɏ\d₀-₉]*`],
  // What powers and charges were turned into: x⁵, 5!, Na⁺
  ['value', '次方|的阶乘|[正负](?= )'],
  // 第 2 筐 -3, 1 月 -5℃, but not 20 元 -8 元
  ['word', String.raw`(?<=第 ?\d+ ?)${HAN}+(?= [-−+]\d)|${HAN}+(?= [-−]${N} ?℃)`],
  // 20元, 5 平方米
  ['value count', String.raw`(?<=[\d²³] ?)(?:${NOUN}){1,4}`],
  // 数学 - 60分钟
  ['title', `${HAN}*${NOUN}(?= [-–—] )`],
  // 系数 -5
  ['word', String.raw`${HAN}+(?= [-−+]\S)`],
  ['noun', String.raw`${HAN}*${NOUN}(?!${HAN}| ?\d)`],
  ['word', `${HAN}+`],
  ['value closed', '[①-⑳]'],
  // Between numbers it stands for a sign: -2○-5
  ['sign', String.raw`(?<=\d ?)○`],
  ['closed', '[)）\\]】⟩°′″℃²³₀-₉↑↓\u0304\u0305]'],
  ['open', '[(（[【⟨√⎷∛∜∠⊙]'],
  ['value', '……|[△▱○□☆★∞\u0370-\u03ff]'],
  ['sign', '[^]'],
]
const ANY = new RegExp(` *(?:${KINDS.map(([, pattern]) => `(${pattern})`).join('|')})`, 'gu')
let groups = 1
/** With the place of its own group in what is found. */
const READY = KINDS.map(([kinds, pattern, said]) => {
  const group = groups
  groups += new RegExp(`${pattern}|`, 'u').exec('')!.length
  return { kinds: kinds.split(' '), said, group }
})

export function cut(clause: string): Token[] {
  /** Up to a larger number it is a range, down to a smaller one a difference. */
  let last = Infinity
  return Array.from(clause.trimEnd().matchAll(ANY), (found) => {
    const { kinds, said, group } = READY.find((kind) => found[kind.group] !== undefined)!
    const text = found[group]!
    const value = kinds.includes('number') ? Number(text.replace(/[^\d./]/g, '')) : last
    const isLarger = value > last
    last = value
    return {
      kinds: isLarger ? [...kinds, 'larger'] : kinds,
      text,
      gap: found[0].length > text.length ? ' ' : '',
      said:
        typeof said === 'function'
          ? said(text)
          : (said?.replace(/\$(\d)/g, (_, part: string) => found[group + Number(part)] ?? '') ?? text),
    }
  })
}

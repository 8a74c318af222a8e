/** Reads text clause by clause: signs that mean several things are settled first, then every sign is said. */
import type { Hold } from './speechHeld'
import { NOUN, saySigns } from './speechSigns'
import { sayUnits } from './speechUnits'

export type Rule = readonly [pattern: RegExp, replacement: string]
export const apply = (rules: readonly Rule[], text: string): string =>
  rules.reduce((changed, [pattern, replacement]) => changed.replace(pattern, replacement), text)

/** Text whose signs are none. */
const FIXED = new RegExp(
  [
    String.raw`\d{4}([-/.])\d{1,2}\1\d{1,2}`, // 2024-05-01
    String.raw`\d\d?-\d\d?(?=的作业)`, // 12-29的作业
    String.raw`/[^\s/]*θ[^\s/]*/`, // 读/θ/
    String.raw`\d{3,4}-\d{3,4}-\d{4}|0\d{2,3}-\d{7,8}`, // 010-12345678
    String.raw`(?:[图表例]|门牌号) ?\d+(?:-\d+)+(?!\d| ?=)`, // 图2-1
    String.raw`[歼轰运碳铀舟风征娥]-\d+`, // 歼-20
    String.raw`[A-Za-z]{1,2}-[a-z]{1,3}(?= ?[图→])`, // s-t图, h-e → he
    String.raw`(?<![\w-])(?!a-b-c|x-y-z)[A-Za-z](?:-[A-Za-z]){2,}(?![\w-]| ?=)`, // a-p-p-l-e
    String.raw`(?<![\w-])[a-z]{1,2}-(?:[a-zü]-)?[a-z]?[à-öø-ǜ][a-z]{0,2}`, // b-à, g-u-ā
    String.raw`(?<![\w)] ?)-e?s\b`, // 加-es
  ].join('|'),
  'g',
)
const isDate = (fixed: string) => /^(?:\d{4}\D)?\d\d?\D\d\d?$/.test(fixed)

/** 7:05, 19：30, 8:00:15 */
const TIME = /(?<!\d[:.]?)(?:[01]?\d|2[0-4])([:：])[0-5]\d(?:\1[0-5]\d)?(?!\d|[:：]\d)/g
/** Makes scores of 8-11 and 25-22. */
const IS_SCORE = /比分|[赢输]了|[获战]胜|领先|[一二三四五]局/

const PARTS = '[1-9]\\d*(?:[:：][1-9]\\d*)+'
/**
 * What could be a time is one, unless words right beside it make it a ratio or a score, or its clause has a sure one.
 * 8:05 is always a time.
 */
const RATIO = new RegExp(
  [
    String.raw`(?<=(?:比[例值尺是为]+|化简比?|兑\p{Script=Han}+|[盐糖]水是?|[^所可]以|按) ?)${PARTS}`, // 糖水是1:10
    String.raw`${PARTS}(?= ?(?:[赢输胜]|获胜|领先|打平))`, // 21:18 赢了
    String.raw`(?<=把 ?)${PARTS}(?= ?化)`, // 把 12:18 化简
  ].join('|'),
  'gu',
)
/** In a clause with one of these no other is a time either. */
const HAS_RATIO = new RegExp(
  [
    '比[分值]|最简[整比]', // 求 12:18 的比值
    String.raw`(?<![\d:])\d+:\d(?![\d:])`, // 12:15 和 4:5 相等
    String.raw`[:：](?:[\p{L}□]+|∠\d) ?=`, // 男生:女生=12:15
    String.raw`[:：]\d+ ?= ?[\d□]+[:：/÷]`, // 12:18=2/3
  ].join('|'),
  'u',
)
const ANY_RATIO = new RegExp(PARTS, 'g')

const NAME = String.raw`(?:\p{Script=Han}+|∠\w)`
const COLONS: readonly Rule[] = [
  // 3:2, but nothing that goes on as a sum: 两边同乘 6：3(x-1)
  [/(?<=\d ?):(?= ?\d+(?:\.\d+)?(?![\w.(（]| ?[-+−×÷]))/g, '∶'],
  // 3:( )=12:16
  [/(?<=\d ?):(?= ?□)|(?<=□ ?)[:：](?= ?\d)/g, '∶'],
  // a:b, AB:CD, x:3
  [/(?<=\b[a-z]|[A-Z₀-₉]):(?=(?:[a-z]|[A-Z△]+)(?![a-z]))|(?<=\b[a-z]):(?=\d)/g, '∶'],
  // 糖 : 水=1:4, 甲:乙:丙=2:3:4
  [new RegExp(`[:：] ?(?=${NAME}(?: ?[:：] ?${NAME}(?= ?= ?\\d+ ?∶ ?\\d+ ?∶))? ?= ?\\d+ ?∶)`, 'gu'), '∶'],
  // Any other one is a pause, and nobody may hear a ratio there.
  [/(?<=[\d\p{Co}] ?)[:：](?= ?[\d\p{Co}])/gu, '，'],
]

const ANYWHERE: readonly Rule[] = [
  // √3/2
  [/(\d*√\d+)\/(\d+)/g, ' $2 分之 $1'],
  // □/4
  [/(□) ?\/ ?(\d+|□)|(\d+) ?\/ ?(□)/g, '$2$4 分之 $1$3'],
  // 8元/千克, 30（千米/时）, but not 路程/时间
  [
    /(?<=[\p{Script=Han}\p{Co}] ?)\/(?= ?(?:(?:小?时|分钟?|秒|天|[千毫]?克|[平立]?方?[千分厘]?米|[件个本人吨升枝支])(?!\p{Script=Han})|\p{Co}))/gu,
    ' 每 ',
  ],
  // 3~5, 周一~周五
  [/(?<=\S ?)~(?= ?(?:[-−\d¥$P第前周\p{Co}]|公元))/gu, ' 到 '],
]

/** A clause with one of these is a calculation, in which - is a minus and / a division. */
const CALCULATES = /[=≈≠<>≤≥×÷√+²³∠]|\* ?\d|等于|不够减/
const CALCULATED: readonly Rule[] = [
  // △+☆=15
  [/[☆★]/g, ' 五角星 '],
  // x-1, 10—3, but not well-known
  [/(?<![a-z]{2}(?=-[a-z]{2}))[-–]|(?<=\d ?)—(?= ?\d)/g, '−'],
  // 长*宽
  [/(?<=[\p{L}\d)] ?)\*(?= ?[\p{L}\d(])/gu, '×'],
  // 动词/形容词 + 得 has nothing to divide, 速度=路程/时间 has.
  [/(?<=^[^=]*\p{Script=Han})\/(?=\p{Script=Han}[^=]*$)/gu, '、'],
  // m/V, 1/(x+1), but neither 1/2 nor have/has
  [/(?<!\d|[a-z]{2})\/(?![a-z]{2})|\/(?=[a-z(](?![a-z]))/g, '÷'],
]
const TOLD: readonly Rule[] = [
  // 8:00-9:30, 第(1)~(3)题
  [/(?<=\p{Co}|\(\d+\)) ?[-–—~] ?(?=[\d\p{Co}(])/gu, ' 到 '],
  // a-b
  [/(?<=(?<![A-Za-z])[a-z]|[\d)]) ?- ?(?=[A-Za-z]\b|[\d([])/g, '−'],
  // 求2A-3B
  [/(?<=[求算简] ?\d?[A-Z])-/g, '−'],
  // 气温-5℃
  [/(?<![\w)-])-(?=\d|[a-z]\b|[(√□|])/g, '−'],
]

/** Two amounts: 3-5, 20元-8元, 25%-30% */
const PAIR = new RegExp(
  String.raw`((?<![\w)])-)?(\d+(?:\.\d+)?)( ?(?:[%°\p{Co}]|\p{Script=Han}?${NOUN})?) ?[-–—] ?(?=(第|P|公?元?前)?(\d+(?:\.\d+)?(?:/\d)?))`,
  'gu',
)
/** Days, pages and the like are never lessened. */
const IS_PLACE = /[年月日号页题课章节班]/

/** The plain reading: up to a larger number it is a range, down to a smaller one a difference. */
const sayPairs = (clause: string): string =>
  clause.replace(PAIR, (_, minus = '', from: string, unit: string, place: string, to: string) => {
    const isRange = place || IS_PLACE.test(unit) || (!minus && Number(from) < Number(to))
    return minus + from + unit + (IS_SCORE.test(clause) ? '∶' : isRange ? ' 到 ' : '−')
  })

/** 24/6 is a division, 3/4 a part of something. */
const sayDivisions = (clause: string): string =>
  clause.replace(/(\d+) ?\/ ?(\d+)/g, (fraction, above: string, below: string) =>
    Number(above) > Number(below) && Number(above) % Number(below) === 0 ? `${above}÷${below}` : fraction,
  )

/** =点燃=, =(MnO₂)=, —高温→, →[通电] */
const REACTION =
  /[=—]+[(（]?(点燃|加热|高温|通电|电解|光照|催化剂|[△Δ]|MnO[2₂])[)）]?(?:[=—]+→?|→)|—([^—→]+)→|→ ?\[([^\]]+)\]/g

const NUMBER = String.raw`\d(?:[\d,.]*\d)?`
const AMOUNT = String.raw`(${NUMBER}|[□\p{Co}])`
/** What is written on one side of a number and said on the other. */
const AMOUNTS: readonly Rule[] = [
  // log₂8
  [/log_?([₀-₉]+|(?<=_)[a-z]|\p{Co}) ?([\d.]+|[A-Za-z]|\([^()]*\))/gu, ' 以 $1 为底 $2 的对数'],
  // 0.1 and 6 with a dot above it
  [/(\d+\.\d*?)(\d)\u0307(?:(\d*)(\d)\u0307)?/g, '$1$2$3$4，$2$3$4 循环'],
  // 50%, x%
  [new RegExp(`${AMOUNT} ?%|([a-z])%`, 'gu'), ' 百分之 $1$2'],
  [new RegExp(`${AMOUNT} ?‰`, 'gu'), ' 千分之 $1'],
  // ¥5, 5¥, ¥5元
  [new RegExp(`¥ ?${AMOUNT}(?: ?元)?|${AMOUNT} ?¥`, 'gu'), ' $1$2 元'],
  // $5, 5$; beside anything else $ is also what is left of a formula that has no other end.
  [new RegExp(`\\$ ?(${NUMBER})|(${NUMBER}) ?\\$`, 'g'), ' $1$2 美元'],
]

export function sayClause(clause: string, hold: Hold, isFormula = false): string {
  const plain = sayUnits(clause, hold).replace(REACTION, (_, ...[named, above, behind]: string[]) =>
    hold(` 在 ${(named ?? above ?? behind!).replace(/[△Δ]/, '加热')} 的条件下生成 `),
  )
  const isCalculated = isFormula || CALCULATES.test(plain)
  const shared = sayDivisions(apply(ANYWHERE, plain))
  const settled = isCalculated ? apply(CALCULATED, shared) : apply(TOLD, sayPairs(shared))
  const words = apply(AMOUNTS, settled)
    .replace(/ +/g, ' ')
    .replace(/\|([^|\p{Script=Han}]{1,40})\|/gu, (_, inner: string) =>
      hold(`${sayClause(inner, hold, true)} 的绝对值`),
    )
  const isReaction = /[A-Z][a-z]?[₂-₉2-9]|[⁺⁻]/.test(clause)
  // 1. √ 2. × 3. √
  const marked = /^[^=]*✓[^=]*$/.test(words) ? words.replace(/(?<![或打画划]["“]?)×(?!\d)/g, '✗') : words
  return saySigns(isReaction ? marked.replaceAll('→', '⟶') : marked)
}

export function sayText(text: string, hold: Hold): string {
  const settled = text
    .replace(FIXED, (fixed) => hold(isDate(fixed) ? fixed : fixed.replaceAll('-', ' ')))
    // 得分:85/100
    .replace(/(?<=分[是为:： ]*|[得考]了? ?)(\d+)\/(1\d0)(?: ?分)?/g, '$1 分，满分 $2')
    .replace(/[^，。；！？\n]+/g, (part) =>
      part.replace(HAS_RATIO.test(part) ? ANY_RATIO : RATIO, (ratio) => ratio.replace(/[:：]/g, '∶')),
    )
    .replace(TIME, (time) => hold(time.replaceAll('：', ':')))
  return apply(COLONS, settled).replace(/[^，。；！？：\n]+/g, (clause) => sayClause(clause, hold))
}

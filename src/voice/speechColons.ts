/** Tells what each colon of a sentence stands for: a pause behind a label, the sign of a ratio, or part of a time. */

/** The colon of a time, and any other one that is said as it is written. */
export const AS_WRITTEN = '\ue002'

const NAMES =
  '例|[^\\s第]*题目?|空|图|表|小?组|步骤|方法|解法|答案|选项|练习|变式|情况|规律|任务|段落|算式|验算|口算|实验|性质|比较.+和'

/** By what stands on either side; the first row that fits tells the colon, and any other one stays: a pause already. */
const COLONS: readonly (readonly [left: RegExp, right: RegExp, told: string])[] = [
  // 例1：25 个苹果, 比较 0.7 和 0.65：0.7=0.70, but not 例1：读题
  [new RegExp(`^ ?(?:${NAMES})(?: ?[-\\d./]+ ?：|[-\\d./]+:)$`), /^ ?[^ \p{Script=Han}]/u, '，'],
  // 例 1: 25 个苹果, but not 这道题 3:4
  [new RegExp(`^ ?(?:${NAMES}) [-\\d./]+:$`), /^ [^ \p{Script=Han}]/u, '，'],
  // 7:50→8:10：20 分钟, 8:30:15
  [new RegExp(`${AS_WRITTEN}\\d\\d ?[:：]$`), /^/, ''],
  // 8:30
  [/(?<![\d.])(?:[01]?\d|2[0-4])[:：]$/, /^[0-5]\d(?!\d)/, AS_WRITTEN],
  // 商是8：24÷3=8, 两边同乘 6：3(x-1)=2x
  [/\d ?[:：]$/, /^ ?[√\d./²]+(?: ?[+×÷*<>∶个元份]| ?分之| ?[-−] ?\d|[a-z(])/, '，'],
  // 3:5, 1：√3; AB:BC, R₁:R₂, ∠A:∠B, a:b; 比例尺=图上距离：实际距离
  [/[\d□%] ?[:：]$/, /^ ?[√\d□]/, '∶'],
  [/(?:[A-Z]|\b[a-z])[₀-₉]?:$/, /^∠?(?:[A-Z]|[a-z]\b)/, '∶'],
  [/= ?图上距离 ?[:：]$/, /^ ?实际距离/, '∶'],
]

/** 甲:乙:丙=2:3:4 has as many terms on either side; what more stands before it is a label: 比例：盐:水=3:100 */
const TERM = String.raw`(?:[\d.]{1,9} )?[^\s:：=比]{1,20}`
const VALUE = String.raw`(?:[\d.]{1,9} )?[^\s:：=\p{Script=Han}]{1,20}`
const PROPORTIONS = ['{2}', '{1}'].map(
  (more) => new RegExp(`${TERM}(?: ?[:：] ?${TERM})${more} ?= ?${VALUE}(?: ?[:：] ?${VALUE})${more}`, 'gu'),
)
const asRatio = (found: string) => found.replace(/ ?[:：] ?/g, '∶')

/** What could be a time is a score here: 21:18 赢了, 第一局 11-9 */
const SCORE = /比分|打成|\d ?(?:[赢输胜]|[获战]胜|领先)|局\D{0,9}\d+-|-\d+\D{0,9}局/
/** It is one here. */
const TIMES: readonly RegExp[] = [
  // 早上 8:30, 3:30 p.m., 3:05
  /[早晚午]|\d ?[ap]\.?m|[:：]0\d/,
  // 9 时 45 分 = 9:45, 8:45 再过 40 分钟 = 9:25
  /\d ?时 ?\d|过 ?\d+ ?[分小]/,
  // 8:30+1:45=10:15, 9:30-15 分=9:15, 8:45+40=9:25
  /[-+−] ?\d+ ?(?:[:：分小]|= ?\d+[:：])/,
  // 8:45 到 9:25 = 40 分钟
  /=[^:：=]*\d ?[(（]?(?:分钟?|小?时|秒)[)）]?$/,
]
/** It is a ratio here: 12:18 的比值, 比是 12:18, 把 12:18 化简, 12:18=2/3, 3:5 */
const RATIO =
  /比[例值]|最简[整比]|比[就是等于为]* ?\d|按 ?\d|把.*化|化简 ?\d|糖水|兑[^换]|(?<!:\d)\d[:：]\d(?![\d:：])|[∶=]/

export function tellColons(sentence: string): string {
  const isScore = SCORE.test(sentence)
  const scored = isScore ? sentence.replace(/(\d)[-–—](\d)/g, '$1∶$2') : sentence
  if (!/[:：]/.test(scored)) return scored
  const hasTimes = !isScore && (TIMES.some((told) => told.test(sentence)) || !RATIO.test(sentence))
  const rows = COLONS.filter(([, , told]) => hasTimes || told !== AS_WRITTEN)
  const marked = hasTimes ? scored : PROPORTIONS.reduce((text, terms) => text.replace(terms, asRatio), scored)
  /** What the colon before was told for. */
  let last = ''
  return marked.replace(/[^:：]+[:：]?/g, (left, at: number) => {
    const right = marked.slice(at + left.length)
    const row = rows.find(([before, behind]) => before.test(last + left) && behind.test(right))
    last = row?.[2] ?? ''
    return left.replace(/ ?[:：]$/, last || '$&')
  })
}

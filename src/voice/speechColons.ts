/** Tells what each colon of a sentence stands for: a pause behind a label, the sign of a ratio, or part of a time. */

/** The colon of a time, and any other one that is said as it is written. */
export const AS_WRITTEN = '\ue002'

const NAMES =
  '例|\\S*题目?|空|图|表|小?组|步骤|方法|解法|答案|选项|练习|变式|情况|规律|任务|段落|算式|验算|口算|实验|性质'
/** 例1：25 个苹果, 比较 0.7 和 0.65：0.7=0.70 */
const LABEL = new RegExp(`^ ?(?:(?:${NAMES}) ?\\d+|比较.+和.+)$`)
/** 商是8：24÷3=8 */
const CALCULATION = /^[√\d./²]+(?: ?[+×÷*<>∶个元份]| ?分之| ?[-−] ?\d|[a-z(])/

/** What could be a time is a score here: 21:18 赢了, 第一局 11-9 */
const SCORE = /比分|打成|\d ?(?:[赢输胜]|[获战]胜|领先)|局\D*\d+-|-\d+\D*局/
/** It is one here: 早上 8:30, 3:05, 8:30=8时30分, 8:30+1:45=10:15 */
const TIME = /[早晚午]|=\d+时|[:：]0\d|[-+−] ?\d+ ?[:：分小]/
/** It is a ratio here: 12:18 的比值, 比是 12:18, 把 12:18 化简, 12:18=2/3, 3:5 */
const RATIO = /比[例值]|比[就是等于为]* ?\d|按 ?\d|把.*化|化简 ?\d|糖水|兑[^换]|\d[:：]\d(?![\d:：])|[∶=]/

/** 甲:乙:丙=2:3:4 has as many terms on either side; what more stands before it is a label: 比例：盐:水=3:100 */
const [TERM, VALUE] = ['(?:\\d+ )?[^\\s:：=比]{1,20}', '[^\\s:：=\\p{Script=Han}]{1,20}']
const PROPORTIONS = [2, 1].map(
  (more) =>
    new RegExp(`${TERM}(?: ?[:：] ?${TERM}){${more}} ?= ?${VALUE}(?: ?[:：] ?${VALUE}){${more}}`, 'gu'),
)
const asRatio = (found: string) => found.replace(/ ?[:：] ?/g, '∶')

export function tellColons(sentence: string): string {
  const isScore = SCORE.test(sentence)
  const scored = isScore ? sentence.replace(/(\d)[-–—](\d)/g, '$1∶$2') : sentence
  if (!/[:：]/.test(scored)) return scored
  const hasTimes = !isScore && (TIME.test(sentence) || !RATIO.test(sentence))
  const told = hasTimes ? scored : PROPORTIONS.reduce((text, terms) => text.replace(terms, asRatio), scored)

  const tell = (colon: string, left: string, right: string): string => {
    if (LABEL.test(left)) return /^\p{Script=Han}/u.test(right) ? colon : '，'
    if (hasTimes && /(?<![\d.])(?:[01]?\d|2[0-4])$/.test(left) && /^[0-5]\d(?!\d)/.test(right))
      return AS_WRITTEN
    if (/= ?图上距离$/.test(left) || (colon === ':' && /[A-Z]$/.test(left) && /^[A-Z]/.test(right)))
      return '∶'
    if (!/[\d□%]$/.test(left) || !/^[√\d□]/.test(right)) return colon
    return CALCULATION.test(right) ? '，' : '∶'
  }
  const parts = told.split(/( ?[:：] ?)/)
  return parts.map((part, at) => (at % 2 ? tell(part, parts[at - 1]!, parts[at + 1]!) : part)).join('')
}

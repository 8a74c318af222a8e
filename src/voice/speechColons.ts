/** Tells what each colon of a sentence stands for: a pause behind a label, the sign of a ratio, or part of a time. */

/** The colon of a time, and any other one that is said as it is written. */
export const AS_WRITTEN = '\ue002'

const NAMES =
  '例|题|空|图形?|表|组|步骤?|方法|解法|思路|问题|答案|选项|练习|变式|情况|规律|任务|段落|算式|[验计口]算|实验|活动|结论|类型|错误|原因|[要重考]点|提示|Part|Step|Day|Unit|Lesson'
/** Where a colon between numbers ends a label */
const LABEL = new RegExp(
  [
    // 例1：25 个苹果
    String.raw`(?:：|:(?= ))(?<=(?<![A-Z比地])(?:${NAMES}) ?\d+ ?.)(?! ?\p{Script=Han}) ?`,
    // What it names is taken up: 比较 3/4 和 2/3：3/4=9/12
    String.raw`(?:：|:(?= ))(?<=\d ?.) ?(?=(\d[\d./:]*) ?[=<>])(?<=(?<![\d./:])\1(?![\d./:])[^，：=]*. ?)`,
    // 每份是5：5×3=15, 余数是1：1个分不出去
    String.raw`[:：](?<=\d ?.) ?(?=[√\d][\d./²³]*(?: ?(?:[+×÷*个份元支根条张块]|[-−] ?\d|分之)|[(（]?[a-z]))`,
  ].join('|'),
  'gu',
)

/** 下午 3:20 = 15:20, 8:30+1:45=10:15, 9:45-9:10=35分钟, 0:00 */
const CLOCK =
  /(?:[上下中]午|[早晚]上) ?\d|计时法|:\d\d ?[ap]m\b|[:：](?:0\d|\d\d ?[-+−] ?\d+ ?(?:[:：]|小?时|分))/i
const TIME = /(?<![\d.]|\d[:：∶])(?:[01]?\d|2[0-4])[:：][0-5]\d(?:[:：][0-5]\d)?(?![\d.]|[:：]\d)/g

/** 甲:乙=3:4, ∠A:∠B:∠C=1:2:3, 比例尺=图上距离：实际距离; what stands before it is a label: 后项是18：12：18=2：3 */
const SIDE = String.raw`(?:[\d.]{1,9} )?(?:\([^()]{1,20}\)|[^\s:：∶=()]){1,20}`
const NEXT = String.raw` ?[:：∶] ?`
const VALUE = String.raw`[^\s:：∶=\p{Script=Han}]{1,20}`
const PROPORTION = new RegExp(
  `(?:(?<=\\d) ?： ?(?=\\d))?${SIDE}${NEXT}${SIDE}(?:${NEXT}${SIDE} ?= ?${VALUE}${NEXT}| ?= ?)${VALUE}${NEXT}${VALUE}|(?<== ?图上距离) ?[:：] ?`,
  'gu',
)

/** 21:18 赢了, 第一局：11-9 */
const SCORE = /比分|打成|\d ?(?:[赢输胜]|[获战]胜|领先)|局\D*\d+-\d|\d-\d+\D*局/
/** Signs and words that make a ratio of what could be a time. */
const RATIO = [
  // 6:10可以写成3:5, 12:18=2/3, but not 8:30=8时30分
  /∶|\d[:：]\d(?![\d:：/])|[:：]\d+ ?= ?[\d./]+(?![\d./时点分小])/,
  // 12:18 的比值, 面积比就是 9:16, but not 比 9:30 早
  /比[例值分]|之比|最简[整比]|(?:比(?:就?是|等于|为)?|化简|按) ?\d(?!.*[早晚])/,
  // 糖水是1:10, 把 12:18 化简
  /(?:兑\p{Script=Han}{1,4}|[盐糖]水是?) ?\d|把 ?[\d:：]+ ?化/u,
]
/** 3:5, 1:√3, AB:CD, ∠1:∠2 */
const BETWEEN =
  /(?<=[\d□%]) ?[:：] ?(?=[√\d□])|(?<=(?<![A-Za-z])[A-Za-z]{1,3}[₀-₉]?|[∠△][A-Z\d]{1,3}|[a-z]\)):(?=[∠△]|[A-Za-z]{1,3}(?![A-Za-z-]))/g

const asTime = (time: string) => time.replace(/[:：]/g, AS_WRITTEN)
const asRatio = (found: string) => found.replace(/^ ?： ?(?=\d)/, '，').replace(/ ?[:：] ?/g, '∶')

export function tellColons(sentence: string): string {
  const isScore = SCORE.test(sentence)
  const scored = isScore ? sentence.replace(/(?<=\d)[-–—](?=\d)/g, '∶') : sentence
  if (!/[:：]/.test(scored)) return scored
  if (!isScore && CLOCK.test(sentence)) return scored.replace(TIME, asTime)
  const told = scored.replace(LABEL, '，').replace(PROPORTION, asRatio)
  const isRatio = isScore || RATIO.some((sign) => sign.test(told))
  return told.replace(TIME, (time) => (isRatio ? asRatio(time) : asTime(time))).replace(BETWEEN, '∶')
}

/** Understands how long a pupil says the work will take. */
import { parseChineseNumerals } from '../../common/text/numerals'

const NUMBER = String.raw`(\d+(?:\.\d+)?)`
const AND_A_HALF = new RegExp(`${NUMBER}(?:个?半个?小时|个?小时半)`, 'g')
/** Of "30 to 40 minutes" the later number counts. */
const RANGE_START =
  /\d+(?:\.\d+)?(?:分钟?|个?小时)?(?:到|至|是|或者?|[-–—~～])(?=\d+(?:\.\d+)?(?:分|个?小时|min))/gi
/** Marks (得了10分) and time that is over (写了30分钟) are no plan. */
const NO_PLAN = /[得题]了?\d+分(?!钟)|[写做用花读背抄看练学]了\d/
const DURATION = new RegExp(String.raw`^ *(?:${NUMBER}个?小时)? *(?:${NUMBER}(?:分钟?|mins?)?)? *$`, 'i')
/** Any other word around a number makes it a number of something else. */
const AROUND =
  /大概|大约|约|差不多|估计|预计|可能|应该|也许|计划|打算|准备|需要|最多|至少|左右|上下|以内|之内|完成|做完|写完|时间|今天|这次|作业|老师|我|你|想|要|得|用|花|做|写|给|就|够|能|会|可以|行|好|那|先|嗯|呃|额|的|了|吧|啊|哦|呀|呢|嘛|(?!(?<=\d)\.\d)[\p{P}\p{S}]/gu
/** The same around a duration, which says by itself what it counts. */
const AROUND_DURATION =
  /觉得|感觉|希望|争取|尽量|保证|不到|不超过|超过|全部|总共|这些|这份|这个|搞定|弄完|做好|写好|读完|背完|抄完|结束|开始|现在|语文|数学|英语|物理|化学|生物|历史|地理|政治|科学|再|还|才|来|[以之]?[内后]|把|它|读|背|抄|看|练|学|是|吗|哈|啦|呗|哎/g

/** What follows a correction counts, if a number does. */
const CORRECTED =
  /^.*(?:(?<!对)不对|(?<!是)不是|(?<=时|分|钟)不(?=\d)|不不|哦不|[，,。]不[，,。]|[说讲]?错了|不够|改成|换成|还是(?=.*吧))(?=\D{0,12}[\d半])/
/** Shorter names of the same durations, as they are said. */
const SPOKEN: readonly (readonly [RegExp, string])[] = [
  [/[，,]?(?:(?:可以|行|好|够)吗|[行好够可]不[行好够可]以?)[啊呀]?[？?]?$/, ''],
  [/(\d)(?:多|来)(?=个|分|小时|钟)/g, '$1'],
  [/个多(?=小时|钟)/g, '个'],
  [/钟头|个钟(?!头)/g, '小时'],
  [/(?<=\d个?小时)[又加](?=\d+分)/g, ''],
]
const MEASURED = new RegExp(
  String.raw`(?<![点\d.])(?:${NUMBER}个?小时)?(?:${NUMBER}(?:分钟|mins?(?![a-z])|分(?=[，。,.吧啊]|$)))?`,
  'gi',
)

/** Other numbers and other subjects: an exercise is read out, or something is asked. */
const EXERCISE =
  /小[明红刚华丽军芳强]|[甲乙丙]|千米|公里|速|行驶|汽车|火车|走路|骑车|等于|答案|是不是|考试|节课|电影|电视|动画|多[少远久长]|几[个分]|怎么|什么|为什么|每|[+\-×÷=]\d|[加减乘除]\d/
/** Time that is over, that is left until something else, or in which nothing is written. */
const OTHER_TIME =
  /昨天|前天|上次|已经|刚才|花了|过了|过去|还有\d|还剩|剩下|休息|玩|回来|回家|出门|上课|下课|睡|吃|喝|厕所|等我|等一?等|[写做用花读背抄看练学想等]了\d|\d(?:小时|分钟?)(?:了|[以之]?后[^写做完]*(?:开始|再)|[以之]?前.{0,8}了)|写不完|做不完|来不及|不够|太[长短久多少]/
/** Several durations belong together only as parts of one plan. */
const PARTS = /再|然后|接着|加|和|语文|数学|英语|物理|化学|生物|历史|地理|政治|科学/

/** One duration among other words. */
function amongWords(plain: string): number | undefined {
  if (EXERCISE.test(plain) || OTHER_TIME.test(plain)) return undefined
  const found = [...plain.matchAll(MEASURED)].filter(([whole]) => whole)
  if (!found.length || (found.length > 1 && !PARTS.test(plain))) return undefined
  return found.reduce(
    (total, [, hours = 0, minutes = 0]) =>
      total + Math.round(Number(hours) * 60) + Math.round(Number(minutes)),
    0,
  )
}

const MAX_MINUTES = 12 * 60
/** Whoever says more than that says something else too. */
const LONGEST = 80

const inLimits = (minutes: number | undefined) =>
  minutes && minutes > 0 && minutes <= MAX_MINUTES ? minutes : undefined

/** Says that a number is a plan, also when it stands alone. */
const PLANS = /计划|打算|预计|估计|准备|[写做背抄读]完|完成|搞定/

/**
 * The minutes that a pupil says he will need; nothing rather than a doubtful number. A number without a unit may also
 * answer something else that he was asked: unless `bare` it needs a word that tells.
 */
export function parsePlannedMinutes(text: string, bare = true): number | undefined {
  if (text.length > LONGEST) return undefined
  // These are no numbers.
  const numbers = parseChineseNumerals(
    text.replace(/一[共定下]/g, '').replace(/[俩仨]/g, (n) => (n === '俩' ? '两个' : '三个')),
  )
  const plain = SPOKEN.reduce(
    (said, [pattern, full]) => said.replace(pattern, full),
    numbers.replace(CORRECTED, ''),
  )
    .replace(/(\d)刻钟?/g, (_, quarters: string) => `${Number(quarters) * 15}分钟`)
    .replace(AND_A_HALF, (_, hours: string) => `${Number(hours) + 0.5}小时`)
    .replace(/半个?(?:小时|钟)/g, '0.5小时')
    .replace(RANGE_START, '')
  if (NO_PLAN.test(plain)) return undefined
  // Blanks in their place keep two numbers apart.
  const words = plain.replace(AROUND, ' ')
  const alone = Number(/^ *(\d+) *$/.exec(words)?.[1])
  if (alone) return alone >= 5 && alone <= 600 && (bare || PLANS.test(text)) ? alone : undefined
  const [, hours = 0, minutes = 0] =
    DURATION.exec(plain.replace(AROUND_DURATION, ' ').replace(AROUND, ' ')) ?? []
  if ((!hours && !minutes) || (!hours && !/\d(?:分|min)/i.test(plain))) return inLimits(amongWords(plain))
  if (OTHER_TIME.test(plain)) return undefined
  return inLimits(Math.round(Number(hours) * 60) + Math.round(Number(minutes)))
}

const ASKS_FOR_PLAN =
  /(?:计划|打算|准备|预计|估计|想用|[写做背抄读]完|完成)[^。！？?]{0,20}(?:多久|多长时间|多少时间|几分钟|多少分钟|几点)|(?:多久|多长时间|几分钟|多少分钟|多少时间)[^。！？?]{0,12}(?:[写做背抄读]完|完成)/
const ASKS = /[?？](?:[^。！？?]{0,12})$/
/** Their time is worked out, not planned. */
const EXERCISE_HEROES = /小[明红刚华丽军芳强]|他们?|她们?|[甲乙丙]/
/** Asked how far he is, a pupil may ask for more time; a bare number still counts something else. */
const PROGRESS = /时间到|[写做背抄读](?:完|好|到哪|得怎么样|得如何)|进度|还[要需]多久/
/** More time, counted from now on. */
const MORE =
  /还[要得需]|再[给写做用要加来]?(?:我)?[\d一二两三四五六七八九十半]|多给|延长|加[\d一二两三四五六七八九十半]/

/**
 * The plan that words of the pupil make after what the coach has said last: "十五" may be the result of a sum. `elapsed`
 * are the minutes that he has worked already.
 */
export function plannedAfter(
  coach: string,
  text: string,
  { first, elapsed }: { first: boolean; elapsed: number },
): number | undefined {
  const asked = ASKS_FOR_PLAN.test(coach) && !EXERCISE_HEROES.test(coach)
  const asksHowFar = PROGRESS.test(coach) && !EXERCISE_HEROES.test(coach) && MORE.test(text)
  const answersOther = ASKS.test(coach.trim()) && !asked && !asksHowFar
  if (answersOther && !PLANS.test(text)) return undefined
  const minutes = parsePlannedMinutes(text, asked || first)
  return minutes && minutes + (MORE.test(text) ? elapsed : 0)
}

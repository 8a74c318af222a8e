/** Understands how long a pupil says the work will take. */

const DIGITS = ['零〇', '一壹', '二两贰', '三叁', '四肆', '五伍', '六陆', '七柒', '八捌', '九玖']
const UNITS = new Map([
  ['十', 10],
  ['百', 100],
])

function valueOf(numeral: string): number {
  let total = 0
  let digit: number | undefined
  for (const char of numeral) {
    const unit = UNITS.get(char)
    if (unit) {
      total += (digit ?? 1) * unit
      digit = undefined
    } else {
      digit = DIGITS.findIndex((same) => same.includes(char))
    }
  }
  return total + (digit ?? 0)
}

/** The text without blanks and with all its numerals as ASCII digits. */
export const parseChineseNumerals = (text: string): string =>
  text
    .replace(/[０-９]/g, (char) => char.normalize('NFKC'))
    .replace(/\s+/g, '')
    .replace(new RegExp(`[${DIGITS.join('')}十百]+`, 'g'), (numeral) => String(valueOf(numeral)))

const NUMBER = String.raw`(\d+(?:\.\d+)?)`
const AND_A_HALF = new RegExp(`${NUMBER}(?:个?半个?小时|个?小时半)`, 'g')
/** Of "30 to 40 minutes" the later number counts. */
const RANGE_START = /\d+(?:\.\d+)?(?:到|至|[-–—~～])(?=\d+(?:\.\d+)?(?:分|个?小时|min))/gi
/** Marks (得了10分) and time that is over (写了30分钟) are no plan. */
const NO_PLAN = /得了?\d+分(?!钟)|[写做用花读背抄看练学]了\d/
const DURATION = new RegExp(String.raw`^ *(?:${NUMBER}个?小时)? *(?:${NUMBER}(?:分钟?|mins?)?)? *$`, 'i')
/** Any other word around a number makes it a number of something else. */
const AROUND =
  /大概|大约|约|差不多|估计|预计|可能|应该|也许|计划|打算|准备|需要|最多|至少|左右|上下|以内|之内|完成|做完|写完|时间|今天|这次|作业|老师|我|你|想|要|得|用|花|做|写|给|就|够|能|会|可以|行|好|那|先|嗯|呃|额|的|了|吧|啊|哦|呀|呢|嘛|(?!(?<=\d)\.\d)[\p{P}\p{S}]/gu
/** The same around a duration, which says by itself what it counts. */
const AROUND_DURATION =
  /觉得|感觉|希望|争取|尽量|保证|不到|不超过|超过|全部|总共|这些|这份|这个|搞定|弄完|做好|写好|读完|背完|抄完|结束|开始|现在|语文|数学|英语|物理|化学|生物|历史|地理|政治|科学|再|还|才|来|[以之]?[内后]|把|它|读|背|抄|看|练|学|是|吗|哈|啦|呗|哎/g

const MAX_MINUTES = 12 * 60
/** Whoever says more than that says something else too. */
const LONGEST = 80

/** The minutes that a pupil says he will need; nothing rather than a doubtful number. */
export function parsePlannedMinutes(text: string): number | undefined {
  if (text.length > LONGEST) return undefined
  // These are no numbers.
  const plain = parseChineseNumerals(text.replace(/一[共定下]/g, ''))
    .replace(AND_A_HALF, (_, hours: string) => `${Number(hours) + 0.5}小时`)
    .replace(/半个?小时/g, '0.5小时')
    .replace(RANGE_START, '')
  if (NO_PLAN.test(plain)) return undefined
  // Blanks in their place keep two numbers apart.
  const words = plain.replace(AROUND, ' ')
  const bare = Number(/^ *(\d+) *$/.exec(words)?.[1])
  if (bare) return bare >= 5 && bare <= 600 ? bare : undefined
  const [, hours = 0, minutes = 0] =
    DURATION.exec(plain.replace(AROUND_DURATION, ' ').replace(AROUND, ' ')) ?? []
  if (!hours && !/\d(?:分|min)/i.test(plain)) return undefined
  const total = Math.round(Number(hours) * 60) + Math.round(Number(minutes))
  return total > 0 && total <= MAX_MINUTES ? total : undefined
}

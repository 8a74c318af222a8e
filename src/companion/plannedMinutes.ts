/** Understands how long the work is to take. */
import { parseChineseNumerals } from '../../common/text/numerals'

const MAX_MINUTES = 12 * 60
/** Nobody says it in more words. */
const LONGEST = 80

/** The minutes that a pupil names in answer to the coach, as in 一个半小时 or 四十吧. */
export function parsePlannedMinutes(text: string): number | undefined {
  const plain = parseChineseNumerals(text.slice(0, LONGEST))
    .replaceAll('钟头', '小时')
    // 八点二十 says until when, not how long.
    .replace(/\d+[点:：]\d+/g, '')
    .replace(/(\d+)个?(?:半个?小时|小时半)/, '$1.5小时')
    .replace(/半个?小时/, '0.5小时')
  const number = (pattern: RegExp) => Number(pattern.exec(plain)?.[1] ?? 0)
  const timed = number(/(\d[\d.]*)个?小时/) * 60 + number(/(\d)刻钟/) * 15 + number(/(\d[\d.]*)(?:分|min)/i)
  // The number of 第12题 counts no minutes, nor does that of 三点.
  const bare = number(/(\d+)(?:$|[吧左就，。！])/)
  const minutes = Math.round(timed || (bare >= 5 && bare <= 600 ? bare : 0))
  return minutes > 0 && minutes <= MAX_MINUTES ? minutes : undefined
}

/** What a pupil asks or tells says nothing of his plan: 汽车2小时行驶多少千米, 已经写了十分钟. */
const NO_PLAN = /[？?]|怎么|多少|几|[写做]了/
/** A clause that tells a time in hardly another word. */
const TIME_ALONE = /^[^了]{0,4}?(?:\d[\d.]*|半)个?半?(?:分钟?|小时|钟头|刻钟).{0,4}$/

/** The minutes in the first answer to the coach, who has asked for them, as in 十分钟吧，你教我背好不好？ */
export function firstPlannedMinutes(text: string): number | undefined {
  if (!NO_PLAN.test(text)) return parsePlannedMinutes(text)
  // 嗯 and 老师 may stand before it.
  const told = text.split(/[，。！,!]/).find((clause) => clause.length > 2) ?? ''
  return TIME_ALONE.test(parseChineseNumerals(told)) && !NO_PLAN.test(told)
    ? parsePlannedMinutes(told)
    : undefined
}

/** 再给我十分钟 counts from now on, 延长十分钟 from the end of the plan. */
const MORE = /再|还[要得需]/
const LONGER = /延长|多给|加\d/

/**
 * The plan to which the coach agrees by 好，按 30 分钟来. It names the minutes that the pupil has said; when he asked for
 * more time, they come on top of the `elapsed` or `planned` ones.
 */
export function agreedMinutes(
  said: string,
  reply: string,
  elapsed: number,
  planned: number,
): number | undefined {
  const agreed = Number(/^好.{0,4}按(\d+)分钟来(?!\p{L})/u.exec(parseChineseNumerals(reply))?.[1])
  if (!agreed || agreed !== parsePlannedMinutes(said)) return agreed || undefined
  if (LONGER.test(parseChineseNumerals(said))) return agreed + Math.max(elapsed, planned)
  // Nobody asks for more to have less than before.
  return MORE.test(said) ? Math.max(agreed + elapsed, planned) : agreed
}

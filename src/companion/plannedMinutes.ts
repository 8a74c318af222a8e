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

const NUMBER = '(?<!\\d)(\\d+(?:\\.\\d+)?)'
const AND_A_HALF = new RegExp(`${NUMBER}(?:个?半个?小时|个?小时半)`, 'g')
const HOURS = new RegExp(`${NUMBER}个?小时`)
/** No marks (得了10分), fractions (3分之1) or lengths (5分米). */
const MINUTES = new RegExp(`(?<![得扣考满]了?)(?<![\\d.])${NUMBER}(?:分(?![之米数])|mins?)`, 'i')
const BARE = new RegExp(`^${NUMBER}$`)
/** What pupils say around the plain number of minutes that they plan; any other word makes it a number of something. */
const AROUND =
  /大概|大约|约|差不多|估计|预计|可能|应该|也许|计划|打算|准备|需要|最多|至少|左右|上下|以内|之内|完成|做完|写完|时间|今天|这次|作业|老师|我|你|想|要|得|用|花|做|写|给|就|够|能|会|可以|行|好|那|先|嗯|呃|额|的|了|吧|啊|呢|哦|呀|嘛|[\p{P}\p{S}]/gu

/** "Very" and not ten minutes, unless what follows says how the time is used. */
const VERY =
  /(?<![\d零〇一二两三四五六七八九十百])十分(?=\p{Script=Han})(?!钟|吧|左右|就|以?内|之内|够|后|可以|能?[写做]完|完成)/gu

const MAX_MINUTES = 12 * 60

/** The minutes that a sentence names; nothing rather than a doubtful number. */
export function parsePlannedMinutes(text: string): number | undefined {
  const plain = parseChineseNumerals(text.replace(/\s+/g, '').replace(VERY, '很'))
    .replace(AND_A_HALF, (_, hours: string) => `${Number(hours) + 0.5}小时`)
    .replace(/半个?小时/g, '0.5小时')
  const hours = HOURS.exec(plain)?.[1]
  const minutes = MINUTES.exec(plain)?.[1]
  if (hours === undefined && minutes === undefined) return bareMinutes(plain)
  const total = Math.round(Number(hours ?? 0) * 60) + Math.round(Number(minutes ?? 0))
  return total > 0 && total <= MAX_MINUTES ? total : undefined
}

function bareMinutes(plain: string): number | undefined {
  // A decimal point is no punctuation.
  const number = BARE.exec(plain.replace(/(\d)\.(?=\d)/g, '$1点').replace(AROUND, ''))?.[1]
  const bare = Math.round(Number(number))
  return bare >= 5 && bare <= 600 ? bare : undefined
}

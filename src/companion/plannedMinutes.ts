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

const NUMBER = '(\\d+(?:\\.\\d+)?)'
const AND_A_HALF = new RegExp(`${NUMBER}(?:个?半个?小时|个?小时半)`, 'g')
const HOURS = new RegExp(`${NUMBER}个?小时`)
/** No marks (得了10分), fractions (3分之1) or lengths (5分米). */
const MINUTES = new RegExp(`(?<![得扣考满]了?)(?<![\\d.])${NUMBER}(?:分(?![之米数])|mins?)`, 'i')
const FIRST = new RegExp(NUMBER)
/** What makes a number belong to something else: 第12题, 12页, 3x+15. */
const COUNTS_BEFORE = /[第a-z=+\-−×÷*/^√<>(（]$/i
const COUNTS_BEHIND =
  /^[点题页道个课章节单行段句字词遍次篇张条问空步组种项号班年月日岁元块角倍度厘毫千公米克斤升%°a-z=+\-−×÷*/^<>]/i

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
  const found = FIRST.exec(plain)
  if (!found) return undefined
  const behind = plain.slice(found.index + found[0].length)
  if (COUNTS_BEFORE.test(plain.slice(0, found.index)) || COUNTS_BEHIND.test(behind)) return undefined
  const bare = Math.round(Number(found[1]))
  // Marks and fractions were refused above and are no plain number either.
  return !behind.startsWith('分') && bare >= 5 && bare <= 600 ? bare : undefined
}

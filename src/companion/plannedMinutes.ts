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
const MINUTES = new RegExp(`${NUMBER}(?:分|mins?)`, 'i')
const BARE = new RegExp(`${NUMBER}(点?)`)

const MAX_MINUTES = 12 * 60

/** The minutes that a sentence names; nothing rather than a doubtful number. */
export function parsePlannedMinutes(text: string): number | undefined {
  const plain = parseChineseNumerals(text)
    .replace(AND_A_HALF, (_, hours: string) => `${Number(hours) + 0.5}小时`)
    .replace(/半个?小时/g, '0.5小时')
  const hours = HOURS.exec(plain)?.[1]
  const minutes = MINUTES.exec(plain)?.[1]
  if (hours === undefined && minutes === undefined) {
    const [, number, clock] = BARE.exec(plain) ?? []
    const bare = Math.round(Number(number))
    return !clock && bare >= 5 && bare <= 600 ? bare : undefined
  }
  const total = Math.round(Number(hours ?? 0) * 60) + Math.round(Number(minutes ?? 0))
  return total > 0 && total <= MAX_MINUTES ? total : undefined
}

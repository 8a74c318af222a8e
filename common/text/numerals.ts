/** Reads numbers as people say and write them. */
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
      total += (digit || 1) * unit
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

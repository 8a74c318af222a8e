/** Reads and writes numbers as people say and write them. */
const DIGITS = ['零〇', '一壹', '二两贰', '三叁', '四肆', '五伍', '六陆', '七柒', '八捌', '九玖']
const UNITS = new Map([
  ['十', 10],
  ['百', 100],
])
const NUMERALS = '零一二三四五六七八九十'
const DIGIT = `[${DIGITS.join('')}]`
const NUMERAL = new RegExp(`^(?:${DIGIT}?百零?)?(?:${DIGIT}?十)?${DIGIT}?$`)

/** 1 is 一, 21 is 二十一; from 100 on the digits are easier to read. */
export function chineseNumeral(n: number): string {
  if (n <= 10) return NUMERALS[n] ?? String(n)
  if (n >= 100) return String(n)
  const tens = Math.floor(n / 10)
  const units = n % 10
  return (tens > 1 ? NUMERALS[tens] : '') + '十' + (units ? NUMERALS[units] : '')
}

/** Before what is counted: 两颗星, but 二十二颗星. */
export const countNumeral = (n: number): string => (n === 2 ? '两' : chineseNumeral(n))

/** ① and ⑴ are 1. */
export const circledValue = (sign: string): number =>
  sign.charCodeAt(0) - (sign < '⑴' ? '①' : '⑴').charCodeAt(0) + 1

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

/** 两 is 2, 二十一 is 21 and 一百零五 is 105; anything else is 0. */
export const numeralValue = (text: string): number => (NUMERAL.test(text) ? valueOf(text) : 0)

/** The same for digits: 21 and 二十一 are 21. */
export const numberValue = (text: string): number => Number(text) || numeralValue(text)

const ROMANS = ['I', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII', 'IX', 'X']

/** The value of whatever questions and their parts are counted with: 3, 三, ③, Ⅲ, III, C or 丙; anything else is 0. */
export function anyValue(text: string): number {
  if (!text) return 0
  if (/^[①-⒇]$/.test(text)) return circledValue(text)
  if (/^[A-H]$/i.test(text)) return text.toUpperCase().charCodeAt(0) - 64
  const roman = ROMANS.indexOf(text.normalize('NFKC').toUpperCase()) + 1
  return numberValue(text) || roman || '甲乙丙丁'.indexOf(text) + 1
}

/** The text without blanks and with all its numerals as ASCII digits; 二三十 is 30. */
export const parseChineseNumerals = (text: string): string =>
  text
    .replace(/[０-９]/g, (char) => char.normalize('NFKC'))
    .replace(/\s+/g, '')
    .replace(new RegExp(`[${DIGITS.join('')}十百]+`, 'g'), (numeral) => String(valueOf(numeral)))

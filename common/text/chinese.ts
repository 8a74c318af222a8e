/** Whether a text is one of ours: systems and networks explain themselves in English, which no family should have to read. */
export const isChinese = (text: string): boolean => /\p{Script=Han}/u.test(text)

/** What a device says of its failure; the browser's own words would only puzzle a family. */
export const deviceReason = (message: string): string =>
  isChinese(message) ? message : '设备没有反应，请拔下来重新接好再试'

const NUMERALS = '零一二三四五六七八九十'
const NUMERAL = /^([一二三四五六七八九])?(十)?([一二三四五六七八九])?$/

/** 1 is 一, 21 is 二十一; from 100 on the digits are easier to read. */
export function chineseNumeral(n: number): string {
  if (n <= 10) return NUMERALS[n] ?? String(n)
  if (n >= 100) return String(n)
  const tens = Math.floor(n / 10)
  const units = n % 10
  return (tens > 1 ? NUMERALS[tens] : '') + '十' + (units ? NUMERALS[units] : '')
}

/** ① and ⑴ are 1. */
export const circledValue = (sign: string): number =>
  sign.charCodeAt(0) - (sign < '⑴' ? '①' : '⑴').charCodeAt(0) + 1

/** The other way round: 一 is 1 and 二十一 is 21; anything else is 0. */
export function numeralValue(text: string): number {
  const [, tens = '', ten, units = ''] = NUMERAL.exec(text) ?? []
  const value = (digit: string) => (digit ? NUMERALS.indexOf(digit) : 0)
  return ten ? 10 * (value(tens) || 1) + value(units) : value(tens)
}

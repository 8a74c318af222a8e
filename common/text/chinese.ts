/** Whether a text is one of ours: systems and networks explain themselves in English, which no family should have to read. */
export const isChinese = (text: string): boolean => /\p{Script=Han}/u.test(text)

const NUMERALS = '零一二三四五六七八九十'

/** 1 is 一, 21 is 二十一; from 100 on the digits are easier to read. */
export function chineseNumeral(n: number): string {
  if (n <= 10) return NUMERALS[n] ?? String(n)
  if (n >= 100) return String(n)
  const tens = Math.floor(n / 10)
  const units = n % 10
  return (tens > 1 ? NUMERALS[tens] : '') + '十' + (units ? NUMERALS[units] : '')
}

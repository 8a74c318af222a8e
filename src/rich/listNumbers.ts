/** Tells the numbers of a list from those that its texts are about, as in 「5、12、13」 or 「一、二次工业革命」. */
import { chineseNumeral, circledValue, numberValue } from '../../common/text/numerals'

const NUMERAL = '一二三四五六七八九十'
const CHINESE = new RegExp(`^([${NUMERAL}]{1,3})\\s*[、.．]\\s*(?![\\s\\d${NUMERAL}百千万亿两])`)
const ARABIC = /^([1-9]\d?)\s*(?:[、.．)）]\s*(?!\$?[\s\d])|[.．)）]\s+(?=\S))/
const ANY_ARABIC = /^([1-9]\d?)\s*[、.．)）]\s*(?=\S)/
/** （一）, （1）, 1） and ①, but not 「①×2」, 「①和②」 or 「（1）班」. */
const ENCLOSED = new RegExp(
  `^(?:[（(]([1-9]\\d?|[${NUMERAL}]{1,3})[）)]|([1-9]\\d?)[）)]|([①-⑳]))\\s*(?![和与及或式号班①-⑳])(?=[\\p{L}\\p{N}\\p{Ps}\\p{Pi}"'$《])`,
  'u',
)

function enclosedPlace(text: string): number {
  const [, inside = '', before, circled] = ENCLOSED.exec(text) ?? []
  if (circled) return circledValue(circled)
  return numberValue(before ?? inside)
}

export const withoutNumber = (text: string, kind: 'chinese' | 'arabic'): string =>
  text.replace(kind === 'chinese' ? CHINESE : ARABIC, '') || text

/** The texts of siblings; where all of them are counted from one on, without these numbers. */
export function withoutListNumbers(texts: readonly string[]): readonly string[] {
  if (texts.every((text, at) => enclosedPlace(text) === at + 1))
    return texts.map((text) => text.replace(ENCLOSED, ''))
  if (texts.length < 2) return texts
  const counted = (number: RegExp, numeral: (place: number) => string) =>
    texts.every((text, at) => number.exec(text)?.[1] === numeral(at + 1))
  if (counted(CHINESE, chineseNumeral)) return texts.map((text) => withoutNumber(text, 'chinese'))
  // One that is certainly counted tells it of the others, as of 「3.2位小数」 behind 「2.小数点」.
  const isList = counted(ANY_ARABIC, String) && texts.some((text) => ARABIC.test(text))
  return isList ? texts.map((text) => text.replace(ANY_ARABIC, '')) : texts
}

/** A number before such a text would read like a part of it. */
export const startsWithDigit = (text: string): boolean => /^\$?\d/.test(text)
export const startsWithNumeral = (text: string): boolean => /^[一二三四五六七八九十]+、/.test(text)

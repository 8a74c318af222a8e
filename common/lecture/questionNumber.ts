import { numeralValue } from '../text/numerals'

/** Tells questions apart that earlier pages of a report number alike, as in 第 1 题（第 2 个）. */
export const repeatedMark = (count: number): string => `（第 ${count} 个）`
/** Finds that mark and its count, also where a model wrote it. */
export const REPEATED = /[(（]第\s{0,9}(\d+)\s{0,9}个[)）]/
const NUMERAL = /(?<=^|[第(（])[一二三四五六七八九十]{1,3}(?=$|[、.．)）题大部小])/g

/** What a label numbers: 第一大题第2题 and 一、2 are 1 and 2; 第3题（1） is 3 with a part 1. */
function numbersIn(label: string): { all: string; whole: string } {
  const text = label
    .replace(REPEATED, '')
    .replace(NUMERAL, (numeral) => String(numeralValue(numeral) || numeral))
    .normalize('NFKC')
  const numbers = (of: string) => (of.match(/\d+/g) ?? [of.replace(/\s/g, '')]).join(' ')
  return { all: numbers(text), whole: numbers(text.replace(/(?<=\d.{0,4})\(.*/, '')) }
}

/** Whether a label names a part of the question that the other one names whole. */
export function isPartOf(part: string, question: string): boolean {
  const { all, whole } = numbersIn(part)
  return all !== whole && whole === numbersIn(question).all
}

/** Whether two labels may name one question: reports don't always name the part of the paper, or of the question. */
export function mayBeOneNumber(a: string, b: string): boolean {
  const [one, other] = [` ${numbersIn(a).all}`, ` ${numbersIn(b).all}`]
  return one.endsWith(other) || other.endsWith(one) || isPartOf(a, b) || isPartOf(b, a)
}

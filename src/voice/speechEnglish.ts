/** English exercises are read in English: abbreviations in full, small numbers and signs as words. */
import { AS_WRITTEN } from './speechColons'

const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const TENS = '- - twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

export function spellEnglishNumber(n: number): string {
  if (!Number.isInteger(n) || n < 0 || n > 999) return String(n)
  if (n < 20) return SMALL[n]!
  if (n < 100) return TENS[Math.floor(n / 10)]! + (n % 10 ? `-${SMALL[n % 10]}` : '')
  return `${SMALL[Math.floor(n / 100)]} hundred${n % 100 ? ` ${spellEnglishNumber(n % 100)}` : ''}`
}

/** Times, dates and names such as H2O keep their figures. */
const FREE_NUMBER = /(?<![\w.,:/-])\d{1,3}(?![\w/-]|[.,:]\d)/g

const WORDS: readonly (readonly [RegExp, string])[] = [
  [/\bsb\b\.?/g, 'somebody'],
  [/\bsth\b\.?/g, 'something'],
  [/[()]/g, ' '],
  [/ ?(\d)%/g, '$1 percent'],
  [/\$ ?(\d+(?:\.\d+)?)/g, '$1 dollars'],
  [/¥ ?(\d+(?:\.\d+)?)/g, '$1 yuan'],
  [/\+/g, ' plus '],
  // 15 - 7 = 8, It's -5
  [/[-−](?= ?\d+ ?[=?])|(?<= )[-−](?=\d)/g, ' minus '],
  [/~/g, ' to '],
  [/×/g, ' times '],
  [/÷/g, ' divided by '],
  [/=/g, ' equals '],
  [/km\b/g, ' kilometers'],
  [/cm\b/g, ' centimeters'],
  [/m²/g, ' square meters'],
  [/(?<=[\d□] ?)m\b/g, ' meters'],
  [/(?<=meters)\/h\b/g, ' per hour'],
  [/kg\b/g, ' kilograms'],
  [/(?<=[\d□] ?)g\b/g, ' grams'],
  [/℃/g, ' degrees Celsius'],
  [/°/g, ' degrees'],
  // 1 kg, but not 1 bus
  [/(?<=(?<!\d)1 +)((?:kilo|centi)?(?:meter|gram)|dollar)s\b/g, '$1'],
  [/□/g, ' blank '],
]

export const englishToSpeech = (text: string): string =>
  WORDS.reduce((said, [sign, words]) => said.replace(sign, words), text).replace(FREE_NUMBER, (digits) =>
    spellEnglishNumber(Number(digits)),
  )

const WORD = /(?<![\w=+×÷^-])(?!(?:sin|cos|tan|min|mol)\b)[A-Za-z]?[a-z]*[aeiouy][a-z]*(?![\w=+×÷²³^(-])/g

/** Several words; where something is calculated, ax and by are none. */
function isEnglish(text: string): boolean {
  // I'm 10; I am 10; 3 apples
  if (/[a-zI]['’](?:m|s|re)\b|\bI [a-z]{2}|\d [a-z]{3,}s\b/.test(text)) return true
  const words = (text.match(WORD) ?? []).filter((word) => word.length > 1)
  return words.length > 1 && (!/[=+×÷]/.test(text) || words.some((word) => word.length > 2))
}

/** Only the English parts are read in English; "第3题：She has 3 cats" has both kinds of numbers. */
export const readEnglish = (text: string): string =>
  text.replace(
    /(?:[\d+=](?!\d{0,9} ?\p{Script=Han})|[^\d+=\p{Script=Han}，。！？；：、✓✗✅❌\n])+/gu,
    (part) => (isEnglish(part) ? `\ue000${englishToSpeech(part).replaceAll(':', AS_WRITTEN)}\ue001` : part),
  )

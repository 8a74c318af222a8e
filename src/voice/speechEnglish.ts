/** English exercises are read in English: abbreviations in full and small numbers as words. */
import { ENGLISH_UNITS, names, NO_WORDS } from './speechUnits'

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

/** Times, dates, sums and names such as H2O keep their figures. */
const FREE_NUMBER =
  /(?<![\w.,:]|[=+\-−–×÷*/^<>≤≥≠≈~°$¥&#√] ?)\d+(?!\w|[.,:]\d| ?[=+−×÷*/^<>≤≥≠≈~°℃′²³]| ?[-–] ?\d)/g

const NO_WORD = new RegExp(`^(?:${NO_WORDS})$`, 'i')
export const isWord = (letters: string): boolean =>
  /[a-z]{2}|[A-Z][a-z]/.test(letters) && !NO_WORD.test(letters)

/** English from beginning to end, so that its signs are English too. */
export const isEnglishSentence = (text: string): boolean =>
  !/\p{Script=Han}/u.test(text) &&
  (
    text.match(
      /(?<![A-Za-z=+×÷^-])(?:[A-Za-z]?[a-z]{2,}|[Ii][stn]|[HMW]e|am|to|of|on|at|go|do|my|no|he|me|we)(?![A-Za-z=+×÷²³^-])/g,
    ) ?? []
  ).filter((word) => /[aeiouy]/i.test(word) && !NO_WORD.test(word)).length >= 2

const NUMBER_WORD =
  '(?:\\d|teen|ty|one|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|hundred|zero|blank)'
const MEASURE = new RegExp(`(?<=${NUMBER_WORD} {0,2})(${names(ENGLISH_UNITS)})([²³]?)(?![\\w²³/'’])`, 'g')
const SIGNS: readonly (readonly [RegExp, string])[] = [
  [/\+/g, ' plus '],
  [/ ?[-−–] ?(?=\d[\d.]{0,9} ?[=+×÷?])/g, ' minus '],
  [/×(?= *(?:\d|blank))/g, ' times '],
  [/(?<=^|[\s(])[-−](?=\d)/g, 'minus '],
  [/÷/g, ' divided by '],
  [/=+/g, ' equals '],
  [/>/g, ' is greater than '],
  [/</g, ' is less than '],
  [/℃|° ?C/g, ' degrees Celsius '],
  [/°/g, ' degrees '],
  [/→/g, ', '],
  [/¥ ?([\d.,]*\d)/g, ' $1 yuan '],
  [/\$ ?([\d.,]*\d)/g, ' $1 dollars '],
]

export function englishSigns(text: string): string {
  const measured = text.replace(MEASURE, (_, unit: string, power: string, at: number) => {
    const many = ENGLISH_UNITS[unit]!
    const isOne = /(?:^|\s)one *$/.test(text.slice(Math.max(0, at - 6), at))
    return ` ${power && (power === '²' ? 'square ' : 'cubic ')}${isOne ? many.slice(0, -1) : many}`
  })
  return SIGNS.reduce((said, [sign, words]) => said.replace(sign, words), measured)
}

const inFull = (text: string, short: string, full: string) =>
  text
    .replace(new RegExp(`\\b${short}(?:\\.\\s*|\\s+)`, 'g'), `${full} `)
    .replace(new RegExp(`\\b${short}\\b`, 'g'), full)

export const englishToSpeech = (text: string): string =>
  inFull(inFull(text, 'sb', 'somebody'), 'sth', 'something')
    .replace(/(\d)\s*%/g, '$1 percent')
    .replace(/[()（）]/g, ' ')
    .replace(FREE_NUMBER, (digits) => (Number(digits) <= 999 ? spellEnglishNumber(Number(digits)) : digits))

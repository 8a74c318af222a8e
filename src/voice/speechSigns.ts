/** Reads the signs of running text. */
import { SYMBOLS, table, VARIANTS } from './speechTables'

export const unifySigns = (text: string): string =>
  text
    .replace(/\ufe0f/g, '')
    .replace(/[^\p{L}\p{N}\s]|º/gu, (char) => (Object.hasOwn(VARIANTS, char) ? VARIANTS[char]! : char))
    .replace(/<=>/g, '⇔')
    .replace(/<=/g, '≤')
    .replace(/>=/g, '≥')
    .replace(/!=/g, '≠')
    .replace(/-{1,2}>/g, '→')
    .replace(/=>/g, '⇒')

const NUMBER = String.raw`(?<![\d.])(?:\d{1,3}(?:,\d{3}){1,4}|\d+)(?:\.\d+)?`
const amount = (pattern: string) => new RegExp(pattern.replace('N', `(${NUMBER})`), 'g')
/** What is written behind or before a number and said on its other side. */
const AMOUNTS: readonly (readonly [RegExp, string])[] = [
  [amount(String.raw`N\s*%`), ' 百分之 $1 '],
  [amount(String.raw`N\s*‰`), ' 千分之 $1 '],
  [amount(String.raw`¥\s*N`), ' $1 元 '],
  [amount(String.raw`\$\s*N`), ' $1 美元 '],
]

const LENGTHS = table('km:千米 dm:分米 cm:厘米 mm:毫米 m:米')
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹'
const RAISED_SIGNS: Readonly<Record<string, string>> = { '⁺': '正', '⁻': '负' }

const readRaised = (text: string): string =>
  text
    .replace(/(\d\s*)(km|[dcm]?m)([²³])/g, (_, number: string, unit: string, power: string) => {
      return `${number}${power === '²' ? '平方' : '立方'}${LENGTHS[unit]}`
    })
    // The charge of an ion stands behind its number, the sign of an exponent before it.
    .replace(/([⁰¹²³⁴-⁹]{0,3})([⁺⁻])(?![⁰¹²³⁴-⁹])/g, (_, digits: string, sign: string) => {
      return ` ${lowered(digits)} ${RAISED_SIGNS[sign]} `
    })
    .replace(/⁻?[⁰¹²³⁴-⁹]+/g, (raised) => powerReading(lowered(raised)))

const lowered = (raised: string): string =>
  raised.replace(/./g, (char) => (char === '⁻' ? '-' : String(RAISED.indexOf(char))))

/** One number, one letter or a closed bracket; a longer word is none, and its hyphen is no minus. */
const BEFORE = String.raw`(?<=(?:[\d)）\]%°℃²³′″\u0370-\u03ff]|(?<![A-Za-z])[A-Za-z]{1,2}) ?)`
const AFTER = String.raw`(?= ?(?:[\d(（|√π]|[A-Za-z]{1,2}(?![A-Za-z])))`
const HYPHEN = new RegExp(`${BEFORE}-${AFTER}`, 'g')
const STAR = new RegExp(String.raw`${BEFORE}\*${AFTER}`, 'g')
const MINUS = new RegExp(String.raw`${BEFORE}−|(?<=\p{Script=Han} ?)−(?= ?\p{Script=Han})`, 'gu')
const CALCULATION = /[\dA-Za-z.()（）²³%°√π|+\-−×÷=<>≤≥≠≈ ]+/g

/** In running text a hyphen is a minus only where something is calculated: "3-5 页" and dates have them too. */
const readMinus = (text: string): string =>
  text
    .replace(CALCULATION, (run) =>
      /[=+×÷≤≥≠≈]/.test(run)
        ? run.replace(HYPHEN, '−').replace(/(^|[=<>≤≥≠≈(（×÷+]) ?-(?= ?[\dA-Za-z])/g, '$1−')
        : run,
    )
    .replace(/(?<=^|[\s(（~，：、])-(?=\d)/gm, '−')
    .replace(MINUS, ' 减 ')
    .replace(/−/g, ' 负 ')

const ABSOLUTE =
  /(?<![\w\p{Script=Han}|])\|([\w.+\-−×÷π√²³()][\w.+\-−×÷π√²³() ]{0,40})\|(?![\w\p{Script=Han}|]|[ \t]+[^ \t=<>≤≥≠+−×÷-])/gu

const FORMULA_ARROW = /(?<=[A-Z][a-z]?[\d₀-₉]{1,3}[)↑↓]{0,2} ?)→|→(?= ?\d{0,3}(?:[A-Z][a-z]?){1,4}[\d₀-₉])/g

/** Symbols of running text as words. */
export const readSymbols = (text: string): string => {
  let said = readMinus(text.replace(STAR, '×').replace(ABSOLUTE, ' $1 的绝对值 '))
    .replace(/(\d[^\s\d~，。、！？；]{0,3}|周[一二三四五六日]) ?~ ?(?=[\d周]| 负)/g, '$1到')
    .replace(/(?<=[\p{L}\p{N}])~(?=[\p{L}\p{N}])/gu, '，')
    .replace(/° ?C(?![A-Za-z])/g, '℃')
    .replace(/\^(?:\(([^()\n]{1,20})\)|(-?\d+|[A-Za-z]))/g, (_, group?: string, one = '') =>
      powerReading(group ?? one),
    )
    .replace(FORMULA_ARROW, ' 生成 ')
    .replace(/(?<=[A-Za-z\d₀-₉)])[↑↓]/g, (arrow) => (arrow === '↑' ? ' 气体 ' : ' 沉淀 '))
    .replace(/[½⅓⅔¼¾⅕⅛]/g, (part) => part.normalize('NFKC').replace(/(\d)⁄(\d)/, ' $2 分之 $1 '))
  for (const [pattern, reading] of AMOUNTS) said = said.replace(pattern, reading)
  return readRaised(said).replace(/[^\p{L}\p{N}\s]|[πθαβγλωΩ]/gu, (char) =>
    Object.hasOwn(SYMBOLS, char) ? ` ${SYMBOLS[char]} ` : char,
  )
}

/** What is said for an exponent. */
export function powerReading(exponent: string): string {
  const x = exponent.trim()
  if (!x) return ''
  if (x === '2') return '的平方'
  if (x === '3') return '的立方'
  if (/^[-−]\d+$/.test(x)) return `的负 ${x.slice(1)} 次方`
  if (/^\d+$/.test(x) || x === 'n') return `的 ${x} 次方`
  return /^\\?circ$/.test(x) ? '度' : `的 ${x}`
}

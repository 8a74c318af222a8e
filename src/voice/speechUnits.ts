/** Units behind numbers, as they are said: 厘米, 平方米, 千克每立方米. */
import type { Hold } from './speechHeld'

const table = (entries: string): Readonly<Record<string, string>> =>
  Object.fromEntries(entries.split(' ').map((entry) => entry.split(':')))

const LARGER = table('k:千 h:百 d:分 c:厘 m:毫 μ:微 n:纳 M:兆')
const BASIC = table(
  'm:米 g:克 t:吨 s:秒 h:小时 min:分钟 L:升 l:升 N:牛 J:焦 W:瓦 Wh:瓦时 V:伏 A:安 Ω:欧 Pa:帕 Hz:赫 mol:摩尔 cal:卡 eV:电子伏 B: dB:分贝 ℃:摄氏度',
)
const UNIT = String.raw`(?:min|mol|dB|eV|k?cal|[khM]?(?:Pa|Hz)|[kM](?:Wh?|[ΩB])|[kdcmμn]?[mgLlsNJWVAΩ]|[ht℃])`
const MADE = String.raw`${UNIT}[²³]?(?:[·⋅]${UNIT})?(?:/\(?${UNIT}[²³]?(?:[·⋅*]${UNIT}\))?)?`
const END = String.raw`(?![A-Za-z₀-₉⁺⁻²³'′级景])`
const BEHIND_NUMBER = new RegExp(`(?<=(?:\\d[⁰¹²³⁴-⁹⁻]*|[□\\p{Co}万亿]|多少|元\\/)( ?))(${MADE})${END}`, 'gu')
/** These mean nothing else where no number stands before them and nothing is calculated: 单位是 cm² */
const SURE = 'k?m/(?:h|s²?)|k?g/[cd]?m³|[kcdm]?m[²³]'
const ALONE = new RegExp(`(?<![A-Za-z\\d])(?:${SURE})${END}`, 'g')
/** x cm, (x+10) km/h */
const BEHIND_LETTER = new RegExp(`(?<=[a-z] |[)）] ?)(?:km/h|m/s|[kcdm]m[²³]?|kg|m[Ll])${END}`, 'g')
/** 15.7(cm), （单位：m） */
const IN_BRACKETS = new RegExp(`(?<=^|(?<![A-Za-z])[(（] ?)(?:${SURE}|[kcdm]?[mgL]|[sht℃])(?=[)）])`, 'g')

const nameOf = (unit: string): string => BASIC[unit] ?? LARGER[unit[0]!]! + BASIC[unit.slice(1)]!

const EACH = new RegExp(`(${UNIT})([²³]?)`, 'g')
const said = (made: string): string =>
  made
    .replace(EACH, (_, unit: string, power: string) => {
      if (!power) return nameOf(unit)
      const [square, cubic] = unit === 's' ? ['二次方', '三次方'] : ['平方', '立方']
      return (power === '²' ? square : cubic) + nameOf(unit)
    })
    .replace('/', '每')
    .replace(/[()·⋅*]/g, '')
    // kW·h
    .replace(/(?<=[瓦安])小时/, '时')

const MEASURED = new RegExp(`\\d ?(?:[kcdm]m[²³]?|kg|m[²³]|k?[NJWVΩ])${END}`)
/** 3m+2=8 has an unknown, and so has 3m+2m; 1m=100cm, 3m and 3 m are lengths. */
const hasUnknown = (clause: string): boolean =>
  !MEASURED.test(clause) &&
  (/[+−×÷*]|\w-/.test(clause) ||
    (/=/.test(clause) && /\d(?![\d.]| ?[A-Za-zΩ℃°%\p{Script=Han}])/u.test(clause)))

/** mol·L⁻¹, m·s⁻² */
const PER = /[·⋅](m|s|L|kg|mol|K)⁻([¹²³])/g

export const sayUnits = (clause: string, hold: Hold): string => {
  const isAlgebra = hasUnknown(clause)
  // 2A-3B has no amperes.
  const letters = /[-+−]\d*B|B[-+−]/.test(clause) ? /^[mgtshA]$/ : /^[mgtsh]$/
  return clause
    .replace(PER, (_, unit: string, power: string) => `/${unit}${power.replace('¹', '')}`)
    .replace(BEHIND_NUMBER, (unit, space: string) =>
      !space && isAlgebra && letters.test(unit) ? unit : hold(said(unit)),
    )
    .replace(BEHIND_LETTER, (unit) => hold(said(unit)))
    .replace(IN_BRACKETS, (unit) => hold(said(unit)))
    .replace(ALONE, (unit) => (/[=+×÷]/.test(clause) ? unit : hold(said(unit))))
}

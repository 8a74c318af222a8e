/** Units behind numbers, as they are said: 厘米, 平方米, 千克每立方米. */
import { FUNCTIONS } from './speechTables'

/** A line holds units, what is said for them and, where English exercises have them, their English names. */
const units = (lines: string) =>
  lines
    .trim()
    .split(/\s+/)
    .map((entry) => entry.split(':') as [unit: string, said: string, english?: string])
const saidOf = (entries: ReturnType<typeof units>): Readonly<Record<string, string>> =>
  Object.fromEntries(entries.map(([unit, said]) => [unit, said]))

/** Nothing else is written with these letters behind a number. */
const LONG = units(`
  km:千米:kilometers dm:分米:decimeters cm:厘米:centimeters mm:毫米:millimeters μm:微米 nm:纳米 kg:千克:kilograms
  mg:毫克:milligrams μg:微克 mL:毫升:milliliters ml:毫升:milliliters min:分钟:minutes ms:毫秒 kJ:千焦 kcal:千卡 mol:摩尔 kN:千牛
  N·m:牛米 kW:千瓦 MW:兆瓦 kV:千伏 mV:毫伏 mA:毫安 μA:微安 mAh:毫安时 Pa:帕 hPa:百帕 kPa:千帕 MPa:兆帕 mmHg:毫米汞柱 Hz:赫兹
  kHz:千赫 MHz:兆赫 dB:分贝 Ω:欧 kΩ:千欧 MΩ:兆欧 MB:兆 eV:电子伏 kW·h:千瓦时 kWh:千瓦时 r/min:转每分钟
`)
/** These are also unknowns, and other things: 3m+2=8, 5A级. */
const SHORT = units('m:米:meters g:克:grams t:吨 s:秒 h:小时:hours L:升:liters N:牛 J:焦 W:瓦 V:伏 A:安 C:库')

const SURE = saidOf(LONG)
const SINGLE = saidOf(SHORT)
const UNITS = { ...SURE, ...SINGLE }
export const ENGLISH_UNITS: Readonly<Record<string, string>> = Object.fromEntries(
  [...LONG, ...SHORT].flatMap(([unit, , english]) => (english ? [[unit, english]] : [])),
)

export const names = (units: object) =>
  Object.keys(units)
    .sort((a, b) => b.length - a.length)
    .join('|')
/** What is no word although it has letters. */
export const NO_WORDS = names({ ...SURE, ...FUNCTIONS })
const ONE = `(?:${names(UNITS)})`
const END = '(?![A-Za-z₀-₉⁺⁻])'
const POWER = String.raw`(?:²|³)`
const PLAIN = new RegExp(`(?:${names(SURE)})${END}`, 'y')
const LONE = new RegExp(`(?:${names(SINGLE)})${END}`, 'y')
/** m², g/cm³, J/(kg·℃) */
const MADE = new RegExp(
  String.raw`(?:(${ONE})(${POWER})?(?:\s?\/\s?(${ONE})(${POWER})?|[·⋅](${ONE})⁻([¹²³]))|([kdcm]?m)(${POWER})|(k?J)\s?\/\s?\((k?g)\s?[·⋅*]\s?℃\))${END}`,
  'y',
)

const powered = (unit = '', power = '') => {
  const name = UNITS[unit as keyof typeof UNITS] ?? ''
  if (!power || power === '¹') return name
  if (unit === 's') return `${power === '²' ? '二' : '三'}次方${name}`
  return (power === '²' ? '平方' : '立方') + name
}

export interface Unit {
  length: number
  said: string
  /** It can be an unknown as well. */
  unsure: boolean
  /** cm², km/h: a unit also without a number. */
  isLone: boolean
}

export function unitAt(text: string, at: number): Unit | undefined {
  MADE.lastIndex = PLAIN.lastIndex = LONE.lastIndex = at
  const made = MADE.exec(text)
  if (made) {
    const [{ length }, over, overPower, under, underPower, by, byPower, area, areaPower, heat, mass] = made
    const said = heat
      ? `${powered(heat)}每${powered(mass)}摄氏度`
      : area
        ? powered(area, areaPower)
        : `${powered(over, overPower)}每${powered(under ?? by, underPower ?? byPower)}`
    return { length, said, unsure: false, isLone: length > 2 && /[²³]|^(?:m\/s|k.*)$/.test(made[0]) }
  }
  const [plain] = PLAIN.exec(text) ?? []
  if (plain) return { length: plain.length, said: SURE[plain]!, unsure: false, isLone: false }
  const [lone] = LONE.exec(text) ?? []
  return lone ? { length: lone.length, said: SINGLE[lone]!, unsure: true, isLone: false } : undefined
}

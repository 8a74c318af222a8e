/** Units behind numbers, as they are said: 厘米, 平方米, 千克每立方米. */
import { table } from './speechTables'

/** Nothing else is written with these letters behind a number. */
const SURE = table(`
  km:千米 dm:分米 cm:厘米 mm:毫米 μm:微米 nm:纳米 kg:千克 mg:毫克 mL/ml:毫升 min:分钟 kJ:千焦 mol:摩尔 kW:千瓦 kV:千伏 mA:毫安
  Pa:帕 kPa:千帕 Hz:赫兹 kHz:千赫 MHz:兆赫 dB:分贝 kΩ:千欧 Ω:欧 MB:兆 eV:电子伏 kW·h/kWh:千瓦时
`)
/** These are also unknowns, and other things: 3m+2=8, 5A级. */
const SINGLE = table('m:米 g:克 t:吨 s:秒 h:小时 L:升 N:牛 J:焦 W:瓦 V:伏 A:安 C:库')
const UNITS = { ...SURE, ...SINGLE }

const names = (units: object) =>
  Object.keys(units)
    .sort((a, b) => b.length - a.length)
    .join('|')
const ONE = `(?:${names(UNITS)})`
const END = '(?![A-Za-z₀-₉⁺⁻])'
const POWER = String.raw`(?:²|³)`
const PLAIN = new RegExp(`(?:${names(SURE)})${END}`, 'y')
const LONE = new RegExp(`(?:${names(SINGLE)})${END}`, 'y')
/** m², g/cm³, J/(kg·℃) */
const MADE = new RegExp(
  String.raw`(?:(${ONE})(${POWER})?\s?\/\s?(${ONE})(${POWER})?|([kdcm]?m)(${POWER})|(k?J)\s?\/\s?\((k?g)\s?[·⋅*]\s?℃\))${END}`,
  'y',
)

const powered = (unit = '', power = '') => {
  const name = UNITS[unit as keyof typeof UNITS] ?? ''
  if (!power) return name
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
    const [{ length }, over, overPower, under, underPower, area, areaPower, heat, mass] = made
    const said = heat
      ? `${powered(heat)}每${powered(mass)}摄氏度`
      : area
        ? powered(area, areaPower)
        : `${powered(over, overPower)}每${powered(under, underPower)}`
    return { length, said, unsure: false, isLone: length > 2 && /[²³]|^(?:m\/s|k.*)$/.test(made[0]) }
  }
  const [plain] = PLAIN.exec(text) ?? []
  if (plain) return { length: plain.length, said: SURE[plain]!, unsure: false, isLone: false }
  const [lone] = LONE.exec(text) ?? []
  return lone ? { length: lone.length, said: SINGLE[lone]!, unsure: true, isLone: false } : undefined
}

/** Units as they are said: 厘米, 平方米, 千克每立方米. */
const table = (entries: string): Readonly<Record<string, string>> =>
  Object.fromEntries(entries.split(' ').map((entry) => entry.split(':')))

const LARGER = table('k:千 h:百 d:分 c:厘 m:毫 μ:微 n:纳 M:兆')
const BASIC = table(
  'm:米 g:克 t:吨 s:秒 h:小时 min:分钟 L:升 l:升 N:牛 J:焦 W:瓦 Wh:瓦时 V:伏 A:安 Ω:欧 Pa:帕 Hz:赫 mol:摩尔 cal:卡 eV:电子伏 B: dB:分贝 mmHg:毫米汞柱 ℃:摄氏度',
)
const ONE = '(?:mmHg|min|mol|dB|eV|k?cal|[khM]?(?:Pa|Hz)|[kM](?:Wh?|[ΩB])|[kdcmμn]?[mgLlsNJWVAΩ]|[ht℃])'
const MADE = `${ONE}[²³]?(?:·${ONE})?(?:/\\(?${ONE}[²³]?(?:[·*]${ONE}\\))?)?`
/** These mean nothing else, even where no number stands before them: 单位是 cm² */
const SURE = '(?:k?m/(?:h|min|s²?)|k?g/[cd]?m³|[kcdm]?m[²³])'

export const UNIT = [
  // 5 cm, 元/kg
  `(?<=(?:\\d[²³]?|[□万亿]|0的 ?\\S{1,3} 次方|多少|元/) ?)${MADE}`,
  // x cm, (x+10) km/h, 12π m³
  `(?<=[a-z] |[π)）] ?)(?:k?m/[hs]|[kcdm]m[²³]?|kg)|(?<=π ?|[)）] )m[²³]`,
  // （单位：m）
  `(?<=^|(?<![A-Za-z])[(（] ?)(?:[kcdm]?[mgL]|[sht℃]|${SURE})(?=[)）])`,
  // 单位是 m², but not m²+n²=5
  `(?<![A-Za-z\\d\u2060]|[=+×÷].{0,30})${SURE}(?!.{0,30}[=+×÷])`,
]
  .map((unit) => `${unit}(?![A-Za-z₀-₉⁺⁻²³'′级景]| ?[-+−]\\d*B| ?(?:[个秒元]|[kcdm]m))`)
  .join('|')

const nameOf = (unit: string): string => BASIC[unit] ?? LARGER[unit[0]!]! + BASIC[unit.slice(1)]!
const EACH = new RegExp(`(${ONE})([²³]?)`, 'g')

export const sayUnit = (made: string): string =>
  made
    .replace(EACH, (_, unit: string, power: string) => {
      if (!power) return nameOf(unit)
      const [square, cubic] = unit === 's' ? ['二次方', '三次方'] : ['平方', '立方']
      return (power === '²' ? square : cubic) + nameOf(unit)
    })
    .replace('/', '每')
    .replace(/[()·*]/g, '')
    // kW·h
    .replace(/(?<=[瓦安])小时/, '时')

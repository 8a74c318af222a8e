/** Says the signs of a clause or a formula, in which − is always a minus and ∶ always a ratio. */

/** What is said for a sign wherever it stands, with the signs that are said so. */
const READINGS = `
阿尔法 α|贝塔 β|伽马 γΓ|德尔塔 δΔ|艾普西龙 εϵ|泽塔 ζ|伊塔 η|西塔 θΘϑ|兰姆达 λΛ|缪 μ|派 πΠ|柔 ρ|西格玛 σΣ|陶 τ|斐 φϕΦ|普西 ψΨ
欧米伽 ωΩ|平行于 ∥‖|不平行于 ∦|垂直于 ⊥|角 ∠|全等于 ≌≅|相似于 ∽|恒等于 ≡|约等于 ≈≃|不等于 ≠|小于等于 ≤⩽≦|大于等于 ≥⩾≧
正负 ±|负正 ∓|除以 ÷➗|点乘 ⋅|正比于 ∝|根号 √|三次根号 ∛|四次根号 ∜|无穷大 ∞|属于 ∈|不属于 ∉|求和 ∑|连乘 ∏|积分 ∫|偏导 ∂|倒三角 ∇
交 ∩|并 ∪|包含于 ⊂⊆⫋⊊|包含 ⊃⊇⊋|补集 ∁|空集 ∅|且 ∧|或 ∨|非 ¬|任意 ∀|存在 ∃|推出 ⇒⟹|等价于 ⇔⟺|反过来等于 ←|互为 ↔|可逆生成 ⇌⇄
生成 ⟶|所以 ∴|因为 ∵|三角形 △|圆 ⊙|平行四边形 ▱|度 °|摄氏度 ℃|秒 ″|大于 >|小于 <|等于 =|加 +|比 ∶|空格 □|对 ✓✔☑|错 ×✗✘
负 −|撇 ′|上升 ↑|下降 ↓|拔 \u0304\u0305|， →~
`
const SAID = new Map(
  READINGS.split(/[|\n]/).flatMap((entry) => {
    const [said = '', signs = ''] = entry.split(' ')
    return [...signs].map((sign) => [sign, said] as const)
  }),
)

/**
 * Signs whose neighbours tell more, with a blank between them or none. The first row that fits is said, and each is
 * there for its example. VALUE is what can be calculated with, HAN a Chinese character, NOUN one behind which amounts are
 * lessened, NAMED what stands around a sign that is spoken of, START and END bound the name of a function, and . is
 * anything.
 */
export const SIGNS = String.raw`
left                                       sign   right         said      example
[打画划]了?["“]?|✓["”]?[或和、]["“]?       ×      .             叉        错的打×
[打画划]了?["“]?                           ✓      .             勾        对的打✓
NAMED                                      +      NAMED         加号      “+”
NAMED                                      -−     NAMED         减号      “-”
NAMED                                      ×      NAMED         乘号      “×”
NAMED                                      ÷      NAMED         除号      “÷”
NAMED                                      =      NAMED         等于号    “=”
NAMED                                      <      NAMED         小于号    “<”
NAMED                                      >      NAMED         大于号    “>”
VALUE|[⁴-⁹ⁿ]                               −      .             减        x−1
[\d\p{Co}] ?(?:[平立]方)?HAN?NOUN          −      .             减        20元−8元
HAN                                        −      HAN           减        售价−成本
(?:^|[由用将])[①-⑳-]+                      -      [①-⑳](?!.?题)  减    ①-②
^|[(（[:：=、，,作是为拔到]                +      [\d)）∞百]    正        记作+3
极[是为用]                                 +      .             正        正极是+
极[是为用]                                 -      .             负        负极是-
镜 ?\d+                                    ×      .             倍        物镜40×
.                                          ×      −?VALUE|…|百分  乘        3×4
VALUE|HAN                                  ×      (?!第)HAN     乘        长×宽
[了确误]                                   ✓✔☑✗✘  .             silent    做对了✔
.                                          ~      △             相似于    △ABC~△DEF
÷[^，。]*[\d)）]                           ……     [\d□\p{Co}]   余        7÷3=2……1
(?:^|[^A-Za-z])[a-z]                       →      [\d∞+−]       趋近于    x→0
[\w₀-₉)]                                   ↑      .             气体      H₂↑
[\w₀-₉)]                                   ↓      .             沉淀      AgCl↓
["“「]HAN+                                 >      .             ，        “设置 > 语音”
\d                                         ′      .             分        30°15′
START                                      sin    END           正弦      sin30°
START                                      cos    END           余弦      cosα
START                                      tan    END           正切      tan45°
START                                      lim    END           极限      lim x
START                                      ln     END           自然对数  ln2
START                                      lg     END           常用对数  lg100
`

/** Behind any other character a number is negative: 或 -1 */
export const NOUN = String.raw`(?![或且和与到比及是为的得即则以去在当加减乘于作成填选])\p{Script=Han}`
const VALUE = String.raw`\w□²³°′″%℃₀-₉\u0370-\u03ff\p{Co}`
const NAMES = (side: 'left' | 'right'): Readonly<Record<string, string>> => ({
  VALUE: side === 'left' ? `[${VALUE})）\\]]` : `[${VALUE}(（[√∠△]`,
  HAN: String.raw`\p{Script=Han}`,
  NOUN,
  NAMED: side === 'left' ? '["“「、和或填上算]|成了?' : '["”」、和或，。]|$',
  START: '^|[^A-Za-z]',
  END: '[^a-wyz]|$',
})
const cell = (written: string, side: 'left' | 'right') =>
  written.replace(/[A-Z]{3,}/g, (name) => `(?:${NAMES(side)[name]})`)

/** A table of signs as one pattern, with what is said for each of its groups. */
export function readTable(table: string): { pattern: RegExp; said: readonly string[] } {
  const rows = table
    .trim()
    .split('\n')
    .slice(1)
    .map((line) => {
      const [left = '', sign = '', right = '', said = ''] = line.split(/ {2,}/)
      const before = left === '.' ? '' : `(?<=(?:${cell(left, 'left')}) ?)`
      const behind = right === '.' ? '' : `(?= ?(?:${cell(right, 'right')}))`
      return { pattern: `(${before}${/^[\w…]+$/.test(sign) ? sign : `[${sign}]`}${behind})`, said }
    })
  const others = [`(?<=[${VALUE})）\\]]|\\p{Script=Han})[⁰¹²³⁴-⁹ᵐⁿˣ⁺⁻]+`, `[${[...SAID.keys()].join('')}]`]
  return {
    pattern: new RegExp([...rows.map(({ pattern }) => pattern), ...others].join('|'), 'gmu'),
    said: rows.map(({ said }) => (said === 'silent' ? '' : said)),
  }
}
const ALL = readTable(SIGNS)

function power(above: string): string {
  if (/[⁺⁻]$/.test(above)) return ` ${above.slice(0, -1)} ${above.endsWith('⁺') ? '正' : '负'} `
  if (above === '²') return '的平方'
  if (above === '³') return '的立方'
  return `的 ${saySigns(above.normalize('NFKC'))} 次方`
}

export const saySigns = (text: string, { pattern, said } = ALL): string =>
  text.replace(pattern, (sign: string, ...found: unknown[]) => {
    const words = said.find((_, row) => found[row] !== undefined) ?? SAID.get(sign)
    if (words === undefined) return power(sign)
    // 直角∠C
    return text.slice(0, found.at(-2) as number).endsWith(words) ? ' ' : ` ${words} `
  })

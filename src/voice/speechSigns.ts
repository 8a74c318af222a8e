/** Says a sentence clause by clause, and each of its signs by its neighbours and by what the clause is about. */
import { tellColons } from './speechColons'
import { cut, type Token } from './speechTokens'

/** What is said for a sign wherever it stands, with the signs that are said so. */
const READINGS = `
阿尔法 α|贝塔 β|伽马 γΓ|德尔塔 δΔ|艾普西龙 εϵ|泽塔 ζ|伊塔 η|西塔 θΘϑ|兰姆达 λΛ|缪 μ|派 πΠ|柔 ρ|西格玛 σΣ|陶 τ|斐 φϕΦ|普西 ψΨ
欧米伽 ωΩ|平行于 ∥‖|不平行于 ∦|垂直于 ⊥|角 ∠|全等于 ≌≅|相似于 ∽|恒等于 ≡|约等于 ≈≃|不等于 ≠|小于等于 ≤⩽≦|大于等于 ≥⩾≧
正负 ±|负正 ∓|除以 ÷➗|正比于 ∝|根号 √|根号下 ⎷|三次根号 ∛|四次根号 ∜|无穷大 ∞|属于 ∈|不属于 ∉|求和 ∑|连乘 ∏|积分 ∫|偏导 ∂|倒三角 ∇
交 ∩|并 ∪|包含于 ⊂⊆⫋⊊|包含 ⊃⊇⊋|补集 ∁|空集 ∅|且 ∧|或 ∨|非 ¬|任意 ∀|存在 ∃|推出 ⇒⟹|等价于 ⇔⟺|反过来等于 ←|互为 ↔|可逆生成 ⇌⇄
生成 ⟶|所以 ∴|因为 ∵|三角形 △|圆 ⊙|平行四边形 ▱|度 °|摄氏度 ℃|华氏度 ℉|秒 ″|大于 >|小于 <|等于 =|加 +|比 ∶|空格 □|圆圈 ○|五角星 ☆★|对 ✓✔☑✅|错 ×✗✘❌
负 −|撇 ′|上升 ↑|下降 ↓|拔 \u0304\u0305|的平方 ²|的立方 ³|silent ⟨|的绝对值 ⟩|， →~|正弦 sin|余弦 cos|正切 tan|极限 lim|自然对数 ln|常用对数 lg
`
const SAID = new Map(
  READINGS.split(/[|\n]/).flatMap((entry) => {
    const [said = '', signs = ''] = entry.split(' ')
    return (/[a-z]/.test(signs) ? [signs] : [...signs]).map((sign) => [sign, said] as const)
  }),
)

/**
 * Signs whose neighbours or clause tell more. The first row that fits is said, and each is there for its example. A
 * neighbour is of a kind (see KINDS), or begins or ends with what is written there; start and end are those of the
 * clause. Several signs of a row can have a word each.
 */
export const SIGNS = `
sign   left                              right                          about      said       example
-–−    time                              time number                    sum        减         10:25-9:40=45
-–—~→  time                              time                           any        到         8:00-9:30
~      的 啦 吧 哇 哦 呀 了 哟           any                            any        ，         好的~第3题
~      any                               △                              any        相似于     △ABC~△DEF
~      value letters noun word name closed  number time name open closed - 周 第  any        到         3~5
-–—    number count unit closed          place larger                   prose      到         3-5
-–—−   value closed                      value open                     any        减         5-3
-–−    value letters closed title        value letters open noun title  sum        减         AB-CD=2
-–−    noun                              letters noun word title        sum        减         售价-成本=5
−      noun                              any                            any        减         总价−20
-–     letters english title             any                            any        -          C-12
-–     any                               value open                     any        负         答案是-5
+-     ( （ 是                           ) ） end                          any        正 负      正极是+
+      start word ( （ ⟨ sign             number unknown ∞               any        正         记作+3
×      number letters                    number letters ( （            any        乘         3×4 ✓
×      ) ）                              number letters                 any        乘         (2+3)×4 ✓
″      letters                           any                            any        两撇       A″(2,3)
×      any                               any                            judgement  错         ✓、×
+-−×÷=<>  “ " 、 和 或 填 上 算 成 成了     ” " 、 和 或 end               any        加号 减号 减号 乘号 除号 等于号 小于号 大于号  “+”
×      any                               value open − -                 any        乘         ×4
×      value letters noun word closed    noun word letters              any        乘         长×宽
✅❌   any                               第                             any        对 错      ✅第一题
✅     start .                           noun word                      any        silent     ✅先读题
❌     start .                           noun word                      advice     silent     ❌不要漏写
✅     成 了 好 点                       any                            any        silent     完成✅
☆★     any                               any                            prose      silent     ★★★
🍎🍐🍌🍊🍓🍬  any                         sign                           sum        苹果 梨 香蕉 橘子 草莓 糖  🍎+🍎=2
*·     value letters noun closed         value letters noun open        sum        乘         S=长*宽
/      count unit 米 元 克 人            noun unit 分                   any        每         12元/盒
/      noun letters                      unit                           any        silent     体积V/cm³
/      value letters noun closed         value letters noun open        sum        除以       v=s/t
·      value closed                      unknown open 向量              any        乘         2·a
……     number letters count closed       number □ △ ○                   sum        余         7÷3=2……1
→      unknown                           number ∞ - +                   any        趋近于     x→0
→      any                               any                            reaction   生成       C+O₂→CO₂
↑↓     letters closed                    any                            any        气体 沉淀  H₂↑
′      number                            any                            any        分         30°15′
`

/** What a clause is about is told by its words and signs. */
const ABOUT: readonly (readonly [about: string, told: RegExp])[] = [
  // 5-3=2, 7+8
  ['sum', /[=≈≠<>≤≥×÷√²³∠]|\* ?\d|[\w₀-₉)] ?\+ ?[\w(]|等于/],
  // 5 不够减 8, 3-5 得 -2, n(n-3)/2, 求2A-B
  ['sum', /不够减|[得是] ?-\d|\)\/\d|[求算简] ?\d?[A-Z]-|(?<![\w)])-\d+-\d/],
  ['judgement', /^[^=]*[✓❌][^=]*$/],
  // ❌ 常见错误, but not ❌ 再接再励
  ['advice', /错|问题|不[要能可]|别/],
  ['reaction', /[A-Z][a-z]?[₂-₉2-9]|[A-Za-z₀-₉] +\d? ?[正负] /],
  // 3m+2, n-2m, but not 2-3m
  ['algebra', /[a-fh-z][²₀-₉]? ?[-+−] ?\d*[\da-fh-z](?![\dA-Za-z])/],
  // 3m=9, y=3-2m, AP=2t, F=2mg
  ['algebra', /\d[mth] ?[=<>≤≥≠] ?\d+ ?$|[(=] ?\d+ ?[-+−] ?\d?[a-z]/],
  ['algebra', /[A-Zh-ln-z₀-₉] ?=.*\d(?:t|mg)/],
  // 2s/t, but not 2m/s; P(2t,0), v²/2g
  ['algebra', /\d[mgtsh] ?(?:\/(?![shL])|分之) ?[A-Za-z](?![A-Za-z])|[(,]\d[mt][,)]|²\/\d[mgtsh]/],
]
/** Parted from its number a letter is no unit. */
const UNKNOWN = /(?<=\d)(?=(?:[mtsh]|m?g)(?![A-Za-z]))/g

interface Row {
  left: readonly string[]
  right: readonly string[]
  about: string
  said: string
}

export function readTable(table: string): ReadonlyMap<string, readonly Row[]> {
  const rows = new Map<string, Row[]>()
  for (const line of table.trim().split('\n').slice(1)) {
    const [signs = '', left = '', right = '', about = '', said = ''] = line.split(/ {2,}/)
    const words = said.split(' ')
    // Any text begins and ends with nothing.
    const cell = (names: string) => names.replace('any', '').split(' ')
    ;(signs === '……' ? [signs] : [...signs]).forEach((sign, at) => {
      const row = { left: cell(left), right: cell(right), about, said: words[at] ?? words[0]! }
      rows.set(sign, [...(rows.get(sign) ?? []), row])
    })
  }
  return rows
}
const ALL = readTable(SIGNS)

const edge = (kind: string): Token => ({ kinds: [kind], text: kind, gap: '', said: '' })
const [START, END] = [edge('start'), edge('end')]

function sayClause(clause: string, table: typeof ALL): string {
  const about = new Set(['any', ...ABOUT.filter(([, told]) => told.test(clause)).map(([topic]) => topic)])
  if (!about.has('sum')) about.add('prose')
  const tokens = cut(about.has('algebra') ? clause.replace(UNKNOWN, '\u2060') : clause)
  return tokens
    .map(({ text, gap, said }, at) => {
      const left = tokens[at - 1] ?? START
      const right = tokens[at + 1] ?? END
      const row = (table.get(text) ?? []).find(
        (row) =>
          about.has(row.about) &&
          row.left.some((is) => left.kinds.includes(is) || left.text.endsWith(is)) &&
          row.right.some((is) => right.kinds.includes(is) || right.text.startsWith(is)),
      )
      const word = row?.said ?? SAID.get(said)
      // □%
      if (word === undefined) return gap + said.replace('□', '空格')
      if (word === text) return gap + text
      // 直角三角形△ABC
      return word === 'silent' || left.text.endsWith(word) ? ' ' : ` ${word} `
    })
    .join('')
}

/** A label ends a clause as a comma does. */
export const saySentence = (sentence: string, table = ALL): string =>
  tellColons(sentence).replace(/[^，:：]*[^，:： ]/g, (clause) => sayClause(clause, table))

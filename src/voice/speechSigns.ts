/** Says the signs of running text. */
import { isCounted, isScore, isSubtracted } from './speechNumbers'
import { BEGINS, ENDS, type Kind } from './speechParts'
import { FUNCTIONS, LETTERS } from './speechTables'
import { tokensOf, type Token } from './speechTokens'

/**
 * What is said for a sign between the kinds of text on its two sides and, where they don't tell, by a fact of its clause.
 * The first row that fits is said; a sign that none fits stays as it is written. `value` stands for all that can be
 * calculated with, `none` for what leaves nothing to be lessened or divided, and `.` for no fact. Each row is there for
 * its example, which sounds different without it.
 */
export const SIGNS = `
signs       left                    right                       fact        said        example
-           quote                   quote                       .           减号        “-”的意思
- −         open                    close                       .           负          (-)×(-)
- −         point                   point han                   listed      减          +、-、×
- −         none                    any                         barred      负的        -|-3|
- −         none                    value                       .           负          -3
- −         han                     value                       then        减          两边都 -3
- −         han close               value                       apart       负          单项式 −3x
−           any                     any                         .           减          x−1
-           name item               number name item            paged       到          P12-15
-           item number             item                        .           减          ①-②
-           value han               value han                   equation    减          利润=售价-进价
-           number                  number                      scored      比          以3-2获胜
-           number                  number                      located     -           门牌号3-502
-           value                   open                        .           减          90°-∠2
-           letter                  letter                      spelled     -           w-o-r-d
-           letter power            number letter gap whole     .           减          x-5
-           value                   letter gap                  .           减          5-x
-           number                  number                      english     -           Call her at 281-9176
-           number                  number                      warming     到          气温-5-3℃
-           number                  number                      negative    减          -2-3
-           number unit             number                      falling     减          还剩20-8个
-           number unit             number                      subtracted  减          5-8不够减
-           number unit             number                      rising      到          第3-5页
-           fixed                   fixed number                elapsed     减          4:15-25分钟
-           fixed                   fixed number                .           到          8:00-9:30
-           number                  fixed                       .           到          3-5月
-           number fixed            han                         ancient     到          前551-前479
-           han                     number                      .           负          气温-5℃
— –         value                   value                       equation    减          10—3=7
— –         number unit             number                      .           到          15—20℃
— –         fixed                   fixed                       .           到          8:00—9:30
~           number unit fixed       value sign item fixed       .           到          3~5
~           name                    open                        similar     相似于      △ABC~△DEF
~           name item               name item                   paged       到          P5~P7
~           any                     value han                   .           ，          加油~继续
+           quote                   quote                       .           加号        “+”的意思
+           open                    close                       .           正          (+)×(+)
+           none                    number                      .           正          记作+3
+           han                     number                      gauged      正          水位+3米
+           any                     any                         .           加          3+5
=           quote                   quote                       .           等于号      “=”
=           any                     any                         .           等于        a=b
==          value sign              value                       .           等于        2H₂O==2H₂
√ ✓ ✔ ☑     any                     any                         drawn       勾          对的打√
×           any                     any                         drawn       叉          错的打×
×           quote                   quote                       crossed     叉          画“√”或“×”
×           quote                   quote                       .           乘号        “×”的意思
√           any                     value                       .           根号        √9
×           value han               value han                   .           乘          长×宽
×           none                    number                      .           乘          ×10
×           any                     any                         listed      乘          +、-、×
❌ ✅       any                     any                         telling     silent      ❌第2题错了
√ ✓ ✔ ☑ ✅  han lead                point item                  told        silent      你做对了✓
× ✗ ✘ ❌    han lead                point item                  told        silent      这题错✗
×           number                  point                       enlarged    倍          物镜40×
× ✗ ✘ ❌    any                     any                         .           错          (×)
√ ✓ ✔ ☑     any                     any                         .           对          (√)
✅          item number             any                         .           对          第1题✅
✅          any                     item number                 .           对          ✅3×4=12
÷           quote                   quote                       .           除号        “÷”的意思
÷           any                     any                         .           除以        6÷2
*           value                   value                       .           乘          5*6
*           han                     han number                  multiplied  乘          长*宽*高
/           number                  number                      marked      分，满分    得分:85/100
/           number                  number                      whole       除以        24/6=4
/           han                     han                         rated       每          单位是千米/时
/           han letter name close   han letter name open number  stated      除以        速度=路程/时间
/           letter close            number                      .           除以        (a+b)/2
/           value                   open                        .           除以        1/(x+1)
// ||       letter name             letter name                 .           平行于      AB//CD
/           unit                    number                      stated      除以        v=100km/2h
/           unit                    unit han name               tight       每          8元/千克
: ： ∶      number                  number                      numbered    ：          例3:5+3=8
: ： ∶      number whole            number whole                .           比          3:2
: ： ∶      letter                  letter                      .           比          a:b
: ： ∶      number letter gap       number letter gap open      ratio       比          x:3=4:6
: ： ∶      han name                han name letter open        ratio       比          盐:水=1:4
……          value unit              value                       divided     余          17÷5=3……2
→ ⟶         point                   any                         .           silent      →看图
→           letter                  number sign                 .           趋近于      x→0
→           word name               word                        .           变成        go→went
→           word                    name                        .           变成        I'm→I am
→ ⟶         any                     any                         reaction    生成        2H₂+O₂→2H₂O
→           name quote han          name quote han              stated      推导到      AB=CD→CD=AB
→           name quote han          name quote han              .           ，          审题→列式
→           any                     any                         .           推导到      (1,2)→(2,3)
⟶           any                     any                         .           生成        C⟶D
↑           name close              any                         .           气体        H₂↑
↓           name close              any                         .           沉淀        AgCl↓
>           quote                   quote                       .           大于号      “>”
<           quote                   quote                       .           小于号      “<”
>           han                     han                         quoted      ，          “设置 > 语音”
>           any                     any                         .           大于        3>2
<           any                     any                         .           小于        2<3
′           letter name close power  any                         .           撇          A′
′           any                     any                         .           分          5′
| ∣         any                     any                         opening     silent      |x|
| ∣         any                     any                         closing     的绝对值    |x|
| ||        any                     any                         .           ，          数学|语文
¥           number                  any                         .           元          5¥
$           number                  any                         .           美元        5$
∥           han                     han                         .           ，          床前∥明月光
∥           any                     any                         .           平行于      a∥b
∦           any                     any                         .           不平行于    a∦b
⊥           any                     any                         .           垂直于      a⊥b
∠           any                     any                         .           角          ∠1
≌ ≅         any                     any                         .           全等于      △ABC≌△DEF
∽           any                     any                         .           相似于      △ABC∽△DEF
≡           any                     any                         .           恒等于      a≡b
≈ ≃         any                     any                         .           约等于      π≈3.14
≠           any                     any                         .           不等于      a≠0
≤ ⩽         any                     any                         .           小于等于    a≤b
≥ ⩾         any                     any                         .           大于等于    a≥b
±           any                     any                         .           正负        ±3
∓           any                     any                         .           负正        ∓3
⋅           any                     any                         .           点乘        a⋅b
∝           any                     any                         .           正比于      y∝x
∛           any                     any                         .           三次根号    ∛8
∜           any                     any                         .           四次根号    ∜16
∞           any                     any                         .           无穷大      (0,∞)
∈           any                     any                         .           属于        x∈R
∉           any                     any                         .           不属于      x∉R
∑           any                     any                         .           求和        ∑x
∏           any                     any                         .           连乘        ∏x
∫           any                     any                         .           积分        ∫x
∂           any                     any                         .           偏导        ∂x
∇           any                     any                         .           倒三角      ∇f
∩           any                     any                         .           交          A∩B
∪           any                     any                         .           并          A∪B
⊂ ⊆ ⫋ ⊊     any                     any                         .           包含于      A⊆B
⊃ ⊇ ⊋       any                     any                         .           包含        A⊇B
∁           any                     any                         .           补集        ∁A
∅           any                     any                         .           空集        A=∅
∧           any                     any                         .           且          p∧q
∨           any                     any                         .           或          p∨q
¬           any                     any                         .           非          ¬p
∀           any                     any                         .           任意        ∀x
∃           any                     any                         .           存在        ∃x
⇒           any                     any                         .           推出        a⇒b
⇔           any                     any                         .           等价于      a⇔b
←           any                     any                         .           反过来等于  a←b
↔           any                     any                         .           互为        a↔b
⇌ ⇄         any                     any                         .           可逆生成    A⇌B
↑           any                     any                         .           上升        气温↑
↓           any                     any                         .           下降        气温↓
∴           any                     any                         .           所以        ∴a=b
∵           any                     any                         .           因为        ∵a=b
△           any                     any                         .           三角形      △ABC
⊙           any                     any                         .           圆          ⊙O
▱           any                     any                         .           平行四边形  ▱ABCD
⌀           any                     any                         .           直径        ⌀5
°           any                     any                         .           度          30°
″           letter name close power  any                         .           两撇        y″
″           any                     any                         .           秒          30″
℃           any                     any                         .           摄氏度      5℃
℉           any                     any                         .           华氏度      5℉
`

interface Place {
  before: Token | undefined
  after: Token | undefined
  /** What stands near the sign in its clause. */
  clause: string
  tokens: readonly Token[]
  at: number
}

/** How far a clause is looked at. */
const NEAR = 16

function placeOf(tokens: readonly Token[], at: number): Place {
  let start = at
  let end = at
  // 25-22、23-25 三局拿下
  const goesOn = ({ kind, text }: Token) => kind !== 'point' || text === '、'
  while (start > 0 && at - start < NEAR && goesOn(tokens[start - 1]!)) start--
  while (end < tokens.length - 1 && end - at < NEAR && goesOn(tokens[end + 1]!)) end++
  const clause = tokens
    .slice(start, end + 1)
    .map(({ text, space }) => space + text)
    .join('')
  return { before: tokens[at - 1], after: tokens[at + 1], clause, tokens, at }
}

const size = (token?: Token) => token?.size ?? NaN
/** The number before a sign, also from in front of its unit. */
const amount = ({ tokens, at }: Place) =>
  size(tokens[at - 1]?.kind === 'unit' ? tokens[at - 2] : tokens[at - 1])

/** What follows the number behind a sign. */
const behind = ({ tokens, at }: Pick<Place, 'tokens' | 'at'>) =>
  tokens
    .slice(at + 2, at + 4)
    .map(({ text }) => text)
    .join('')

/** Beside 12-5 also 5-12 is calculated. */
const isAmongDifferences = ({ tokens, at }: Place) =>
  tokens.some(
    ({ text }, other) =>
      Math.abs(other - at) < NEAR &&
      /^[-−]$/.test(text) &&
      size(tokens[other - 1]) > size(tokens[other + 1]) &&
      !isCounted(behind({ tokens, at: other })),
  )

const says =
  (pattern: RegExp) =>
  ({ clause }: Place) =>
    pattern.test(clause)

const FACTS: Readonly<Record<string, (place: Place) => boolean>> = {
  '.': () => true,
  /** Something is calculated or compared. */
  equation: says(/[=<>≤≥≠≈×÷+√]/),
  reaction: says(/[A-Z][a-z]?[₂-₉2-9⁺⁻]/),
  stated: says(/[=<>≤≥≠∥⊥≌∽∠△]/),
  scored: (place) => isScore(place.clause) && !isCounted(behind(place)),
  located: says(/门牌|[楼室栋座房]/),
  /** Pages and exercises: P5, 第3题 */
  paged: ({ before }) => /^(?:p\d|第)/i.test(before?.text ?? ''),
  english: says(/^\P{Script=Han}*[A-Za-z][a-z]{2}\P{Script=Han}*$/u),
  subtracted: (place) =>
    (isSubtracted(place.clause) || isAmongDifferences(place)) && !isCounted(behind(place)),
  numbered: says(/[题例图表骤习空项]\d/),
  /** Nobody writes 24/6 for a part of something; both numbers of a fraction have its size. */
  whole: ({ after, clause }) => Number.isInteger(after?.size) && after!.size! > 1 && /\/\d+ ?=/.test(clause),
  /** Papers are worth 100, 120 or 150. */
  marked: ({ after, clause }) => /^1\d0$/.test(after?.text ?? '') && /得[了分]|成绩|考了/.test(clause),
  divided: says(/[÷/]|除以/),
  drawn: ({ tokens, at }) => {
    const before = tokens[at - 1]?.kind === 'quote' ? tokens[at - 2] : tokens[at - 1]
    return /[打画划](?:上|了?一?个|了|成)?$/.test(before?.text ?? '')
  },
  enlarged: says(/镜/),
  crossed: says(/[打画划]/),
  similar: says(/△/),
  /** Ticks and crosses repeat what the words beside them say. */
  told: ({ before }) => /(?:[对错]了?|正确|错误)$/.test(before?.text ?? ''),
  telling: ({ clause }) => /[❌✅].*(?:[对错]|正确|不是|不能)/.test(clause),
  quoted: says(/["“”「」]/),
  listed: ({ tokens, at }) => [at - 2, at + 2].some((place) => /^[-+÷]$/.test(tokens[place]?.text ?? '')),
  barred: ({ after }) => after?.kind === 'open' && /[|∣]/.test(after.text),
  negative: ({ tokens, at }) => /^[-−]$/.test(tokens[at - 2]?.text ?? ''),
  /** Both numbers of a difference have their unit. */
  warming: ({ tokens, at }) => /^[℃度]/.test(tokens[at + 2]?.text ?? ''),
  /** The next step of a calculation: 先乘2再-3 */
  then: ({ before }) => /(?:再|然后|接着|都|同时|[两左右]边|边也|要|每次)$/.test(before?.text ?? ''),
  gauged: ({ before }) => /(?:气温|温度|水位|海拔)$/.test(before?.text ?? ''),
  ancient: ({ after }) => /^前/.test(after?.text ?? ''),
  apart: ({ tokens, at }) => Boolean(tokens[at]!.space) && !tokens[at + 1]?.space,
  rated: says(/[米克升元次页字个]\/(?:小时|[时分秒天])/),
  spelled: says(/[a-z](?:-[a-z]){3}/),
  tight: ({ tokens, at }) => !tokens[at]!.space && !tokens[at + 1]?.space,
  falling: (place) => amount(place) >= size(place.after),
  rising: (place) => amount(place) < size(place.after),
  /** 4:15-25分钟, 10:25-9:40=45分钟, but 22:00-6:30 is a night. */
  elapsed: (place) =>
    /^(?:分钟|小时)/.test(behind(place)) ||
    (place.clause.includes('=') && parseInt(place.before!.said!) > parseInt(place.after!.said!)),
  multiplied: ({ clause }) =>
    /=|\*\p{Script=Han}+\*|^\p{Script=Han}{1,3}\*\p{Script=Han}{1,3}$/u.test(clause) &&
    !/(?:^|[^\p{L}\p{N})])\*/u.test(clause),
  ratio: says(/= ?[\w.□₀-₉]+ ?[:：∶]/),
  opening: ({ tokens, at }) => tokens[at]!.kind === 'open',
  closing: ({ tokens, at }) => tokens[at]!.kind === 'close',
}

type Groups = Readonly<Record<string, readonly Kind[]>>
/** Names that stand for several kinds. */
const LEFT: Groups = {
  value: ENDS,
  han: ['han', 'lead'],
  none: ['point', 'open', 'quote', 'sign', 'lead', 'item'],
}
const RIGHT: Groups = { value: BEGINS, han: ['han', 'lead'] }

interface Row {
  left: ReadonlySet<string>
  right: ReadonlySet<string>
  fact: string
  said: string
}
const kinds = (cell: string, groups: Groups): ReadonlySet<string> =>
  new Set(cell.split(' ').flatMap((name): readonly string[] => groups[name] ?? [name]))

const fits = (cell: ReadonlySet<string>, token: Token | undefined) =>
  cell.has('any') || cell.has(token?.kind ?? 'point')

/** The rows of each sign. */
export function rowsOf(lines: string): Map<string, Row[]> {
  const rows = new Map<string, Row[]>()
  for (const line of lines.trim().split('\n').slice(1)) {
    const [signs = '', left = '', right = '', fact = '', said = ''] = line.split(/ {2,}/)
    const row = { left: kinds(left, LEFT), right: kinds(right, RIGHT), fact, said }
    for (const sign of signs.split(' ')) rows.set(sign, [...(rows.get(sign) ?? []), row])
  }
  return rows
}
const ROWS = rowsOf(SIGNS)

const NONE = kinds('none', LEFT)
const POWERS: Readonly<Record<string, string>> = { '²': '的平方', '³': '的立方', ⁿ: '的 n 次方' }

function powerReading(raised: string): string {
  if (POWERS[raised]) return POWERS[raised]
  const digits = raised.normalize('NFKC').replace(/[+−-]/, '')
  if (raised.endsWith('⁺')) return ` ${digits} 正 `
  if (raised.endsWith('⁻')) return ` ${digits} 负 `
  return raised.startsWith('⁻') ? `的负 ${digits} 次方` : `的 ${digits} 次方`
}

/** What is said right behind the number or word before it. */
const CLOSE: ReadonlySet<Kind> = new Set<Kind>(['unit', 'power', 'fixed', 'name'])

/** Apart from what stands beside it, but not from its quotation marks. */
const apart = (said: string, { before, after }: Pick<Place, 'before' | 'after'>): string =>
  (before?.kind === 'quote' ? '' : ' ') + said + (after?.kind === 'quote' ? '' : ' ')

function say(at: number, tokens: readonly Token[], rows: Map<string, Row[]>): string {
  const { kind, text, said } = tokens[at]!
  const beside = { before: tokens[at - 1], after: tokens[at + 1] }
  if (said !== undefined) return said === text || CLOSE.has(kind) ? said : apart(said, beside)
  const choices = rows.get(text)
  if (choices) {
    const place = placeOf(tokens, at)
    const row = choices.find(
      ({ left, right, fact }) => fits(left, place.before) && fits(right, place.after) && FACTS[fact]!(place),
    )
    if (row) return row.said === 'silent' ? '' : row.said === text ? text : apart(row.said, place)
  }
  if (kind === 'gap') return apart('空格', beside)
  // ⁶⁰Co
  if (kind === 'power') return fits(NONE, beside.before) ? text.normalize('NFKC') : powerReading(text)
  const name = kind === 'letter' && (LETTERS[text] ?? FUNCTIONS[text])
  return name ? apart(name, beside) : text.replace(/[₀-₉]/g, (below) => below.normalize('NFKC'))
}

export function readSigns(text: string, rows = ROWS): string {
  const tokens = tokensOf(text)
  const said = tokens.map((token, at) => token.space + say(at, tokens, rows)).join('')
  // “+”号
  return said.replace(/号(["”’」』])号/g, '$1号')
}

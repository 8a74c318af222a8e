/** Reads the signs of running text. */
import { OPERATORS, SYMBOLS, table, VARIANTS } from './speechTables'

const LINE = String.raw`(?:[A-Z]{1,2}|[a-z])[\d₀-₉'′]?`
const LINES = new RegExp(String.raw`(?<=(?<![A-Za-z/:])${LINE} ?)//(?= ?${LINE}(?![A-Za-z]))`, 'g')
const CONDITION =
  /(?<=[A-Za-z\d₀-₉)↑↓] ?)(?:=+|—+) ?([△Δ]|点燃|加热|高温|高压|通电|电解|光照|放电|常温|催化剂|一定条件|浓硫酸|MnO[2₂]) ?(?:=+|—*→)/g

export const unifySigns = (text: string): string =>
  text
    .replace(/\ufe0f/g, '')
    .replace(/[０-９Ａ-Ｚａ-ｚ]/g, (wide) => wide.normalize('NFKC'))
    .replace(/[^\p{L}\p{N}\s]|º/gu, (char) => (Object.hasOwn(VARIANTS, char) ? VARIANTS[char]! : char))
    .replace(/(?<=\d|(?<![A-Za-z])n)!(?= ?[=+×÷/])/g, ' 的阶乘 ')
    .replace(/<=>/g, '⇔')
    .replace(/<=/g, '≤')
    .replace(/>=/g, '≥')
    .replace(/!=/g, '≠')
    .replace(/-{1,2}>/g, '→')
    .replace(/=>/g, '⇒')
    .replace(LINES, ' ∥ ')
    .replace(CONDITION, (_, condition: string) => {
      return ` 在 ${/[△Δ]/.test(condition) ? '加热' : condition} 的条件下生成 `
    })

const NUMBER = String.raw`(?<![\d.])(?:\d{1,3}(?:,\d{3}){1,4}|\d+)(?:\.\d+)?`
const amount = (pattern: string) => new RegExp(pattern.replace('N', `(${NUMBER}|□)`), 'g')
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
    .replace(
      /((?:\d|\d ?[多余]?[百千万亿]|几|[(（□])\s*|(?<![A-Za-z/])(?=[kdc]m))(km|[dcm]?m)([²³])/g,
      (_, number: string, unit: string, power: string) => {
        return `${number}${power === '²' ? '平方' : '立方'}${LENGTHS[unit]}`
      },
    )
    .replace(/(?<=\p{Script=Han})\/(k?m|[dc]m)([²³])/gu, (_, unit: string, power: string) => {
      return `每${power === '²' ? '平方' : '立方'}${LENGTHS[unit]}`
    })
    .replace(/(?<=\d ?[元角个次人只字页件杯瓶米])\/(?=\p{Script=Han}|k?g(?![A-Za-z]))/gu, '每')
    .replace(/ⁿ/g, powerReading('n'))
    .replace(/₋/g, ' 减 ')
    .replace(/₊/g, ' 加 ')
    .replace(/[₀-₉ₐ-ₜ]/g, (below) => below.normalize('NFKC'))
    // The charge of an ion stands behind its number, the sign of an exponent before it.
    .replace(/([⁰¹²³⁴-⁹]{0,3})([⁺⁻])(?![⁰¹²³⁴-⁹])/g, (_, digits: string, sign: string) => {
      return ` ${lowered(digits)} ${RAISED_SIGNS[sign]} `
    })
    // ¹⁴C
    .replace(/(?<![\p{L}\p{N})）])[⁰¹²³⁴-⁹]+(?=[A-Z])/gu, lowered)
    .replace(/⁻?[⁰¹²³⁴-⁹]+/g, (raised) => powerReading(lowered(raised)))

/** x<sup>2</sup> as x² */
export const raised = (digits: string): string =>
  digits.replace(/./g, (char) =>
    /\d/.test(char) ? RAISED[Number(char)]! : ({ '+': '⁺', n: 'ⁿ' }[char] ?? '⁻'),
  )

const lowered = (raised: string): string =>
  raised.replace(/./g, (char) => (char === '⁻' ? '-' : String(RAISED.indexOf(char))))

/** One number with its unit, one letter or a closed bracket; a longer word is none, and its hyphen is no minus. */
const BEFORE = String.raw`(?<=(?:[\d)）\]%□°℃²³′″₀-₉\u0370-\u03ff]|\d\p{Script=Han}{1,2}|[平立次]方|绝对值|(?<![A-Za-z])[A-Za-z]{1,2}) ?)`
const AFTER = String.raw`(?= ?(?:[\d(（|√π□∛¥\u0370-\u03ff]|[A-Za-z]{1,2}(?![A-Za-z])))`
const HYPHEN = new RegExp(`${BEFORE}[-–—]${AFTER}`, 'gu')
const STAR = new RegExp(String.raw`${BEFORE}\*${AFTER}`, 'gu')
const MINUS = new RegExp(String.raw`${BEFORE}−|(?<=\p{Script=Han} ?)−(?= ?\p{Script=Han})`, 'gu')
/** Units stand between a number and the next sign. */
const CALCULATION =
  /(?:[\dA-Za-z.()（）\[\]²³₀-₉%°℃√∛π□\u0370-\u03ff|¥+\-–—−×÷/=<>≤≥≠≈ ]|(?<=\d)\p{Script=Han}{1,2}(?= ?[-–+×÷=)）\d])|[平立次]方|的(?=[平立绝 ])|绝对值)+/gu
const DATE = /\d{4}-\d{1,2}-\d{1,2}/
/** 利润=售价-进价 */
const CLAUSE = /[^，。；！？、,;!?\n]+/g
const LESS = /(?<=[\p{Script=Han}A-Z](?<![得是为到至从和作示]) ?)-(?= ?[\p{Script=Han}A-Z△∠\d])/gu

/** 2x-3y is calculated, an s-t图 is not. */
const LETTERS = /(?<=(?<![\w-])\d{0,4}[a-z][²³]?)-(?=(?:\d{0,4}[a-z]|\d{1,4})[²³]?(?![\w-]| ?图))/g
/** Between such signs nothing but a minus can stand. */
const OBVIOUS =
  /(?<=(?:[\d²³°%□πα-ω]|(?<![A-Za-z])[A-Za-z]{1,4}) ?)-(?= ?[(（\[√∠△□π∛α-ω])|(?<=[²³□πα-ω] ?)-(?= ?(?:[\d(（]|[A-Za-z](?![A-Za-z-])))/g
/** The greater number before the lesser one is no range; what has parts or a score is counted so, too. */
const SIZE = String.raw`\d{1,9}(?:[./]\d{1,9})?[%℃°]?`
const LESSENED = new RegExp(
  String.raw`(?<![\w./-]|\d:|[第图表例课题卷号楼])${SIZE}(?: ?- ?${SIZE}){1,4}(?=[ \t]{0,8}$|[，,。；;：？?得是、|]|[，,、；;](?=\d)|:(?!\d)| {1,8}[(（①-⑳]|开始|等于|的[差结])`,
  'gm',
)
const NUMBERED = /(?:比分|[胜负局班室栋座号赛码]|房间|电话|第)[^。！？\n]{0,20}$/
const PHONE = /(?<![\d-])(?:\+86[ -]?)?(\d{3,4})-(\d{3,4})-(\d{4})(?![\d-]| ?=)/g

/** What has no number before it that could be lessened: 从-3到5, A.-2, [-1,3). */
const NEGATIVE =
  /(?<![\p{L}\p{N})）\]%°℃′'”’/&_-] ?)-(?=[\d√∞□(（|]|[a-z](?![a-z-]))|(?<=\s|[是为得于])-(?=\d|[a-z](?![a-z-]))/gmu
const BEHIND_WORD = /(?<=(\p{Script=Han}{1,2}) ?)-(?=\d+(?:[./]\d+)?(?![\d:])(\p{Script=Han}{0,2}))/gu
/** 歼-20, 长征-5号, 练习-3 */
const NAMED = /[歼轰运直强风征舟娥宫碳铀钴碘锶铯氢氧氮钾习业修卷文学语理图表例元课章节]$/
/** The number of a question is none to be lessened. */
const ITEM = /(?<=(?:^|\s)[(（]\d{1,2}[)）] ?|^\d{1,2}[)）] ?|[①-⑳] ?)-(?=[\d√(（□])/gm
/** It has nothing before it to be added to. */
const POSITIVE = /(?<=[(（\[:：,，、=|是为作] ?)\+(?= ?[\d∞])|\+(?=\d价)/g

const sizeOf = (number: string): number => {
  const [above, below = 1] = number.split('/').map(parseFloat)
  return above! / below
}

/** In running text a hyphen is a minus only where something is calculated: "3-5 页" and dates have them too. */
const readMinus = (text: string): string =>
  text
    .replace(PHONE, ' $1 $2 $3 ')
    .replace(ITEM, ' 负 ')
    .replace(/(?<=[(（,，] ?)[-−+](?= ?[,，)）])/g, (sign) => (sign === '+' ? ' 正 ' : ' 负 '))
    .replace(POSITIVE, ' 正 ')
    .replace(/-(?=\d价)/g, ' 负 ')
    .replace(CALCULATION, (run) =>
      /[=+×÷≤≥≠≈<>√]|[(（]-|\d ?-[(（]/.test(run) && !DATE.test(run)
        ? run.replace(HYPHEN, '−').replace(/(^|[=<>≤≥≠≈(（×÷+]) ?-(?= ?[\dA-Za-z√(（□])/g, '$1−')
        : run,
    )
    .replace(CLAUSE, (clause) => (clause.includes('=') ? clause.replace(LESS, ' 减 ') : clause))
    .replace(OBVIOUS, ' 减 ')
    .replace(LETTERS, ' 减 ')
    .replace(LESSENED, (whole: string, at: number, line: string) => {
      const [first = 0, ...others] = whole.split('-').map(sizeOf)
      const isDate = others.length === 2 && first > 1900 && others.every((part) => part <= 31)
      if (isDate || others.some((part) => part >= first)) return whole
      return NUMBERED.test(line.slice(Math.max(0, at - 24), at)) ? whole : whole.replaceAll('-', ' 减 ')
    })
    .replace(BEHIND_WORD, (sign, word: string, unit: string, at: number, whole: string) => {
      const isRange =
        /\d ?\p{Script=Han}{1,2} ?$/u.test(whole.slice(Math.max(0, at - 5), at)) &&
        !/[得是为到至]$/.test(word) &&
        !(word.endsWith('题') && unit[0] === '分')
      return NAMED.test(word) || /^[班年月点号题页课]/.test(unit) || isRange ? sign : ' 负 '
    })
    .replace(/(?<=\d ?)[—–](?= ?\d)|(?<=\d ?[%‰℃°] ?)[-—–](?= ?\d)/g, '到')
    .replace(NEGATIVE, ' 负 ')
    .replace(/(?<=负 \d{1,9}(?:\.\d{1,9})?)-(?=\d)|(?<=\d)-(?=\d+(?:\.\d+)? ?不?够减)/g, ' 减 ')
    .replace(MINUS, ' 减 ')
    .replace(/−/g, ' 负 ')

/** In a line that is no row of a table. */
const BARS =
  /(?<![\w|])\|([\w.+\-−×÷π√²³()][\w.+\-−×÷π√²³() ]{0,40})\|(?= ?[=<>≤≥≠≈+\-−×÷]|[\p{Script=Han}，。、,]|$)/gu
const ABSOLUTE =
  /(?<![\w\p{Script=Han}|])\|([\w.+\-−×÷π√²³()][\w.+\-−×÷π√²³() ]{0,40})\|(?![\w\p{Script=Han}|]|[ \t]+[^ \t=<>≤≥≠+−×÷-])/gu

const FORMULA_ARROW = /(?<=[A-Z][a-z]?[\d₀-₉]{1,3}[)↑↓]{0,2} ?)→|→(?= ?\d{0,3}(?:[A-Z][a-z]?){1,4}[\d₀-₉])/g

/** Two letters, or any two in an equation; times of day have a colon too. */
const TERM = String.raw`(?:(?!0\d)\d{1,9}(?:\.\d{1,9})?|□|(?<![A-Za-z])[a-z](?![A-Za-z])|[甲乙丙丁])`
const NAME = String.raw`\p{Script=Han}{1,6}`
const RATIO = new RegExp(
  [
    String.raw`(?<=[A-Za-z][₀-₉] ?):(?= ?[A-Za-z][₀-₉])`,
    String.raw`(?<=(?:(?<![A-Za-z])[a-z]|[甲乙丙丁]) ?):(?= ?(?:[a-z](?![A-Za-z])|[甲乙丙丁]))`,
    `(?<== ?${TERM} ?):(?= ?${TERM})`,
    String.raw`(?<=(?<![\d:])${TERM} ?):(?= ?${TERM} ?=)`,
    String.raw`(?<=比[^，。\d\n]{0,6}\d{1,9}):(?=\d)`,
    String.raw`:(?=∠)|(?<=(?<![A-Za-z])[A-Z]{2}):(?=[A-Z]{2}(?![A-Za-z]))`,
    `(?<=${NAME}):(?=${NAME} ?= ?${TERM} ?[:∶])`,
    // The minutes of a time have two figures; a number behind 例 or 题 is only its name.
    String.raw`(?<=(?<![\d:.]|[题例图表骤习空项])\d{1,4}(?:\.\d{1,4})?):(?=(?:\d|\d{3,9}|\d{1,9}\.\d{1,9})(?![\d.]|\d*[+\-×÷=]))`,
    String.raw`(?<=\d:\d{1,4}):(?=\d(?!\d))`,
  ].join('|'),
  'gu',
)
const QUANTITY = String.raw`(?:[A-Za-zρφ]{1,2}(?:[₀-₉]|\p{Script=Han})?|\p{Script=Han}{1,6})`
const QUOTIENT = new RegExp(String.raw`(?<== ?(?:负 )?${QUANTITY})\/(?=${QUANTITY}(?![A-Za-z]))`, 'gu')
/** How a character is said stands behind it for the eye; where the reading itself is told it stays. */
export const PINYIN =
  /(?<=\p{Script=Han}(?<![读念][音作成为是]?|[注拼读]音[是为]?))[(（](?=[a-zü]{0,4}[āáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ])[a-züāáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ]{1,6}[)）]/gu
export const PHONETICS =
  /(?<=[A-Za-z]{2} ?)(?:\/(?=[^/\n]{0,20}[ˈˌəɪʊʌɒɔːθðʃʒŋɑɜæɡ])[^/\n]{3,24}\/|\[(?=[^[\]\s]{0,20}[ˈˌəɪʊʌɒɔːθðʃʒŋɑɜæɡ])[^[\]\s]{2,24}\])/g

const UNITS = table(
  'km:千米 m:米 dm:分米 cm:厘米 mm:毫米 kg:千克 g:克 mg:毫克 L:升 mL:毫升 h:小时 min:分钟 s:秒 N:牛 J:焦 kJ:千焦 W:瓦 mol:摩尔 C:库 V:伏',
)
const UNIT = Object.keys(UNITS).join('|')
const RATE = new RegExp(
  String.raw`(?<=(?:\d|[方]) ?)(${UNIT}) ?/ ?(km|kg|min|mol|dm|cm|m|s|h|L|mL|g)(的平方|的立方)?(?![A-Za-z/])`,
  'g',
)
const HEAT = /(?<=(?:\d|[方]) ?)(k?J) ?\/ ?\( ?(k?g) ?(?:·|点乘|\*) ?℃ ?\)/g

function readRates(text: string): string {
  return text
    .replace(HEAT, (_, above: string, below: string) => `${UNITS[above]}每${UNITS[below]}摄氏度`)
    .replace(RATE, (_, above: string, below: string, power?: string) => {
      const raised = power?.slice(1) ?? ''
      return `${UNITS[above]}每${below === 's' && raised ? `二次方` : raised}${UNITS[below]}`
    })
}

/** Symbols of running text as words. */
export const readSymbols = (text: string): string => {
  let said = readMinus(
    text
      .replace(STAR, '×')
      .replace(/(?<=(^|[=(（,，：:\s]) ?)-(?=\|[^|\n]{1,40}\|)/gm, ' 负的 ')
      .replace(/-(?=\|[^|\n]{1,40}\|)/g, '−')
      .replace(/^(?![ \t]*\|.*\|[ \t]*$).+/gm, (line) => line.replace(BARS, ' $1 的绝对值 '))
      .replace(ABSOLUTE, ' $1 的绝对值 '),
  )
    .replace(/(\d[^\s\d~，。、！？；]{0,3}|周[一二三四五六日]) ?~ ?(?=[\d周]| 负)/g, '$1到')
    .replace(/(?<=[\p{L}\p{N}])~(?=[\p{L}\p{N}])/gu, '，')
    .replace(/° ?C(?![A-Za-z])/g, '℃')
    .replace(/(?<=[A-Za-z])′/g, ' 撇 ')
    .replace(/(?<=(?<![A-Za-z])[a-z])'(?=\()/g, ' 撇 ')
    .replace(/(?<=[+×÷]["”]? ?[、,，] ?["“]?)[-−](?=["”]? ?[、,，])/g, '减')
    .replace(
      /(?<![A-Za-z])(sin|cos|tan)(?=[²³]? ?[\d(（αβθA-Z∠])/g,
      (_, name: string) => `${OPERATORS[name]} `,
    )
    .replace(RATIO, ' 比 ')
    .replace(QUOTIENT, ' 除以 ')
    .replace(/(?<![\d.])(□|\d{1,9}) ?\/ ?(□|\d{1,9})/g, (whole, above: string, below: string) =>
      whole.includes('□') ? ` ${below} 分之 ${above} ` : whole,
    )
    .replace(/(?<=[a-zà-ǜ]{2} ?)→(?= ?[a-zà-ǜ]{2})/g, ' 变成 ')
    .replace(/(^|[，。！？\n])\s{0,9}→/g, '$1')
    .replace(/(?<=(?<![A-Za-z])[a-z] ?)→(?= ?(?:负 )?[+]?[\d∞])/g, ' 趋近于 ')
    .replace(
      /(?<=[A-Z]{2} ?|[”"」] {0,2}[对错]? {0,2})→(?= ?(?:[A-Z]{2}(?![₀-₉\d])|\p{Script=Han}|[“"「]))/gu,
      '，',
    )
    // Steps and places follow each other; only statements are deduced.
    .replace(/(?<=(?<![=<>≤≥≠∥⊥≌∽∠△].{0,30})\p{Script=Han}[”」』]? ?)→(?= ?[“「『]?\p{Script=Han})/gu, '，')
    .replace(/(["“「『][\p{Script=Han}\w ]{1,20}) > (?=[\p{Script=Han}\w >]{1,30}["”」』])/gu, '$1，')
    .replace(
      /(?<=(["“‘「]) ?)([=+×÷<>])(?= ?["”’」])/g,
      (_, _quote: string, sign: string) => `${SYMBOLS[sign]}号`,
    )
    .replace(/(?<=["“‘「]) ?[-−](?= ?["”’」])/g, '减号')
    .replace(/\^(?:\(([^()\n]{1,20})\)|(-?\d+|[A-Za-z]))/g, (_, group?: string, one = '') =>
      powerReading(group ?? one),
    )
    .replace(FORMULA_ARROW, ' 生成 ')
    .replace(/(?<=[A-Za-z\d₀-₉)])[↑↓]/g, (arrow) => (arrow === '↑' ? ' 气体 ' : ' 沉淀 '))
    .replace(/(\d? ?)([½⅓⅔¼¾⅕⅛])/g, (_, whole: string, part: string) => {
      return whole + part.normalize('NFKC').replace(/(\d)⁄(\d)/, `${whole.trim() && '又'} $2 分之 $1 `)
    })
  for (const [pattern, reading] of AMOUNTS) said = said.replace(pattern, reading)
  return readRates(readRaised(said)).replace(/[^\p{L}\p{N}\s]|[πθαβγλωΩρφΔμησεδ](?!(?<=\/.)\/)/gu, (char) =>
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
  if (/^\\?(?:circ|degree)$/.test(x)) return '度'
  if (/^(?:\\?prime|['′]+)$/.test(x)) return ' 撇 '
  // The end of 1st, the charge of an ion, or a sign of its own is no power.
  if (/^(?:st|nd|rd|th)$/.test(x) || !/[\p{L}\p{N})）□]$/u.test(x)) return `的 ${x}`
  return `的 ${x.replace(/^[-−]\s*/, '负 ')} 次方`
}

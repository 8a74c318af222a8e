/** Reads formulas the way a teacher says them. */
import { GREEK, OPERATORS } from './speechTables'
import { powerReading } from './speechSigns'

const LAYOUT =
  /\\(?:left|middle|right|bigg?[lr]?|Bigg?[lr]?|displaystyle|textstyle|limits|nolimits|nonumber|notag|q?quad|[clv]?dots|hline|label|ref)(?![A-Za-z])/g

/** Groups that say nothing themselves. */
const SILENT_GROUP =
  /\\(?:begin\s*\{[^{}]*\}(?:\s*\{[lcr|\s]*\})?|(?:end|tag|color|textcolor|[hv]space\*?|[hv]?phantom)\s*\{[^{}]*\})/g

const CELSIUS =
  /\^\s*(?:\{\s*\\circ\s*\}|\\circ)\s*(?:\\(?:text|mathrm|rm)\s*)?(?:\{\s*C\s*\}|C(?![A-Za-z]))/g

const COMMAND = String.raw`\\(?!(?:[cdt]?frac|sqrt|text|mathrm)(?![A-Za-z]))[A-Za-z]+`
const FIRST_PART = new RegExp(String.raw`(\\[cdt]?frac)\s*(\d|(?<=\s)[A-Za-z]|${COMMAND})`, 'g')
const SECOND_PART = new RegExp(String.raw`(\\[cdt]?frac\s*\{[^{}]*\})\s*(\d|[A-Za-z]|${COMMAND})`, 'g')
const ROOT_PART = new RegExp(
  String.raw`(\\sqrt\s*(?:\[[^[\]]*\])?)\s*(\d|(?<=[\s\]])[A-Za-z]|${COMMAND})`,
  'g',
)

const readFraction = (_: string, whole = '', above = '', below = ''): string => {
  const fraction = `${below} 分之 ${above}`
  if (!whole) return fraction
  return /^\d+$/.test(above + below) && /\d/.test(whole) ? `${whole}又 ${fraction}` : `${whole} ${fraction}`
}

/** Reads the innermost groups first; each pass uncovers the next level. */
const readGroups = (text: string): string =>
  text
    .replace(FIRST_PART, '$1{$2}')
    .replace(SECOND_PART, '$1{$2}')
    .replace(ROOT_PART, '$1{$2}')
    .replace(/([\dA-Za-z)]\s*)?\\[cdt]?frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, readFraction)
    .replace(/\\sqrt\s*\[([^[\]]*)\]\s*\{([^{}]*)\}/g, '$1 次根号下 $2')
    .replace(/\\sqrt\s*\{([^{}]*)\}/g, '根号下 $1')
    .replace(/\\(?:text|textrm|mathrm|mathbf|mbox)\s*\{([^{}]*)\}/g, ' $1 ')
    .replace(
      /\^\s*(?:\{([^{}]*)\}|([-−]?\d+|[A-Za-z]|\\(?!prime|circ|degree|ast|star|top)[A-Za-z]+))/g,
      (_, group?: string, char = '') => powerReading(group ?? char),
    )
    .replace(/_(?:\{([^{}]*)\}|([\dA-Za-z]))/g, (_, group?: string, char = '') => `下标 ${group ?? char}`)

const DEEPEST = 4

const heated = (condition: string) =>
  condition.replace(/\\(?:var)?triangle(?![A-Za-z])|\\Delta(?![A-Za-z])|[△Δ]/g, ' 加热 ')

const becomes = (above = '', condition = heated(above)) =>
  condition.trim() ? ` 在 ${condition} 的条件下生成 ` : ' 生成 '

/** Chemistry has signs of its own: a sign that touches its formula is a charge, and an arrow makes something. */
const readReaction = (text: string): string =>
  text
    .replace(/<-?->|<-?→|[⇌⇄⇔]/g, ' 可逆生成 ')
    .replace(/(?:->|→|=+)(?:\[([^[\]]*)\])?(?:\[([^[\]]*)\])?/g, (_, above = '', below = '') =>
      becomes(`${above} ${below}`),
    )
    .replace(/(?<=\S)\^?\{?(\d*)([+-])\}?(?=\s|$)/g, (_, count: string, sign: string) => {
      return ` ${count} ${sign === '+' ? '正' : '负'} `
    })
    .replace(/\s(?:\^|\\uparrow)(?=\s|$)/g, ' 气体 ')
    .replace(/\s(?:v|\\downarrow)(?=\s|$)/g, ' 沉淀 ')
    .replace(/[_^]/g, '')

const COUNT = String.raw`(?:_\s*(?:\{\s*\d+\s*\}|\d)|\d+)`
const ATOM = `[A-Z][a-z]?${COUNT}?`
const CHARGE = String.raw`\^\s*(?:\{\s*(\d*)\s*([+-])\s*\}|([+-])(?![\dA-Za-z]))`
const SUBSTANCE = new RegExp(
  String.raw`(?<![A-Za-z\\])((?:${ATOM}|\((?:${ATOM})+\)${COUNT}?)+)(?![a-z])(?:${CHARGE})?`,
  'g',
)
const UPRIGHT = String.raw`\\(?:mathrm|text|rm)\s*\{\s*([A-Z][A-Za-z\d_{}()]*?)\s*\}`
const UPRIGHT_ATOM = new RegExp(String.raw`${UPRIGHT}(?=\s*[_^])|(?<=_(?:\{\d{1,3}\}|\d))${UPRIGHT}`, 'g')

/** The number of H₂O or of the resistor R₁ is said without its place; that of an ion is its charge. */
function readSubstances(text: string): string {
  let reacts = false
  const said = text
    .replace(UPRIGHT_ATOM, (_, before?: string, behind?: string) => before ?? behind ?? '')
    .replace(SUBSTANCE, (_, atoms: string, count = '', sign = '', single = '') => {
      const substance = atoms.replace(/[_{}\s]/g, '')
      reacts ||= /\d/.test(substance) && /[A-Z].*[A-Z]/.test(substance)
      const charge = sign || single
      return substance + (charge && ` ${count} ${charge === '+' ? '正' : '负'} `)
    })
  return reacts ? said.replace(/\\(?:to|rightarrow)(?![A-Za-z])/g, ' 生成 ') : said
}

const GROUP = String.raw`\s*(?:\{([^{}]*)\}|([\dA-Za-z])|(\\[A-Za-z]+))`
const grouped = (command: string, behind = '') => new RegExp(command + GROUP + behind, 'g')
const LIMITS = String.raw`(?:\\limits)?\s*_${GROUP}`
const LIMIT = new RegExp(String.raw`\\lim(?![A-Za-z])${LIMITS}`, 'g')
const BETWEEN = new RegExp(String.raw`\\(sum|prod|int)(?![A-Za-z])${LIMITS}\s*\^${GROUP}`, 'g')
const LOGARITHM = new RegExp(
  String.raw`\\log\s*_${GROUP}\s*(\{[^{}]*\}|\([^()]*\)|\d+(?:\.\d+)?|[A-Za-z])?`,
  'g',
)
const CHOICE = new RegExp(String.raw`(?<![A-Za-z\\])([CA])_${GROUP}\s*\^${GROUP}`, 'g')
const ARC = grouped(String.raw`\\(?:overset\s*\{\s*\\frown\s*\}|wide(?:hat|paren)|over(?:paren|arc))`)
const VECTOR = grouped(String.raw`\\(?:vec|overrightarrow)(?![A-Za-z])`)
const MEAN = /\\(?:bar|overline)\s*(?:\{\s*([a-z])\s*\}|\s([a-z]))/g
const DOT = String.raw`\\dot\s*(?:\{\s*(\d+)\s*\}|(\d))`
const RECURRING = new RegExp(String.raw`(?<!\d)(\d{1,9}\.\d{0,20})${DOT}(?:(\d{0,20})${DOT})?`, 'g')

/** What stands below and above a sign has its own words there: 求和 i 等于 1 到 n. */
const readBounds = (text: string): string =>
  text
    .replace(RECURRING, (_, start: string, a?: string, b?: string, between = '', c?: string, d?: string) => {
      const period = `${a ?? b}${between}${c ?? d ?? ''}`
      return `${start}${period}，${period} 循环 `
    })
    .replace(LIMIT, (_, a = '', b = '', c = '') => {
      return ` 极限 ${`${a}${b}${c}`.replace(/\\(?:to|rightarrow)(?![A-Za-z])|→/g, ' 趋近于 ')}，`
    })
    .replace(BETWEEN, (_, name: string, a = '', b = '', c = '', d = '', e = '', f = '') => {
      return ` \\${name} 从 ${a}${b}${c} 到 ${d}${e}${f}，`
    })
    .replace(LOGARITHM, (_, a = '', b = '', c = '', of = '') => ` 以 ${a}${b}${c} 为底 ${of} 的对数 `)
    .replace(CHOICE, (_, name: string, a = '', b = '', c = '', d = '', e = '', f = '') => {
      return ` ${name === 'C' ? '组合数' : '排列数'} ${name} ${a}${b}${c} 取 ${d}${e}${f} `
    })
    .replace(ARC, (_, a = '', b = '', c = '') => ` 弧 ${a}${b}${c} `)
    .replace(VECTOR, (_, a = '', b = '', c = '') => ` 向量 ${a}${b}${c} `)
    .replace(MEAN, (_, a = '', b = '') => ` ${a}${b} 拔 `)

/** What has no number before it that could be lessened. */
const NEGATIVE = /(^|\\\\|\\mid(?![A-Za-z])|[（([{,，:;<>|&]|[于加减乘以之下标负正出得]|=)(\s*)[-−]/g

export function latexToSpeech(fragment: string): string {
  let text = fragment
    .replace(/\\ce\s*\{((?:[^{}]|\{[^{}]*\})*)\}/g, (_, reaction: string) => readReaction(reaction))
    .replace(/\\x(?:longequal|rightarrow)(?:\s*\[[^[\]]*\])?\s*\{([^{}]*)\}/g, (_, condition: string) =>
      becomes(condition),
    )
    .replace(
      /\\(?:overset|stackrel)\s*\{([^{}]*)\}\s*\{\s*(?:=+|\\(?:long)?rightarrow)\s*\}/g,
      (_, over: string) => becomes(over),
    )
    .replace(SILENT_GROUP, ' ')
    .replace(CELSIUS, ' 摄氏度 ')
    .replace(/(\d\s*)\\sim(?=\s*[-\d])/g, '$1 到 ')
  text = readSubstances(readBounds(text)).replace(/\\(?:to|rightarrow)(?=\s*(?:[-+\d]|\\infty))/g, ' 趋近于 ')
  for (let level = 0; level < DEEPEST; level++) text = readGroups(text)
  return (
    text
      .replace(/\\[lr]?vert(?![A-Za-z])|\\(?:left|right)\s*\|/g, '|')
      .replace(/(^|[=(,，]\s{0,3})[-−]\s{0,3}(?=\|[^|]+\|)/g, '$1 负的 ')
      .replace(/\|([^|]+)\|/g, ' $1 的绝对值 ')
      .replace(/\\([A-Za-z]+)/g, (command, name: string) => {
        if (Object.hasOwn(OPERATORS, name)) return ` ${OPERATORS[name]} `
        return Object.hasOwn(GREEK, name) ? GREEK[name]! : command
      })
      .replace(/(?<=[(（,，[于]\s{0,2})\+(?=\s{0,2}无穷大)/g, ' 正 ')
      .replace(NEGATIVE, '$1$2 负 ')
      .replace(/[-−]/g, ' 减 ')
      .replace(/\+/g, ' 加 ')
      .replace(/=/g, ' 等于 ')
      .replace(/\*/g, ' 乘 ')
      .replace(/(?<=[\dA-Za-z)□]\s{0,2}):(?=\s*[\dA-Za-z(□])/g, ' 比 ')
      .replace(/\\\\|&/g, '，')
      .replace(/\\%/g, '%')
      .replace(/(?<=[\dA-Za-z)])!/g, ' 的阶乘 ')
      .replace(/(?<=[A-Za-z)])'/g, ' 撇 ')
      .replace(/(?<=\d)'/g, ' 分 ')
      .replace(LAYOUT, ' ')
      // An accent or a font says nothing, any other command that is unknown leaves a pause.
      .replace(/\\(?:[,;:!>\s]|[A-Za-z]+(?=\s*\{))/g, ' ')
      .replace(/\\[A-Za-z]+/g, '，')
      .replace(/[{}~^_]/g, ' ')
      .replace(/\s+/g, ' ')
      .trim()
  )
}

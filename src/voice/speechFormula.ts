/** Reads formulas: each part is said where it is found. */
import { inPlainSigns } from '../../common/formulas/inPlainSigns'
import { raised } from '../../common/text/raised'
import { apply, sayClause, type Rule } from './speechClause'
import type { Hold } from './speechHeld'
import { NOUN } from './speechSigns'
import { markBlanks, unifySigns } from './speechUnify'
import { sayUnits } from './speechUnits'

/** What is written in several ways, or said in another order than it is written. */
const COMMANDS: readonly Rule[] = [
  // 2^(n-1)
  [/\^\s*\(((?:[^()]|\([^()]*\))*)\)/g, '^{$1}'],
  // C_n^2
  [/(?<![A-Za-z])([CA]\}?)\s*_\s*(\{[^{}]*\}|\w)\s*\^\s*(\{[^{}+-]*\}|\w)/g, '$1 $2 $3 '],
  // \log_28 is log₂8
  [/(\\log_\d)(?=\d)/g, '$1 '],
  // An arc
  [/\\overset\s*\{\s*\\frown\s*\}/g, '\\widehat'],
  // 0.1\overline{6}
  [/\\overline\s*\{(\d+)\}/g, '$1，$1 循环'],
  // \sum_{i=1}^n
  [/(\\(?:sum|prod|int))(?:\\limits)?\s*_(\{[^{}]*\}|\w)\s*\^(\{[^{}]*\}|\w)/g, '$1 从 $2 到 $3，'],
]

/** What has one meaning only in a formula. */
const SIGNS: readonly Rule[] = [
  // 1/2
  [/(?<![\w.√])(\d+)\/(\d+)(?![\d.])/g, ' $2 分之 $1 '],
  // s/t, but not 元/千克
  [/(?<![\p{Script=Han}\p{Co}] ?)\//gu, '÷'],
  // 5 cm
  [/(?<=\d) (?=\p{Co})/gu, ''],
  // 总价-20
  [new RegExp(`(?<=${NOUN}) ?[-–]`, 'gu'), ' 减 '],
  [/[-–]/g, '−'],
  [/:|(?<=\w ?)：/g, '∶'],
  [/·/g, '⋅'],
  [/'/g, '′'],
]

/** At the beginning of a line these would be markup. */
const BARE: Readonly<Record<string, string>> = { '-': '−', '+': '＋', '>': '＞' }

export function sayFormula(tex: string, hold: Hold): string {
  const say = (line: string): string => {
    const plain = unifySigns(markBlanks(line).replace(/(?<! )!/g, ' 的阶乘'))
      .replace(/ +/g, ' ')
      .replace(/ ?([/·]\(?) ?/g, '$1')
    return sayClause(apply(SIGNS, sayUnits(plain, hold)), hold, true)
  }
  const part =
    (words: (...said: string[]) => string) =>
    (...lines: string[]) =>
      hold(words(...lines.map(say)))
  const vector = part((letters) => `向量 ${letters}`)
  const power = part((above) => `的 ${above} 次方`)
  const { text } = inPlainSigns(apply(COMMANDS, tex.slice(0, 2000)), {
    frac: part((above, below) => ` ${below} 分之 ${above} `),
    sqrt: part((of, degree) => ` ${degree && `${degree} 次`}根号下 ${of}`),
    power: (above) => (/^[-−]?\d+$/.test(above) ? raised(above) : power(above)),
    vec: vector,
    overrightarrow: vector,
    widehat: part((letters) => `弧 ${letters}`),
    overline: part((letters) => (/^[a-z]$/.test(letters) ? `${letters} 拔` : letters)),
  })
  // What a sign means that stands alone, the words beside it tell: 5 $\times$ 6
  if (/^(?:[^\p{L}\p{N}\p{Co}]|\d\d?:[0-5]\d)$/u.test(text)) return BARE[text] ?? text
  return hold(` ${say(text)} `)
}

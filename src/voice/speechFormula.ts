/** Writes formulas in plain signs, so that they are said as what is typed. */
import { inPlainSigns } from '../../common/formulas/inPlainSigns'

/** What is written in several ways, or said in another order than it is written. */
const COMMANDS: readonly (readonly [RegExp, string])[] = [
  // 2^(n-1)
  [/\^\(([^()]*)\)/g, '^{$1}'],
  // \log_28, \log_{\frac12}x
  [/\\log_(\w|\{(?:[^{}]|\{[^{}]*\})*\})\s*(\d+|\w|\([^()]*\))/g, '以 $1 为底 $2 的对数'],
  // C_n^2
  [/(?<![A-Za-z])([CA])_(\{\w+\}|\w)\^(\{\w+\}|\w)/g, '$1 $2 $3 '],
  // An arc
  [/\\overset\s*\{\s*\\frown\s*\}/g, '\\widehat'],
  // 0.1\overline{6}
  [/\\overline\s*\{(\d+)\}/g, '$1，$1 循环'],
  // 36 \\ + 47 \\ \hline 83
  [/(\\\\[\s&]*)\+([^-+=]{1,30}\\hline)/g, '$1加 $2'],
  [/(\\\\[\s&]*)-([^-+=]{1,30}\\hline)/g, '$1减 $2'],
  // \sum_{i=1}^n
  [/(\\(?:sum|prod|int))(?:\\limits)?_(\{[^{}]*\}|\w)\^(\{[^{}]*\}|\w)/g, '$1 从 $2 到 $3，'],
]

/** Signs that are markup or mean several things outside of formulas. */
const SIGNS: Readonly<Record<string, string>> = Object.fromEntries(
  "-﹣ –﹣ +＋ >＞ *× :∶ '′ |∣".split(' ').map((pair) => [...pair]),
)

export function formulaInSigns(tex: string): string {
  const vector = (letters: string) => `向量 ${letters}`
  const { text } = inPlainSigns(
    COMMANDS.reduce((changed, [written, said]) => changed.replace(written, said), tex.slice(0, 2000)),
    {
      frac: (above, below) => ` ${below} 分之 ${above} `,
      sqrt: (of, degree) => `${degree && ` ${degree} 次`}⎷${of}`,
      power: (above) => `的 ${above} 次方`,
      vec: vector,
      overrightarrow: vector,
      widehat: (letters) => `弧 ${letters}`,
      overline: (letters) => (/^[a-z]$/.test(letters) ? `${letters} 拔` : letters),
    },
  )
  // 9:30, 9:45-9:10=35, 9:10→9:45
  if (/^\d\d?:[0-5]\d(?:\s*[-+→~]|$)/.test(text)) return text
  const signs = text
    .replace(/(?<! )!/g, ' 的阶乘')
    .replace(/\s*(\/\(?|[-·])\s*/g, '$1')
    // Outside of formulas 9·18 is a day.
    .replace(/(?<=\d)·(?=\d)/g, '×')
    .replace(/[-–+>*:'|]/g, (sign) => SIGNS[sign]!)
  // Typed blanks around a colon can make it a ratio; these don't: 先求 $x$: $x=3$
  return `\u00a0${signs}\u00a0`
}

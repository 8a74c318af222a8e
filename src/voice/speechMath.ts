/** Reads formulas the way a teacher says them. */
const table = (lines: string) =>
  Object.fromEntries(
    lines
      .trim()
      .split(/\s+/)
      .flatMap((entry) => {
        const [names = '', reading = ''] = entry.split(':')
        return names.split('/').map((name) => [name, reading])
      }),
  ) as Record<string, string>

const GREEK = table(`
  alpha:阿尔法 beta:贝塔 gamma:伽马 delta/Delta:德尔塔 epsilon/varepsilon:艾普西龙 zeta:泽塔 eta:伊塔
  theta/Theta:西塔 lambda:兰姆达 mu:缪 pi/Pi:派 rho:柔 sigma:西格玛 tau:陶 phi:斐 omega/Omega:欧米伽
`)

const OPERATORS = table(`
  times:乘 div:除以 cdot:点乘 pm:正负 mp:负正 leq/le:小于等于 geq/ge:大于等于 neq/ne:不等于 approx/simeq:约等于
  equiv:恒等于 cong:全等于 sim:相似于 propto:正比于 parallel:平行于 perp:垂直于 angle:角 triangle:三角形
  square:正方形 circ/degree:度 prime:撇 to/rightarrow:推得 Rightarrow:推出 leftarrow:反过来推到
  leftrightarrow:互相推得 Leftrightarrow:等价于 in:属于 notin:不属于 subset/subseteq:包含于 supset/supseteq:包含
  cup:并 cap:交 emptyset:空集 infty:无穷大 sum:求和 prod:连乘 int:积分 partial:偏导 nabla:倒三角 therefore:所以
  because:因为 sin:正弦 cos:余弦 tan:正切 cot:余切 log:对数 ln:自然对数 lg:常用对数 lim:极限 max:最大值 min:最小值
`)

const SYMBOLS = table(`
  ∥:平行于 ⊥:垂直于 ∠:角 ≌:全等于 ∽:相似于 ≡:恒等于 ≈:约等于 ≠:不等于 ≤:小于等于 ≥:大于等于 ±:正负 ×:乘 ÷:除以
  ∝:正比于 √:根号 ∞:无穷大 ∈:属于 ∑:求和 ∩:交 ∪:并 ⊆:包含于 ⊇:包含 ⇒:推出 ⇔:等价于 →:推导到 ←:反过来等于
  ↔:互为 ∴:所以 ∵:因为 △:三角形 ⊙:圆 °:度 ′:分 ″:秒 >:大于 <:小于 =:等于 +:加 %:百分之 ¥:元 $:美元 π:pai
  θ:西塔 α:阿尔法 β:贝塔 γ:伽马 λ:兰姆达 ω:欧米伽
`)

export const SPEECH_MATH_TABLES = { greek: GREEK, operators: OPERATORS, symbols: SYMBOLS }

/** Symbols of running text as words. */
export const readSymbols = (text: string): string =>
  text
    .replace(/[^\p{L}\p{N}\s]/gu, (char) => (Object.hasOwn(SYMBOLS, char) ? ` ${SYMBOLS[char]} ` : char))
    .replace(/[πθαβγλω]/g, (letter) => ` ${SYMBOLS[letter]} `)

function powerReading(exponent: string): string {
  const x = exponent.trim()
  if (!x) return ''
  if (x === '2') return '的平方'
  if (x === '3') return '的立方'
  if (/^\d+$/.test(x) || x === 'n') return `的 ${x} 次方`
  return /^\\?circ$/.test(x) ? '度' : `的 ${x}`
}

const LAYOUT =
  /\\(?:left|right|bigg?|Bigg?|displaystyle|textstyle|limits|nonumber|notag|label|ref)(?![A-Za-z])/g

/** Reads the innermost groups first; each pass uncovers the next level. */
const readGroups = (text: string): string =>
  text
    .replace(/\\[cdt]?frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, '$2 分之 $1')
    .replace(/\\sqrt\s*\[([^[\]]*)\]\s*\{([^{}]*)\}/g, '$1 次根号下 $2')
    .replace(/\\sqrt\s*\{([^{}]*)\}/g, '根号下 $1')
    .replace(/\\(?:text|textrm|mathrm|mathbf|mbox)\s*\{([^{}]*)\}/g, ' $1 ')
    .replace(/\^(?:\{([^{}]*)\}|([\dA-Za-z]))/g, (_, group?: string, char = '') =>
      powerReading(group ?? char),
    )
    .replace(/_(?:\{([^{}]*)\}|([\dA-Za-z]))/g, (_, group?: string, char = '') => `下标 ${group ?? char}`)

const DEEPEST = 4

export function latexToSpeech(fragment: string): string {
  let text = fragment
  for (let level = 0; level < DEEPEST; level++) text = readGroups(text)
  return text
    .replace(/-(?=\s*\d)/g, ' 减 ')
    .replace(/(^|[{[(（,，])\s*-\s*(?=[A-Za-z])/g, '$1 负 ')
    .replace(/-/g, ' 减 ')
    .replace(/\+/g, ' 加 ')
    .replace(/=/g, ' 等于 ')
    .replace(/\\([A-Za-z]+)/g, (command, name: string) => {
      if (Object.hasOwn(OPERATORS, name)) return ` ${OPERATORS[name]} `
      return Object.hasOwn(GREEK, name) ? GREEK[name]! : command
    })
    .replace(/\\\\|&/g, '，')
    .replace(LAYOUT, ' ')
    .replace(/\\(?:[,;:!>\s]|[A-Za-z]+)/g, ' ')
    .replace(/[{}~^_]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

/** What is said for letters, and the signs as keyboards, fonts and formulas write them. */

/** A line holds names and what is said for them: `a/b:reading`. */
export const table = (lines: string) =>
  Object.fromEntries(
    lines
      .trim()
      .split(/\s+/)
      .flatMap((entry) => {
        const [names = '', reading = ''] = entry.split(':')
        return names.split('/').map((name) => [name, reading])
      }),
  ) as Record<string, string>

export const LETTERS = table(`
  α:阿尔法 β:贝塔 γ/Γ:伽马 δ/Δ:德尔塔 ε/ϵ:艾普西龙 ζ:泽塔 η:伊塔 θ/Θ/ϑ:西塔 λ/Λ:兰姆达 μ:缪 π/Π:派 ρ:柔 σ/Σ:西格玛
  τ:陶 φ/ϕ/Φ:斐 ψ/Ψ:普西 ω:欧米伽 Ω:欧姆
`)

export const FUNCTIONS = table(`
  sin:正弦 cos:余弦 tan:正切 cot:余切 log:对数 ln:自然对数 lg:常用对数 lim:极限 max:最大值 min:最小值
`)

/** The same sign as other keyboards, fonts, emoji and the typesetter write it. */
const VARIANTS = table(`
  ＋/➕:+ －/➖/﹣/‐/‑/⁃:- ―:— ＝:= ＜:< ＞:> ％:% ＊/∗:* ｜:| ～/∼:~ ＾:^ ￥:¥ ＄:$ ✕/✖/⨯:× ➗:÷ ≦/⩽:≤ ≧/⩾:≥ ➡:→ ⟹:⇒ ⟺:⇔
  º/∘:° ⋯:… ○/◯/◻/▢/▭/☐:□ ‖:∥
  ㎡:m² ㎠:cm² ㎟:mm² ㎢:km² ㎥:m³ ㎤:cm³ ㎜:mm ㎝:cm ㎞:km ㎎:mg ㎏:kg ㎖:mL
`)

/** Signs that are typed with several characters. */
const TYPED: Readonly<Record<string, string>> = {
  '³√': '∛',
  '<=>': '⇔',
  '<=': '≤',
  '>=': '≥',
  '!=': '≠',
  '->': '→',
  '-->': '→',
  '=>': '⇒',
}

/** The same signs, however they were typed or typeset. */
export const unifySigns = (text: string): string =>
  text
    .replace(/\ufe0f/g, '')
    .replace(/[０-９Ａ-Ｚａ-ｚ]/g, (wide) => wide.normalize('NFKC'))
    .replace(/[^\p{L}\p{N}\s]|º/gu, (char) => (Object.hasOwn(VARIANTS, char) ? VARIANTS[char]! : char))
    .replace(/(?<!\d|\bn)!=|³√|<=>|<=|>=|-{1,2}>|=>/g, (sign) => TYPED[sign]!)

/** What is said for the commands and signs of mathematics, physics and chemistry. */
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

export const GREEK = table(`
  alpha:阿尔法 beta:贝塔 gamma/Gamma:伽马 delta/Delta:德尔塔 epsilon/varepsilon:艾普西龙 zeta:泽塔 eta:伊塔
  theta/Theta:西塔 lambda/Lambda:兰姆达 mu:缪 pi/Pi:派 rho:柔 sigma/Sigma:西格玛 tau:陶 phi/varphi/Phi:斐 psi/Psi:普西
  omega:欧米伽 Omega:欧姆
`)

export const OPERATORS = table(`
  times/ast:乘 div:除以 cdot:点乘 pm:正负 mp:负正 leq/le/leqslant/leqq:小于等于 geq/ge/geqslant/geqq:大于等于 lt:小于 gt:大于
  neq/ne:不等于 approx/simeq:约等于 equiv:恒等于 cong:全等于 sim/backsim:相似于 propto:正比于 parallel:平行于 perp:垂直于
  angle/measuredangle:角 triangle/vartriangle:三角形 square/Box:空格 circ/degree:度 prime:撇 odot:圆 to/rightarrow:推得
  Rightarrow/Longrightarrow/implies:推出 leftarrow:反过来推到 leftrightarrow:互相推得 Leftrightarrow/Longleftrightarrow/iff:等价于
  longrightarrow:生成 rightleftharpoons/leftrightharpoons:可逆生成 uparrow:气体 downarrow:沉淀 in:属于 notin:不属于
  subset/subseteq/subsetneqq/subsetneq:包含于 supset/supseteq/supsetneqq/supsetneq:包含 cup:并 cap:交 emptyset/varnothing:空集
  infty:无穷大 sum:求和 prod:连乘 int:积分 partial:偏导 nabla:倒三角 therefore:所以 because:因为 complement:补集 forall:任意 exists:存在
  sin:正弦 cos:余弦 tan:正切 cot:余切 log:对数 ln:自然对数 lg:常用对数 lim:极限 max:最大值 min:最小值
`)

export const SYMBOLS = table(`
  ∥:平行于 ⊥:垂直于 ∠:角 ≌:全等于 ∽:相似于 ≡:恒等于 ≈:约等于 ≠:不等于 ≤:小于等于 ≥:大于等于 ±:正负 ×:乘 ÷:除以
  ∝:正比于 √:根号 ∞:无穷大 ∈:属于 ∑:求和 ∩:交 ∪:并 ⊆:包含于 ⊇:包含 ⇒:推出 ⇔:等价于 →:推导到 ←:反过来等于
  ↔:互为 ∴:所以 ∵:因为 △:三角形 ⊙:圆 °:度 ′:分 ″:秒 >:大于 <:小于 =:等于 +:加 %:百分之 ¥:元 $:美元 π:pai
  θ:西塔 α:阿尔法 β:贝塔 γ:伽马 λ:兰姆达 ω:欧米伽
  ∉:不属于 ∁:补集 ∅:空集 ⊂:包含于 ⊃:包含 ∶:比 □:空格 ▱:平行四边形 ⌀:直径 ∛:三次根号 ∜:四次根号 ⟶:生成 ⇌/⇄:可逆生成 ↑:上升 ↓:下降 Ω:欧姆 ‰:千分之
  ρ:柔 φ:斐 Δ:德尔塔 μ:缪 η:伊塔 σ:西格玛 ε:艾普西龙 δ:德尔塔 ℃:摄氏度 ℉:华氏度 ㎜:毫米 ㎝:厘米 ㎞:千米 ㎡:平方米 ㎠:平方厘米 ㎟:平方毫米 ㎢:平方千米 ㎥:立方米 ㎤:立方厘米
  ㎎:毫克 ㎏:千克 ㎖:毫升
`)

/** The same sign as other keyboards, fonts and emoji write it. */
export const VARIANTS = table(`
  ＋/➕:+ －/➖:− ﹣/‐/‑/⁃:- ―:— ＝:= ＜:< ＞:> ％:% ＊/∗:* ｜/∣:| ～/∼:~ ＾:^ ￥:¥ ＄:$ ✕/✖/⨯:× ➗:÷ ≦/⩽:≤ ≧/⩾:≥ ➡:→ ⟹:⇒ ⟺:⇔ º:°
`)

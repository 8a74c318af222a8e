/** Brings signs that are written in several ways into one form, and puts words in the order they are said in. */
import { raised } from '../../common/text/raised'

type Rule = readonly [written: RegExp, plain: string | ((found: string, part: string) => string)]
const apply = (rules: readonly Rule[], text: string): string =>
  rules.reduce((changed, [written, plain]) => changed.replace(written, plain as string), text)

/** What is to be filled in; some of it would be markup. */
const BLANKS: readonly Rule[] = [
  // __3__ is an answer on its line, or bold.
  [/(?<![\w_])__([\p{L}\p{N}](?:[^_\n]{0,40}[\p{L}\p{N}])?)__/gu, '$1'],
  // (  ), （__）, 【】, but not print()
  [/[(（【〔](?:[\s_]|&nbsp;)+[)）】〕]|(?<![A-Za-z])[(（【][)）】]/g, '□'],
  // A bracket with one blank is also the box of a task list, and the beginning of a link.
  [/(?<!^[ \t]*[-*+] )\[\s+\](?!\()/gm, '□'],
  // ____, \_\_, 3×?=12
  [/(?:\\?_){2,}|(?<![\p{L}\p{N}] ?)[?？](?= ?[-=+×÷])|[◻▢▭☐]/gu, '□'],
  [/□(?= ?[A-Z]{4})/g, '▱'],
]
export const markBlanks = (text: string): string => apply(BLANKS, text)

/** As it is typed, and the one sign for it; only in formulas ﹣ is always a minus. */
const TYPED = new Map(
  '<=> ⇔|<= ≤|>= ≥|--> →|-> →|=> ⇒|=== =|== =|³√ ∛|✕ ×|✖ ×|➕ +|➖ -|◯ ○|⋅ ·|− -|ȳ y\u0304|﹣ −'
    .split('|')
    .map((entry) => entry.split(' ') as [string, string]),
)

/** x⁴, Ca²⁺ */
const power = (above: string): string => {
  if (/^[²³]$/.test(above)) return above
  const plain = above.normalize('NFKC')
  const charge = /^(\d?)([+−])$/.exec(plain)
  return charge ? ` ${charge[1]} ${charge[2] === '+' ? '正' : '负'} ` : `的 ${plain} 次方`
}

const SIGNS: readonly Rule[] = [
  // 10^-3 outside of any formula
  [/\^([-−]?\d+)/g, (_, above) => raised(above)],
  // 得分：85/100
  [/([得总]分[是为:： ]{0,3}|[得考]了? ?)(\d+)\/(1\d0)(?: ?分)?/g, '$1$2 分，满分 $3'],
  // 乘号（×）, 大于号“>”, 加号 + 和减号 -
  [/([加减乘除等于正负根分]号) ?[(（“"]? ?[-+−×÷=<>≈√%] ?[)）”"]?/g, '$1'],
  // 7½
  [/(?<=\d)(?=[¼-¾⅓-⅞])/g, '又'],
  [
    /[０-９Ａ-Ｚａ-ｚₐ-ₜ＋－＝＜＞％＊～＾＄｜￥Ⓐ-Ⓩ¼-¾⅓-⅞㎎㎏㎖]/g,
    (sign) => sign.normalize('NFKC').replace('⁄', '/'),
  ],
  [/[㎜-㎦]/g, (unit) => unit.normalize('NFKC').replace(/\d/, raised)],
  [/[ \u00a0]+/g, ' '],
  // 20° C, 5°C、8°C, but not B.45°C.60° and B. 60° C. 不确定
  [/°(?:C(?![.．、：:)）]? ?[\d.]+°(?! ?C))| C(?![.．、：:)）]| \d))/g, '℃'],
  [/[.·]{3,}|[…⋯]+/g, '……'],
  // =点燃=, =(MnO₂)=, —高温→, →[通电]
  [
    /=+[(（]?(点燃|加热|高温|通电|光照|催化剂|△|MnO[2₂])[)）]?=+|—([^—→）\n]{1,20})→|→ ?\[([^\]\n]{1,20})\]/g,
    ' 在 $1$2$3 的条件下生成 ',
  ],
  [/在 [△Δ] 的/g, '在 加热 的'],
  [new RegExp([...TYPED.keys()].join('|'), 'g'), (sign) => TYPED.get(sign)!],
  // a!=b, but not 5!=120
  [/(?<!\d)!=/g, '≠'],
  // AB//CD, a||b
  [/ ?(?:\/\/|\|\|) ?(?=[A-Za-z])/g, '∥'],
  // |x-1|, in formulas also |向量 a|
  [/\|([^|\p{Script=Han}\n]{1,40})\||∣([^∣\n]{1,40})∣/gu, '⟨$1$2⟩'],
  // △A'B'C, but not O'Neill and ‘A’
  [/(?<![A-Za-z'‘])(?:[A-Z]['’]?)+(?![A-Za-z'’])/g, (points) => points.replace(/['’]/g, '′')],
  // 全对！✅
  [/(?<=[！。~]) ?✅/g, ''],
  // Only what follows at once stands under a root: √9, but 第3题√ and （1）√（2）×
  [/√(?!√?[\w□…(\u0370-\u03ff]|（(?!\d+）))/g, '✓'],
  // 打“√”或“×”
  [/(?<=[打画划]了? ?["“]?)✓/g, '勾'],
  [/(?<=(?:[打画划]了?|勾["”]?[或和、]) ?["“]?)×/g, '叉'],
  // √3/2, □/4
  [/(\d{0,3}√\d+|□) ?\/ ?(\d+)|(\d{1,9}) ?\/ ?(□)/g, ' $2$4 分之 $1$3'],
  // log₂8
  [/log([₀-₉]+) ?([\w.]+)/g, ' 以 $1 为底 $2 的对数'],
  // 0.1 and 6 with a dot above it
  [/(\d{1,9}\.\d{0,9}?)(\d)\u0307(?:(\d*)(\d)\u0307)?/g, '$1$2$3$4，$2$3$4 循环'],
  // mol·L⁻¹, m·s⁻²
  [/·([A-Za-z]+)⁻(?:¹|([²³]))/g, '/$1$2'],
  // ¹²C
  [/(?<![\w)）])[⁰¹²³⁴-⁹]{1,3}(?=[A-Z])/g, (mass) => mass.normalize('NFKC')],
  [/[⁰¹²³⁴-⁹ᵐⁿˣ⁺⁻]+/g, power],
]
export const unifySigns = (text: string): string => apply(SIGNS, text)

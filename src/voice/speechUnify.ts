/** Brings signs that are written in several ways into one form, of plain signs and words in the order they are said in. */
import { raised } from '../../common/text/raised'

type Rule = readonly [written: RegExp, plain: string | ((...found: string[]) => string)]
export const apply = (rules: readonly Rule[], text: string): string =>
  rules.reduce((changed, [written, plain]) => changed.replace(written, plain as string), text)

/** What is to be filled in; some of it would be markup. */
const BLANKS: readonly Rule[] = [
  // __3__ is an answer on its line, or bold.
  [/(?<![\w_])__([\p{L}\p{N}](?:[^_\n]{0,40}[\p{L}\p{N}])?)__(?!_)/gu, '$1'],
  // (  ), （__）, 【】, (), but not print()
  [/[(（](?:[\s_]|&nbsp;)+[)）]|(?<![A-Za-z])[(（][)）]|[【〔]\s*[】〕]/g, '□'],
  // A bracket with one blank is also the box of a task list, and the beginning of a link.
  [/(?<!^[ \t]*[-*+] )\[\s+\](?!\()/gm, '□'],
  // ____, \_\_, 3×?=12
  [/(?:\\?_){2,}|(?<![\p{L}\p{N}] ?)[?？](?= ?[-=+×÷])|[◻▢▭☐]/gu, '□'],
  [/□(?= ?[A-Z]{4})/g, '▱'],
]
export const markBlanks = (text: string): string => apply(BLANKS, text)

const TYPED: Readonly<Record<string, string>> = {
  '<=>': '⇔',
  '<=': '≤',
  '>=': '≥',
  '!=': '≠',
  '->': '→',
  '-->': '→',
  '=>': '⇒',
}

const inWords = (above: string): string =>
  /[⁺⁻]$/.test(above)
    ? ` ${above.slice(0, -1).normalize('NFKC')} ${above.endsWith('⁺') ? '正' : '负'} `
    : `的 ${above.normalize('NFKC')} 次方`

const SIGNS: readonly Rule[] = [
  // 10^-3 outside of any formula
  [/(?<=[\w)])\^([-−]?\d+|n(?!\w))/g, (_, above) => raised(above!)],
  // 7½
  [/(?<=\d)(?=[¼-¾⅓-⅞])/g, '又'],
  [
    /[０-９Ａ-Ｚａ-ｚ＋－＝＜＞％＊～＾＄｜￥¼-¾⅓-⅞㎎㎏㎖]/g,
    (sign) => sign!.normalize('NFKC').replace('⁄', '/'),
  ],
  [/[㎜-㎦]/g, (unit) => unit!.normalize('NFKC').replace('2', '²').replace('3', '³')],
  [/[ \u00a0\u3000]+/g, ' '],
  // 20° C, but neither 30° CD nor B.45°C.60°
  [/° ?C(?![A-Za-z]|[.：:)）] ?\d)/g, '℃'],
  [/\.{3,}|·{3,}|…+|⋯+/g, '……'],
  // =点燃=, =(MnO₂)=, —高温→, →[通电]
  [
    /[=—]{1,9}[(（]?(点燃|加热|高温|通电|电解|光照|催化剂|[△Δ]|MnO[2₂])[)）]?(?:[=—]{1,9}→?|→)|—([^—→\n]{1,20})→|→ ?\[([^\]\n]{1,20})\]/g,
    (_, named, above, behind) => ` 在 ${(named ?? above ?? behind!).replace(/[△Δ]/, '加热')} 的条件下生成 `,
  ],
  [/<=>|<=|>=|(?<!\d)!=|-{1,2}>|=>|={2,}/g, (sign) => TYPED[sign!] ?? '='],
  // AB//CD, a||b
  [/(?<=[A-Za-z]) ?(?:\/\/|\|\|) ?(?=[A-Z]|[a-z]\b)/g, '∥'],
  // |x-1|, in formulas also |向量 a|
  [/\|([^|\p{Script=Han}\n]{1,40})\||∣([^∣\n]{1,40})∣/gu, '⟨$1$2⟩'],
  // △A'B'C'
  [/(?<![A-Za-z'])(?:[A-Z]['’])+(?![A-Za-z'])/g, (points) => points!.replace(/['’]/g, '′')],
  [/[✕✖]/g, '×'],
  [/◯/g, '○'],
  // Before words these adorn a line, but ✅ 第1题 is a judgement.
  [
    /[✅❌](?= ?(?:[对错]|正确(?!答)))|(?<=(?:^|[；。])(?:\d+\.)?[ \t]*)[✅❌](?= ?\p{Script=Han})(?! ?第[ （(]*[\d一二三四五六七八九十]+[ ）)]*题 ?(?:[：；，]|$))|(?<=[！。]) ?✅/gmu,
    '',
  ],
  // Only what follows at once stands under a root: √9, but 第3题√
  [/√(?!√?[\w□…(（\u0370-\u03ff])/g, '✓'],
  [/(?<=[打画划]了? ?["“]?)✓/g, '勾'],
  [/(?<=(?:[打画划]了?|勾["”]?[或和、]) ?["“]?)[×✗]/g, '叉'],
  // “设置 > 语音”
  [/(?<=["“「]\p{Script=Han}{1,9} ?)>(?= ?\p{Script=Han})/gu, '，'],
  // √3/2, □/4
  [/(\d*√\d+|□) ?\/ ?(\d+|□)|(\d+) ?\/ ?(□)/g, ' $2$4 分之 $1$3'],
  // log₂8
  [/log_?([₀-₉]+|(?<=_)[a-z]) ?([\d.]+|[A-Za-z]|\([^()]{0,40}\))/g, ' 以 $1 为底 $2 的对数'],
  // 0.1 and 6 with a dot above it
  [/(\d+\.\d*?)(\d)\u0307(?:(\d*)(\d)\u0307)?/g, '$1$2$3$4，$2$3$4 循环'],
  // mol·L⁻¹, m·s⁻²
  [/[·⋅](m|s|L|kg|mol|K)⁻(?:¹|([²³]))/g, '/$1$2'],
  // x⁴, Ca²⁺
  [/(?<=[\p{L}\d₀-₉)）\]°′⟩])(?![²³](?![⁰¹²³⁴-⁹⁺⁻]))[⁰¹²³⁴-⁹ᵐⁿˣ⁺⁻]+/gu, inWords as () => string],
]
export const unifySigns = (text: string): string => apply(SIGNS, text)

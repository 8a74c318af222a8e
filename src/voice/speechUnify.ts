/** Brings what is to be filled in, and signs that are typed in several ways, into one form. */

import { raised } from '../../common/text/raised'

const BLANKS: readonly RegExp[] = [
  // (  ), （__）, (), but not print()
  /[(（](?:[\s_]|&nbsp;)+[)）]|(?<![A-Za-z])[(（][)）]/g,
  /[【〔]\s*[】〕]/g,
  // A bracket with one blank is also the box of a task list, and the beginning of a link.
  /(?<!^[ \t]*[-*+] )\[\s+\](?!\()/gm,
  // ____, \_\_
  /(?:\\?_){2,}/g,
  // 3×?=12
  /(?<![\p{L}\p{N}] ?)[?？](?= ?[-=+×÷])/gu,
  /[○◯◻▢▭☐]/g,
]
/** __3__ is an answer on its line, or bold. */
const ON_LINE = /(?<![\w_])__([\p{L}\p{N}](?:[^_\n]{0,40}[\p{L}\p{N}])?)__(?!_)/gu

export const markBlanks = (text: string): string =>
  BLANKS.reduce((marked, blank) => marked.replace(blank, '□'), text.replace(ON_LINE, '$1')).replace(
    /□(?= ?[A-Z]{4})/g,
    '▱',
  )

const TYPED: Readonly<Record<string, string>> = {
  '<=>': '⇔',
  '<=': '≤',
  '>=': '≥',
  '!=': '≠',
  '->': '→',
  '-->': '→',
  '=>': '⇒',
}

/** 10^-3 outside of any formula */
const RAISED = /(?<=[\w)])\^([-−]?\d+|n(?!\w))/g

/** Signs as other keyboards and fonts write them. */
export const unifySigns = (text: string): string =>
  text
    .replace(RAISED, (_, above: string) => raised(above))
    // 7½
    .replace(/(?<=\d)(?=[½-¾⅓-⅞])/g, '又')
    .replace(/[０-９Ａ-Ｚａ-ｚ＋－＝＜＞％＊～＾＄｜￥½-¾⅓-⅞]/g, (sign) =>
      sign.normalize('NFKC').replace('⁄', '/'),
    )
    .replace(/[㎜-㎦㎎㎏㎖]/g, (unit) => unit.normalize('NFKC').replace('2', '²').replace('3', '³'))
    .replace(/°C(?![A-Za-z])/g, '℃')
    .replace(/\.{3,}|·{3,}|…+|⋯+/g, '……')
    .replace(/<=>|<=|>=|(?<!\d)!=|-{1,2}>|=>|={2,}/g, (sign) => TYPED[sign] ?? '=')
    // AB//CD, a||b
    .replace(/(?<=[A-Za-z]) ?(?:\/\/|\|\|) ?(?=[A-Z]|[a-z]\b)/g, '∥')
    // △A'B'C'
    .replace(/(?<![A-Za-z'])(?:[A-Z]['’])+(?![A-Za-z'])/g, (points) => points.replace(/['’]/g, '′'))
    .replace(/[✕✖]/g, '×')
    // Before 正确 and the like, or at the beginning of a line, they adorn its words; behind an answer they judge it.
    .replace(/[✅❌](?= ?(?:[对错]|正确(?!答)))|(?<=^(?:\d+\.)?[ \t]*)[✅❌](?= ?\p{Script=Han})/gmu, '')
    .replace(/(?<=[\w:：.)题空] ?)✅|^✅(?= ?[\d(])/gm, '✓')
    .replaceAll('❌', '✗')
    // Only what follows at once stands under a root: √9, but 第3题√
    .replace(/√(?!√*[\w□…(（\u0370-\u03ff\p{Co}])/gu, '✓')
    .replaceAll('\u00a0', ' ')

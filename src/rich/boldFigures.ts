const UNITS = '小时|分钟|个月|％|%|分|题|道|次|遍|天|周|月|条|个|名|人|倍|册|科|页|秒'
const COUNTED = '共|错了|对了|答对|答错|未掌握|待复习|剩余|还剩|还有|只剩'
const WORDS = '未掌握|待复习|需关注|高频|反复错|薄弱|易错|进步|退步|下滑|正确率|错误率|得分率|掌握率'
const BLANK = String.raw`[^\S\n]*`

/** Formulas, code, tags, bold text and addresses, in the order in which they are tried. */
const PROTECTED =
  /(\$\$[\s\S]+?\$\$|`[^`\n]+`|\$\$?[^$\n]+\$\$?|<[A-Za-z/][^<>]*>|\*\*[\s\S]+?\*\*|https?:\/\/\S+)/

/** Neighbours become one bold run: markers that touch each other would be read as text. */
const FIGURES = new RegExp(
  String.raw`(?:(?<!\d)\d+(?:\.\d+)?${BLANK}(?:${UNITS})|` +
    String.raw`(?=\d)(?<=(?:${COUNTED})${BLANK})\d+(?!\d|\.\d|${BLANK}(?:${UNITS}))|${WORDS})+`,
  'g',
)

/** Sets the figures and key words of a report in bold. */
export function autoBoldFigures(text: string): string {
  return text
    .split(PROTECTED)
    .map((piece, index) => (index % 2 ? piece : piece.replace(FIGURES, '**$&**')))
    .filter(Boolean)
    .map((piece, at, all) => (piece.startsWith('**') && all[at - 1]?.endsWith('**') ? '\u2060' : '') + piece)
    .join('')
}

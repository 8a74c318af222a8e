const RULE = /^[^\S\n]{0,9}\|?[ :-]{0,40}-[ :|-]{1,200}$/m
const ROW = /^[^\S\n]{0,9}\|([^\n]*)\|[^\S\n]{0,9}$/gm

/** Rows of a Markdown table as lines with a label: "| 判定 | 错 |" becomes "判定：错". */
export function tableAsLines(text: string): string {
  if (!RULE.test(text)) return text
  return text.replace(ROW, (_row, cells: string) =>
    /^[\s:|-]*$/.test(cells)
      ? ''
      : cells
          .split('|')
          .map((cell) => cell.trim())
          .join('：'),
  )
}

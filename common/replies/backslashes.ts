/**
 * Models write the backslash of a formula in JSON once instead of twice: `\frac` begins with a form feed then and
 * `\times` with a tab, which nobody means. Only the line break is meant now and then, so its commands are listed.
 */
const ESCAPE =
  /\\(?:["'\\/]|u[\da-f]{4}|[rt](?![a-z])|n(?!(?:e|eq|eqq|eg|u|abla|ot|otin|mid|cong|parallel|sim|leq|geq|less|gtr|subset|subseteq|exists|i|earrow|warrow|atural|olimits|onumber|ewline)(?![a-z])))|\\/gi

const CONTROL: Readonly<Record<string, string>> = { n: '\n', r: '\r', t: '\t' }

/** What stands between the quotes of a JSON string, read as it was meant. */
export function unescapeJson(raw: string): string {
  if (!raw.includes('\\')) return raw
  let isSingle = false
  raw.replace(ESCAPE, (mark) => ((isSingle ||= mark === '\\'), ''))
  return raw.replace(ESCAPE, (mark, at: number) => {
    if (mark === '\\') return mark
    // Beside commands that were written once, a pair before a blank is the line break of a formula.
    if (mark === '\\\\') return isSingle && /\s/.test(raw.charAt(at + 2)) ? mark : '\\'
    if (mark.length > 2) return String.fromCharCode(parseInt(mark.slice(2), 16))
    return CONTROL[mark[1]!] ?? mark[1]!
  })
}

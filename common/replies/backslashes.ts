/**
 * Models write the backslash of a formula in JSON once instead of twice: `\frac` begins with a form feed then and
 * `\times` with a tab, which nobody means. Line breaks and tabs are meant, above all where a word of a text follows.
 */
const MARK = /\\{1,2}\$|\$|\\(?:["'\\/]|u[\dA-Fa-f]{4}|([nrt])([A-Za-z]{0,20}))?/g

const COMMANDS = new Set(
  (
    'ne neq neqq neg nabla notin nmid ncong nparallel nsubset nsubseteq nexists nearrow nwarrow nleq ngeq nless ngtr nsim ' +
    'rho right rightarrow rangle rceil rfloor rm rbrace rvert rtimes ' +
    'tan tanh times theta to top text textbf textit textrm textcolor triangle triangleq triangleleft triangleright ' +
    'tau tfrac tbinom therefore tilde tiny tag'
  ).split(' '),
)
/** These are words as well, or the ends of lines. */
const COMMANDS_IN_FORMULA = new Set(['nu', 'ni', 'not', 'natural', 'nolimits', 'nonumber', 'newline'])

/** After a line break these begin a line: "d. cow\ne. hen", "\neg. apple". */
const LISTED = new Set(['ne', 'neg'])
const LIST_MARK = /^(?:[\n.．、)）:：]|\\[nr]|$)/

const CONTROL: Readonly<Record<string, string>> = { n: '\n', r: '\r', t: '\t' }

/** What stands between the quotes of a JSON string, read as it was meant. */
export function unescapeJson(raw: string): string {
  if (!raw.includes('\\')) return raw
  let isSingle = false
  const read = () => {
    let isFormula = false
    return raw.replace(MARK, (mark, sign?: string, letters = '', at = 0) => {
      if (mark === '$') isFormula = !isFormula
      if (mark.endsWith('$')) return mark.slice(-2)
      if (sign) {
        const word = sign + letters
        const isListed =
          !isFormula && LISTED.has(word) && LIST_MARK.test(raw.slice(at + mark.length, at + mark.length + 2))
        if (isListed || (!COMMANDS.has(word) && !(isFormula && COMMANDS_IN_FORMULA.has(word))))
          return CONTROL[sign]! + letters
        isSingle = true
        return mark
      }
      if (mark === '\\') {
        isSingle = true
        return mark
      }
      // Beside commands that were written once, a pair before a blank is the line break of a formula.
      if (mark === '\\\\') return isSingle && /\s/.test(raw.charAt(at + 2)) ? mark : '\\'
      if (mark.length > 2) return String.fromCharCode(parseInt(mark.slice(2), 16))
      return mark[1]!
    })
  }
  const text = read()
  const once = isSingle ? read() : text
  return isEscapedTwice(once) ? unescapeJson(once) : once
}

const COMMAND = /(?<!\\)\\[a-z]/i
const FORMULA = /\$[^$\n]*\$/g
/** Lessons on programming write line breaks and paths like that. */
const OF_CODE = /print|cout|echo|python|java|代码|程序|编程|字符|转义|换行|\b[a-z]:\\/i

/** Whether each command has a backslash too many, or the only line breaks are still escaped. */
function isEscapedTwice(text: string): boolean {
  if (/\\\\[a-z]/i.test(text) && !COMMAND.test(text)) return true
  if (text.includes('\n') || OF_CODE.test(text)) return false
  const words = text.replace(FORMULA, '').matchAll(/\\(n[a-z]{0,20})/gi)
  return [...words].some(([, word = '']) => !COMMANDS.has(word) && !COMMANDS_IN_FORMULA.has(word))
}

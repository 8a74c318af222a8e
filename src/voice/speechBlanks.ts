/** Finds what a pupil fills in before markup is removed and would take it along. */

const SPACE = String.raw`(?:[\s~]|\\?_|&nbsp;)`
const each = (...patterns: string[]) => new RegExp(patterns.join('|'), 'gm')

const EMPTY = each(
  String.raw`[(（]${SPACE}+[)）]`,
  // Behind a word of code they are a call: print().
  String.raw`(?<![A-Za-z](?=\())[(（][)）]`,
  // A bracket with one blank is also the box of a task list, and the beginning of a link.
  String.raw`(?<!^[ \t]*[-*+] )\[[ \u3000]+\](?!\()`,
  `(?<!号)[【〔《]${SPACE}*[】〕》]`,
)

const ZERO = /(?<=[一二三四五六七八九〇零])○|○(?=[一二三四五六七八九〇零])/g

const NUMBERED = /(?<![\d_])_{2,}[ \t]?[(（]?(\d{1,2}|[①-⑳])[)）]?[ \t]?_{2,}/g
/** Neither begins nor ends with a sign that belongs to what stands beside it: `__×__`, `__；第2空：__`. */
const BOLD =
  /(?<!_)__((?=-\d|[\p{L}\p{N}\p{Ps}\p{Pi}*$])[^_\n]{1,200}(?<=[\p{L}\p{N}\p{Pe}\p{Pf}*$%！？。!?.]))__(?!_)/gu
const LINES = /(^[ \t]*(?:_[ \t]*){3,}$)|(?:\\?_){2,}|(?<![\w*])_(?: _)*(?![\w*])/gm
/** One missing letter of a word; longer parts are a name in a program. */
const LETTER =
  /(?<![\w`\\])([a-z]_[a-z]{4,8}|[A-Z]_[a-z]{3,8}(?= [a-z]{2})|[a-z]{2,3}_[a-z]{2,8}|[a-z]{2,8}_[a-z]{1,3})(?![\w`])/g
const ASKED = /(?<=[+\-−×÷=(（] ?|^)[?？](?= ?[+\-−×÷=)）])/gm

const isLetter = (char: string | undefined) => char !== undefined && /[\p{L}\p{N}]/u.test(char)

/** Two lines with a word between them are bold where they stand around it; inside of a sentence a short one is spared. */
function bold(whole: string, words: string, at: number, text: string): string {
  if (!isLetter(text[at - 1]) && !isLetter(text[at + whole.length])) return words
  return /^[\p{L}\p{N}]{2,}$/u.test(words) && !/^\d+$/.test(words) ? words : whole
}

/** Every place that is to be filled in as □. */
export const markBlanks = (text: string): string =>
  text
    .replace(/[○◯](?=O)/g, '⊙')
    .replace(ZERO, '零')
    .replace(EMPTY, '□')
    .replace(NUMBERED, '□ $1 ')
    .replace(BOLD, bold)
    .replace(LINES, (_, rule: string | undefined, _at, whole: string) =>
      rule && rule !== whole.trim() ? rule : '□',
    )
    .replace(LETTER, (word) => word.replace('_', ' □ '))
    .replace(ASKED, '□')

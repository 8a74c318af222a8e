/** Tells the signs of Markdown from those of exercises by what they stand between. */

/** Letters, digits and brackets, behind which a sign is one of the text: 2*3*4, 长*宽*高, (*^▽^*). */
const BEHIND_WORD = /[\p{L}\p{N}(（[)）\]}%°′□○△]$/u
const OPERAND = /[A-Za-z0-9)\]]/

interface Signed {
  /** With its signs. */
  whole: string
  /** A character or two on each side. */
  before: string
  after: string
}

/** `*重点*`, but neither *3* nor the two stars of "*注：带*的是选做题". */
export const isEmphasis = ({ whole, before, after }: Signed): boolean =>
  !BEHIND_WORD.test(before) &&
  /\p{L}/u.test(whole) &&
  !(/^[\p{L}\p{N}]/u.test(after) && /[。；：，:;]/.test(whole))

/** `**重点**`, but neither x**2+y**2 nor 2**3 是 8，3**2 是 9. */
export const isStrong = ({ whole, before, after }: Signed): boolean =>
  !OPERAND.test(before.at(-1) ?? '') ||
  !OPERAND.test(after[0] ?? '') ||
  !/^\*\*\s?[\w(-](?:.*[\w)\]])?\s?\*\*$/s.test(whole)

/** `__重点__`, but neither __init__ nor a blank that was filled in: 照样子写：__红红的__苹果. */
export const isUnderscoredStrong = ({ whole, before, after }: Signed): boolean =>
  /^__\p{Script=Han}[^_]*__$/u.test(whole) &&
  !/[_\p{L}=+×÷/]$/u.test(before) &&
  !/^[_\p{L}=+×÷/]/u.test(after)

/** `~~错字~~`, but not the friendly "真棒~~明天见~~". */
export const isStruck = ({ before, after }: Signed): boolean =>
  !BEHIND_WORD.test(before) || !/^(?:$|[\n！!～~])/.test(after)

const INLINE =
  /(?<!\*)\*\*(?!\*)(.+?)\*\*|(?<![*\\])\*(?![\s*])([^*\n]*)(?<!\s)\*(?!\*)|(?<!~)~~(?!~)(.+?)(?<!~)~~(?!~)|__([^_\n]+)__|`([^`]+)`/gsu

/** The text without the signs around its bold, slanted and struck words and its code; `bold` may mark the first ones anew. */
export const withoutSigns = (text: string, bold = (words: string) => words): string =>
  text.replace(INLINE, (whole: string, strong, emphasis, struck, underscored, code, at: number) => {
    const end = at + whole.length
    const signed = { whole, before: text.slice(Math.max(0, at - 2), at), after: text.slice(end, end + 2) }
    if (strong) return isStrong(signed) ? bold(strong) : whole
    if (emphasis) return isEmphasis(signed) ? emphasis : whole
    if (struck) return isStruck(signed) ? struck : whole
    if (underscored) return isUnderscoredStrong(signed) ? bold(underscored) : whole
    return code ?? whole
  })

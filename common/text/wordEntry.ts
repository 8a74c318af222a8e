/** Tells the entries of a word list from sentences. */

/** 春天 花朵 小鸟: words of a lesson. */
export const WORD_ROW = /^(?:\p{Script=Han}{1,4}[\s、]+){2,40}\p{Script=Han}{1,4}$/u

const WORD_FIRST =
  /^(?!(?:unit|lesson|module|part)\b)[a-z][^\n\p{Script=Han}]*[^\n\p{Script=Han}a-z]\p{Script=Han}/iu
const MEANING_FIRST =
  /^\p{Script=Han}{1,8}[\s:：|—-]{1,4}(?!(?:unit|lesson|module|part)\b)[a-z][^\n\p{Script=Han}]*$/iu

/** The bar of a table row or the mark of a list, and a number. */
const BEFORE = /^\s*(?:[|•*-]\s*)?(?:(?:\d{1,3}\s?[.．、)）|]|[①-⑳])\s*)?/

/** Whether a line holds English words with their meaning. A sentence that begins with a name has far more characters. */
export function isWordEntry(line: string): boolean {
  const text = line.replace(BEFORE, '')
  if (!WORD_FIRST.test(text) && !MEANING_FIRST.test(text)) return false
  const letters = text.match(/[a-z]/gi)!.length
  return letters * 3 >= text.match(/\p{Script=Han}/gu)!.length
}

import { withoutUnderlines } from '../../../common/text/underlined'

/** What a blank or a question hides: an option as it stands on the page, which is shown as plain text. */
export const answerOf = (element: Element): string =>
  withoutUnderlines(element.getAttribute('data-answer') ?? '').trim()

/** How many blanks a question has: runs of underscores and empty brackets. */
export function countBlanks(question: Element): number {
  const text = question.querySelector('.q-text')?.textContent ?? ''
  // print() is none.
  return text.match(/（[\s_＿]*）|[([［][\s_＿]+[)\]］]|[_＿]{2,}/g)?.length ?? 0
}

/** The standard answer as it is shown: one after the other for several blanks, else as alternatives. */
export function answerTextOf(question: Element, blanks: number): string {
  // A bar stands between two answers; in a formula, a set and |x|=3 it is a sign of theirs.
  const parts = answerOf(question).match(/(?:^\|[^|]+\||\$[^$]+\$(?!\d)|\{[^{}]*\}|[^|])+/g) ?? []
  return parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join(blanks >= 2 ? '、' : ' 或 ')
}

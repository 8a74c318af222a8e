/** How many blanks a question has: runs of underscores and empty brackets. Used as text too, like all of the runtime. */
export function countBlanks(question: Element): number {
  const text = question.querySelector('.q-text')?.textContent ?? ''
  // print() is none.
  return text.match(/（[\s_＿]*）|[([［][\s_＿]+[)\]］]|[_＿]{2,}/g)?.length ?? 0
}

/** The standard answer as it is shown: one after the other for several blanks, else as alternatives. */
export function answerTextOf(question: Element, blanks: number): string {
  const parts = (question.getAttribute('data-answer') ?? '').split('|').map((part) => part.trim())
  return parts.filter(Boolean).join(blanks >= 2 ? '、' : ' 或 ')
}

/** How many blanks a question has: runs of two or more underscores. Used as text too, like all of the runtime. */
export function countBlanks(question: Element): number {
  return question.querySelector('.q-text')?.textContent?.match(/[_＿]{2,}/g)?.length ?? 0
}

/** The standard answer as it is shown: one after the other for several blanks, else as alternatives. */
export function answerTextOf(question: Element, blanks: number): string {
  const parts = (question.getAttribute('data-answer') ?? '').split('|').map((part) => part.trim())
  return parts.filter(Boolean).join(blanks >= 2 ? '、' : ' 或 ')
}

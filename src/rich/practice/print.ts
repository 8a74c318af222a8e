import { answerOf, answerTextOf, countBlanks } from './answerText'

/** Writes the hidden answers of a workbench into its text: nothing can be pressed on paper, and no script runs there. */
export function showAnswers(page: Document): void {
  for (const mask of page.querySelectorAll('#cloze .mask'))
    mask.textContent = answerOf(mask) || mask.textContent
  for (const question of page.querySelectorAll('#quiz .q')) {
    const text = answerTextOf(question, countBlanks(question))
    if (!text) continue
    const answer = page.createElement('div')
    answer.className = 'q-ans q-ans-line'
    answer.textContent = `标准答案：${text}`
    const explanation = question.querySelector('.q-explain')
    if (explanation) explanation.before(answer)
    else question.append(answer)
  }
}

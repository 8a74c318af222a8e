import { escapeLooseSigns } from '../../../common/text/looseSigns'
import { answerOf, answerTextOf, countBlanks } from './answerText'

const textOf = (element: Element | null) => element?.textContent?.replace(/\s+/g, ' ').trim() ?? ''

function questionLines(question: Element, no: number): string[] {
  const options = [...question.querySelectorAll('.q-opts label')].map(textOf)
  const isLettered = options.some((option) => /^[A-H][.．、)）\s]/.test(option))
  const explanation = textOf(question.querySelector('.q-explain'))
  return [
    `${no}. ${textOf(question.querySelector('.q-text'))}`,
    ...options.map((option, at) => `   ${isLettered ? '' : `${String.fromCharCode(65 + at)}. `}${option}`),
    `   标准答案：${answerTextOf(question, countBlanks(question)) || '没有给'}`,
    ...(explanation ? [`   ${explanation}`] : []),
  ]
}

/** A section of the workbench as text, its hidden answers included; empty for a page of another make. */
export function practiceText(section: string): string {
  const page = new DOMParser().parseFromString(escapeLooseSigns(section), 'text/html')
  for (const mask of page.querySelectorAll('.mask')) {
    const answer = answerOf(mask)
    if (answer) mask.textContent = `〔${answer}〕`
  }
  let [cards, questions] = [0, 0]
  const lines = [...page.querySelectorAll('[data-title], .fc-card, .cloze-line, .q')].flatMap((part) => {
    if (part.matches('.fc-card')) {
      const [front, back] = ['.fc-front', '.fc-back'].map((side) => textOf(part.querySelector(side)))
      return [`第 ${++cards} 张 正面：${front}`, `   背面：${back}`]
    }
    if (part.matches('.cloze-line')) return [textOf(part)]
    if (part.matches('.q')) return questionLines(part, ++questions)
    return [`【${part.getAttribute('data-title')}】`]
  })
  return lines.join('\n')
}

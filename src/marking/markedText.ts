import type { HomeworkMark, HomeworkMarkQuestion } from '../../common/records/assignment'
import { clipped } from '../../common/text/cut'
import { mistakesOf, missedPhotos, questionVerdict, VERDICT_LABELS } from './verdicts'

const SOLUTION_CHARS = 300
const OPEN_SOLUTION_CHARS = 1500

function questionText({ pages }: HomeworkMark, question: HomeworkMarkQuestion, length: number): string {
  const { no, page, solution, aiReview } = question
  const solved = length > 0 && (aiReview?.solve?.trim() || solution?.trim())
  return [
    `${no}. ${VERDICT_LABELS[questionVerdict(question)]}${pages.length > 1 ? `（第 ${page + 1} 张照片）` : ''}`,
    ...mistakesOf(question).map((text) => `   错在：${text}`),
    ...(solved ? [`   解题过程：${clipped(solved.replace(/\s+/g, ' '), length)}`] : []),
  ].join('\n')
}

/** The verdicts as they stand beside the marked photos; empty while nothing was marked. */
export function markedText(mark: HomeworkMark | undefined): string {
  if (!mark?.questions.length) return ''
  const missed = missedPhotos(mark)
  const gap = missed.length > 0 && `（第 ${missed.join('、')} 张照片没有批出题目，对错不知道。）\n`
  const told = mark.questions.map((question) =>
    questionText(mark, question, questionVerdict(question) === 'ok' ? 0 : SOLUTION_CHARS),
  )
  return (gap || '') + told.join('\n')
}

/** The one that the pupil has pressed; empty without one. */
export function openQuestionText(mark: HomeworkMark | undefined, open: number | undefined): string {
  const question = mark?.questions.find(({ no }) => no === open)
  return mark && question ? questionText(mark, question, OPEN_SOLUTION_CHARS) : ''
}

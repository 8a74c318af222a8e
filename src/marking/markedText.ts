import type { HomeworkMark } from '../../common/records/assignment'
import { clipped } from '../../common/text/cut'
import { mistakesOf, missedPhotos, questionVerdict, VERDICT_LABELS } from './verdicts'

const SOLUTION_CHARS = 300

/** The verdicts as they stand beside the marked photos; empty while nothing was marked. */
export function markedText(mark: HomeworkMark | undefined): string {
  if (!mark?.questions.length) return ''
  const several = mark.pages.length > 1
  const missed = missedPhotos(mark)
  const gap = missed.length > 0 && `（第 ${missed.join('、')} 张照片没有批出题目，对错不知道。）\n`
  const told = mark.questions
    .map((question) => {
      const { no, page, solution, aiReview } = question
      const verdict = questionVerdict(question)
      const solved = verdict === 'ok' ? '' : aiReview?.solve?.trim() || solution?.trim()
      return [
        `${no}. ${VERDICT_LABELS[verdict]}${several ? `（第 ${page + 1} 张照片）` : ''}`,
        ...mistakesOf(question).map((text) => `   错在：${text}`),
        ...(solved ? [`   解题过程：${clipped(solved.replace(/\s+/g, ' '), SOLUTION_CHARS)}`] : []),
      ].join('\n')
    })
    .join('\n')
  return (gap || '') + told
}

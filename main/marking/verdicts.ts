import type { Assignment, HomeworkMark, HomeworkMarkQuestion } from '../../common/records/assignment'

type Marked = Pick<Assignment, 'homeworkMark'>

/** How many pages of two markings show the same photos, from the first on. */
function samePages(a: HomeworkMark, b: HomeworkMark): number {
  const other = a.pages.findIndex(({ source }, page) => source !== b.pages[page]?.source)
  return other < 0 ? a.pages.length : other
}

/**
 * A successful marking with what people have judged. Questions are numbered through all pages, so a verdict only
 * holds while the photos up to its own are those that it was given on.
 */
export function withVerdicts({ homeworkMark: before }: Marked, mark: HomeworkMark): HomeworkMark {
  if (!before) return mark
  const same = samePages(before, mark)
  const verdicts = new Map(
    before.questions.flatMap((one) => (one.page < same ? [[one.no, one.verdict]] : [])),
  )
  return {
    ...mark,
    questions: mark.questions.map((question) => {
      const verdict = verdicts.get(question.no)
      return verdict ? { ...question, verdict } : question
    }),
  }
}

/** An earlier result was paid for and outlives the news that it could not be repeated. */
export const withFailure = ({ homeworkMark: before }: Marked, at: number, error: string): HomeworkMark =>
  before?.questions.length ? { ...before, error } : { pages: [], questions: [], at, error }

/** The mark with one question changed. */
export function withQuestion(
  mark: HomeworkMark,
  no: number,
  change: (question: HomeworkMarkQuestion) => HomeworkMarkQuestion,
): HomeworkMark {
  return {
    ...mark,
    questions: mark.questions.map((question) => (question.no === no ? change(question) : question)),
  }
}

import { stillThere } from '../../common/assignment/markedQuestions'
import type { Assignment, HomeworkMark, HomeworkMarkQuestion } from '../../common/records/assignment'

type Marked = Pick<Assignment, 'homeworkMark'>

/** A successful marking with what people have judged: a verdict stays with its question. */
export function withVerdicts({ homeworkMark: before }: Marked, mark: HomeworkMark): HomeworkMark {
  if (!before) return mark
  const judged = stillThere(before, mark, ({ verdict }) => !!verdict)
  return {
    ...mark,
    questions: mark.questions.map((question) => {
      const verdict = judged.get(question.no)?.verdict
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

import type {
  Assignment,
  AssignmentPatch,
  HomeworkMark,
  HomeworkMarkQuestion,
  MarkVerdict,
} from '../../common/records/assignment'

type Marked = Pick<Assignment, 'homeworkMark' | 'keptVerdicts'>

/** Every verdict that a person has given, by question number. */
function verdictsOf({ homeworkMark, keptVerdicts }: Marked): Record<number, MarkVerdict> {
  const verdicts = { ...keptVerdicts }
  for (const { no, verdict } of homeworkMark?.questions ?? []) if (verdict) verdicts[no] = verdict
  return verdicts
}

/** The patch that stores a successful marking: what people judged question by question stays judged. */
export function withVerdicts(
  stored: Marked,
  mark: HomeworkMark,
): AssignmentPatch & { homeworkMark: HomeworkMark } {
  const verdicts = verdictsOf(stored)
  const questions = mark.questions.map((question) => {
    const verdict = verdicts[question.no]
    return verdict ? { ...question, verdict } : question
  })
  return { homeworkMark: { ...mark, questions }, keptVerdicts: undefined }
}

/** The patch that stores a failed marking, whose record has no questions that could hold the verdicts. */
export function withFailure(stored: Marked, failure: HomeworkMark): AssignmentPatch {
  const verdicts = verdictsOf(stored)
  return {
    homeworkMark: failure,
    ...(Object.keys(verdicts).length > 0 && { keptVerdicts: verdicts }),
  }
}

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

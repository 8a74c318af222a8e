/** Who judged a question last: a person counts first, then the second look of a model, then the marking service. */
import type {
  HomeworkMark,
  HomeworkMarkPage,
  HomeworkMarkQuestion,
  Verdict,
} from '../../common/records/assignment'

export const VERDICT_LABELS: Readonly<Record<Verdict, string>> = {
  ok: '✓ 正确',
  bad: '✗ 错误',
  blank: '未作答',
}

type Judged = Pick<HomeworkMarkQuestion, 'answers' | 'verdict' | 'aiReview'>

const allRight = (judged: readonly boolean[]): Verdict => (judged.every(Boolean) ? 'ok' : 'bad')

export const initialVerdict = ({ answers }: Judged): Verdict =>
  answers.length ? allRight(answers.map(({ correct }) => correct)) : 'blank'

/** None where the model can't tell. */
export function reviewVerdict({ aiReview }: Judged): Verdict | undefined {
  const blocks = aiReview?.blocks ?? []
  if (blocks.includes(false)) return 'bad'
  return blocks.length > 0 && !blocks.includes(null) ? 'ok' : undefined
}

export function questionVerdict(question: Judged): Verdict {
  const manual = question.verdict?.v
  if (manual && manual in VERDICT_LABELS) return manual
  const answers = question.answers.map((answer, i) => ({ ...answer, correct: answerIsCorrect(question, i) }))
  return reviewVerdict(question) ?? initialVerdict({ answers })
}

/** A person judges questions as a whole, so a single answer is only judged by the service and the second look. */
export function answerIsCorrect({ answers, aiReview }: Judged, index: number): boolean {
  const answer = answers[index]
  return !!answer && (aiReview?.blocks?.[index] ?? answer.correct)
}

export function answerDisputed({ answers, aiReview }: Judged, index: number): boolean {
  const [answer, block] = [answers[index], aiReview?.blocks?.[index]]
  return !!answer && (block ?? answer.correct) !== answer.correct
}

/** Whether the second look came to another result, so that the solution of the marking is the wrong one. */
export const isOverruled = (question: Judged): boolean =>
  !!question.aiReview?.answerDiff || question.answers.some((_, index) => answerDisputed(question, index))

/** Whether the marked photos are no longer those of the answers. */
export const hasOtherPhotos = (marked: readonly HomeworkMarkPage[], photos: readonly string[]): boolean =>
  marked.map(({ source }) => source).join('\n') !== photos.join('\n')

export function markTally(questions: readonly Judged[]) {
  const verdicts = questions.map(questionVerdict)
  const count = (verdict: Verdict) => verdicts.filter((one) => one === verdict).length
  return { total: questions.length, correct: count('ok'), wrong: count('bad'), blank: count('blank') }
}

/** What is known of a mistake, for the pupil; a person's note says it better than a model. */
export function mistakesOf(question: Judged): string[] {
  if (questionVerdict(question) !== 'bad') return []
  const { verdict, aiReview } = question
  if (verdict?.note) return [verdict.note]
  return (aiReview?.blocks ?? []).flatMap((right, i) => {
    const text = aiReview?.wrongAt?.[i]?.trim() || aiReview?.whyWrong?.[i]?.trim()
    return right === false && text ? [text] : []
  })
}

/** The numbers of the photos on which the marking found no question, so that its counts leave them out. */
export const missedPhotos = ({ pages, questions }: Pick<HomeworkMark, 'pages' | 'questions'>): number[] =>
  pages.flatMap((_, at) => (questions.some(({ page }) => page === at) ? [] : at + 1))

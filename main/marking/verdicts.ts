import type {
  Assignment,
  HomeworkMark,
  HomeworkMarkQuestion,
  MarkVerdict,
} from '../../common/records/assignment'

type Marked = Pick<Assignment, 'homeworkMark'>

type Place = { left: number; top: number; right: number; bottom: number }

function placeOf({ points }: HomeworkMarkQuestion): Place | undefined {
  if (points.length < 2) return undefined
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)]
  const place = {
    left: Math.min(...xs),
    top: Math.min(...ys),
    right: Math.max(...xs),
    bottom: Math.max(...ys),
  }
  return areaOf(place) > 0 ? place : undefined
}

const areaOf = ({ left, top, right, bottom }: Place): number =>
  Math.max(0, right - left) * Math.max(0, bottom - top)

/** The part of what two places cover together that both cover. */
function overlap(a: Place, b: Place): number {
  const shared = {
    left: Math.max(a.left, b.left),
    top: Math.max(a.top, b.top),
    right: Math.min(a.right, b.right),
    bottom: Math.min(a.bottom, b.bottom),
  }
  return areaOf(shared) / (areaOf(a) + areaOf(b) - areaOf(shared))
}

const SAME_PLACE = 0.5

/** Whether a question is found where one stood before; on a photo that was turned since, none is. */
const standsIn = (questions: HomeworkMarkQuestion[], before: HomeworkMarkQuestion): boolean => {
  const place = placeOf(before)
  return questions.some((question) => {
    const other = placeOf(question)
    return !place || !other || overlap(place, other) >= SAME_PLACE
  })
}

/** The questions of each photo, in their order. */
function byPhoto({ pages, questions }: HomeworkMark): Map<string, HomeworkMarkQuestion[]> {
  const found = new Map(pages.map(({ source }): [string, HomeworkMarkQuestion[]] => [source, []]))
  for (const question of questions) found.get(pages[question.page]?.source ?? '')?.push(question)
  return found
}

/**
 * A successful marking with what people have judged. Questions are numbered through all pages, and the service may find
 * one more or less, so a verdict stays with its photo and the place on it; where places aren't known, with its turn.
 */
export function withVerdicts({ homeworkMark: before }: Marked, mark: HomeworkMark): HomeworkMark {
  if (!before) return mark
  const verdicts = new Map<HomeworkMarkQuestion, MarkVerdict>()
  const earlier = byPhoto(before)
  for (const [photo, questions] of byPhoto(mark)) {
    const known = earlier.get(photo) ?? []
    const isTurned = known.length === questions.length && !known.some((one) => standsIn(questions, one))
    for (const [turn, { verdict, ...judged }] of known.entries()) {
      if (!verdict) continue
      const place = isTurned ? undefined : placeOf(judged)
      const shares = questions.map((question) => {
        const other = placeOf(question)
        const share = place && other ? overlap(place, other) : Number(questions[turn] === question)
        return { question, share }
      })
      const free = shares.filter(({ question, share }) => share >= SAME_PLACE && !verdicts.has(question))
      const best = free.sort((a, b) => b.share - a.share)[0]
      if (best) verdicts.set(best.question, verdict)
    }
  }
  return {
    ...mark,
    questions: mark.questions.map((question) => {
      const verdict = verdicts.get(question)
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

import type { HomeworkMark, HomeworkMarkQuestion } from '../records/assignment'

/**
 * Finds the questions of one marking in the next. They are numbered through all pages, and the service may find one more
 * or less, so a question is known by its photo and its place on it; where places aren't known, by its turn.
 */

type Place = { left: number; top: number; right: number; bottom: number }

const areaOf = ({ left, top, right, bottom }: Place): number =>
  Math.max(0, right - left) * Math.max(0, bottom - top)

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
const standsIn = (questions: readonly HomeworkMarkQuestion[], before: HomeworkMarkQuestion): boolean => {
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

/** By its number in the new marking, each of the wanted questions of the one before that is still there. */
export function stillThere(
  before: HomeworkMark,
  mark: HomeworkMark,
  isWanted: (question: HomeworkMarkQuestion) => boolean,
): Map<number, HomeworkMarkQuestion> {
  const found = new Map<number, HomeworkMarkQuestion>()
  const earlier = byPhoto(before)
  for (const [photo, questions] of byPhoto(mark)) {
    const known = earlier.get(photo) ?? []
    if (!known.some(isWanted)) continue
    const isComplete = known.length === questions.length
    const isTurned = isComplete && !known.some((one) => standsIn(questions, one))
    for (const [turn, question] of known.entries()) {
      if (!isWanted(question)) continue
      const place = isTurned ? undefined : placeOf(question)
      // With one question more or less, the turn is that of another one.
      const inTurn = isComplete ? questions[turn] : undefined
      const shares = questions.map((one) => {
        const other = placeOf(one)
        return { no: one.no, share: place && other ? overlap(place, other) : one === inTurn ? SAME_PLACE : 0 }
      })
      const free = shares.filter(({ no, share }) => share >= SAME_PLACE && !found.has(no))
      const best = free.sort((a, b) => b.share - a.share)[0]
      if (best) found.set(best.no, question)
    }
  }
  return found
}

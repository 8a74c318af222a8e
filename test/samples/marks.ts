// What the marking service says about a page of a sample paper.
import { placeExercises, type Box } from './drawing'
import type { Exercise, Paper } from './exercises'
import { solutionOf } from './texts'

/**
 * A box holds fractions of the page, and the points are whole pixels, clockwise from the top left:
 * a left of 0.1 on a width of 1200 gives x = 120. Keep the order for whoever reads the points by
 * position.
 */
export const corners = ({ left, top, right, bottom }: Box, width: number, height: number) =>
  [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ].map(([x, y]) => ({ x: Math.round(x! * width), y: Math.round(y! * height) }))

/**
 * A question without an answer keeps its mark and solution, but its list of answer results is
 * empty.
 */
export const markResults = (paper: Paper, page: number, width = 1200, height = 1600) =>
  placeExercises(paper, page).map(({ exercise, no, box, answer }) => ({
    mark_id: `q${no}`,
    mark_points: corners(box, width, height),
    answer_results: exercise.answer
      ? [{ correct: exercise.verdict === 'ok', answer_points: corners(answer, width, height) }]
      : [],
    solution: solutionOf(exercise),
    finish: true,
  }))

/** What a vision model finds when it solves one question itself: the same. */
export function secondLook(exercise: Exercise) {
  const { answer, right, verdict, step, reason } = exercise
  const correct = verdict === 'ok'
  const block = {
    i: 0,
    correct,
    reason: correct ? '和我算出的结果一致' : `我的结果是${right}，学生写的是${answer}`,
    wrongAt: correct ? '' : (step ?? ''),
    whyWrong: correct ? '' : (reason ?? ''),
  }
  // With nothing written there is no block to judge, yet the solution is still given.
  return { solve: solutionOf(exercise), answerDiff: false, blocks: answer ? [block] : [] }
}

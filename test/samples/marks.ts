// What the marking service says about a page of a sample paper.
import { placeExercises, type Box } from './drawing'
import type { Paper } from './exercises'
import { solutionOf } from './texts'

export const corners = ({ left, top, right, bottom }: Box, width: number, height: number) =>
  [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ].map(([x, y]) => ({ x: Math.round(x! * width), y: Math.round(y! * height) }))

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

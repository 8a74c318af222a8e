import { expect, test } from 'vitest'
import type { HomeworkMark, HomeworkMarkQuestion } from '../../common/records/assignment'
import { withVerdicts } from './verdicts'

/** Each question as its photo, the height at which it begins, and the note of the verdict on it. */
function marked(photos: string[], ...places: [photo: string, top: number, note?: string][]): HomeworkMark {
  const questions = places.map(([photo, top, note], at): HomeworkMarkQuestion => ({
    id: `${at}`,
    page: photos.indexOf(photo),
    no: at + 1,
    points: [
      { x: 0, y: top },
      { x: 500, y: top + 100 },
    ],
    answers: [],
    finish: true,
    ...(note && { verdict: { v: 'ok', at: 1, note } }),
  }))
  return { pages: photos.map((source) => ({ source })), questions, at: 1 }
}

test('a verdict stays with its photo and its place there', () => {
  const before = marked(['1', '2'], ['1', 0], ['1', 200, '甲'], ['2', 0, '乙'], ['2', 200, '丙'])
  const verdicts = (mark: HomeworkMark) =>
    withVerdicts({ homeworkMark: before }, mark).questions.map(({ verdict }) => verdict?.note)
  // The first page was taken anew.
  expect(verdicts(marked(['3', '2'], ['3', 0], ['3', 200], ['2', 5], ['2', 190]))).toEqual([
    ...[undefined, undefined, '乙', '丙'],
  ])
  // A photo was turned, and all stands elsewhere on it.
  expect(verdicts(marked(['1', '2'], ['1', 700], ['1', 900], ['2', 0], ['2', 200]))).toEqual([
    ...[undefined, '甲', '乙', '丙'],
  ])
  // The service finds one question more, and one less.
  expect(verdicts(marked(['1', '2'], ['1', 0], ['1', 110], ['1', 205], ['2', 200]))).toEqual([
    ...[undefined, undefined, '甲', '丙'],
  ])
  expect(verdicts(marked(['2', '1'], ['2', 0], ['2', 200], ['1', 0], ['1', 200]))).toEqual([
    ...['乙', '丙', undefined, '甲'],
  ])
  // A further question has no box, and stands where 甲 stood in the list.
  const more = marked(['1', '2'], ['1', 0], ['1', 400], ['1', 200], ['2', 0], ['2', 200])
  more.questions[1]!.points = []
  expect(verdicts(more)).toEqual([undefined, undefined, '甲', '乙', '丙'])
})

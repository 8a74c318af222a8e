/*
 * These tests check whose judgment counts for a question, how single answers, tallies and mistake
 * texts follow from it, and where marks are placed on a photo. The question helper builds a record
 * whose second look and personal verdict are left out unless given, so each case shows just the
 * layers it needs. Its two lists of texts are fixed, with a blank entry in each, to exercise the
 * fallback from one to the other.
 */
import { expect, test } from 'vitest'
import type { HomeworkMarkQuestion, Verdict } from '../../common/records/assignment'
import { answerMarkPosition, polygonPoints, questionNumberPosition } from './positions'
import {
  answerDisputed,
  answerIsCorrect,
  initialVerdict,
  markTally,
  mistakesOf,
  questionVerdict,
  reviewVerdict,
} from './verdicts'

/** Judged by the service answer by answer, then perhaps by a second look and a person. */
const question = (
  flags: boolean[],
  blocks?: (boolean | null)[],
  v?: Verdict,
  note?: string,
): HomeworkMarkQuestion => ({
  id: 'q',
  page: 0,
  no: 1,
  points: [],
  answers: flags.map((correct) => ({ correct, points: [] })),
  finish: true,
  ...(blocks && {
    aiReview: { at: 1, model: 'm', blocks, wrongAt: ['符号', ' '], whyWrong: ['', '单位漏了'] },
  }),
  ...(v && { verdict: { v, at: 1, ...(note && { note }) } }),
})

// The expected values are the service's verdict, that of the second look, and the one that counts.
// A null block makes the second look undecided as a whole, yet its other blocks still replace
// answers: flags [false, true] with blocks [true, null] become [true, true], hence 'ok' although
// the service said 'bad'.
test.each([
  ['nothing found', question([]), 'blank', undefined, 'blank'],
  ['one answer wrong', question([true, false]), 'bad', undefined, 'bad'],
  ['a second look without blocks', question([true], []), 'ok', undefined, 'ok'],
  ['a second look that disagrees', question([true], [false]), 'ok', 'bad', 'bad'],
  ['blocks beyond the answers', question([true], [true, false]), 'ok', 'bad', 'bad'],
  [
    'a second look that can’t tell of what is wrong',
    question([true, false], [true, null]),
    'bad',
    undefined,
    'bad',
  ],
  ['one that can’t tell of what is right', question([false, true], [true, null]), 'bad', undefined, 'ok'],
  ['a person over both', question([true], [false], 'blank'), 'ok', 'bad', 'blank'],
])('who counts: %s', (_case, judged, initial, review, whole) => {
  expect([initialVerdict(judged), reviewVerdict(judged), questionVerdict(judged)]).toEqual([
    initial,
    review,
    whole,
  ])
})

// Index 2 has no block and falls back to the service; index 3 has no answer, so it is neither
// correct nor disputed. The person's 'ok' changes the tally but not the single answers.
test('single answers follow the second look as far as it goes, and never a person', () => {
  const judged = question([true, false, true], [false, true], 'ok')
  expect([0, 1, 2, 3].map((i) => answerIsCorrect(judged, i))).toEqual([false, true, true, false])
  expect([0, 1, 2, 3].map((i) => answerDisputed(judged, i))).toEqual([true, true, false, false])
  expect(markTally([judged, question([]), question([false])])).toEqual({
    total: 3,
    correct: 1,
    wrong: 1,
    blank: 1,
  })
})

test('nothing is disputed or told where the second look can’t tell', () => {
  const judged = question([false, true], [null, false])
  expect([0, 1].map((i) => [answerIsCorrect(judged, i), answerDisputed(judged, i)])).toEqual([
    [false, false],
    [false, true],
  ])
  // Block 0 is null, so its text is skipped; block 1 is false, and its blank place gives way to
  // the reason.
  expect(mistakesOf(judged)).toEqual(['单位漏了'])
})

test('a mistake is told in the words of a person first, then of the second look', () => {
  expect(mistakesOf(question([true, true], [false, false]))).toEqual(['符号', '单位漏了'])
  expect(mistakesOf(question([true], [false], 'bad', '漏了答句'))).toEqual(['漏了答句'])
  expect(mistakesOf(question([true], [false], 'ok'))).toEqual([])
})

const box = (left: number, top: number, right: number) => [
  { x: left, y: top },
  { x: right, y: top },
  { x: right, y: top + 50 },
]

// The positions are percentages of the photo: 100 of 1000 gives 10. The pairs of cases sit on
// either side of a limit: a top of 2.9 puts the number inside while 3 doesn't, and a right edge of
// 82 keeps the cross there while 83 flips it to the left edge.
test('numbers and crosses stand beside their boxes and stay on the photo', () => {
  expect(questionNumberPosition(box(100, 29, 500), 1000, 1000)).toEqual({ left: 10, top: 2.9, inside: true })
  expect(questionNumberPosition(box(-5, 30, 500), 1000, 1000)).toEqual({ left: 0, top: 3, inside: false })
  expect(questionNumberPosition([], 1000, 1000)).toEqual({ left: 0, top: 0, inside: true })
  expect(answerMarkPosition(box(100, 39, 820), 1000, 1000)).toEqual({
    left: 82,
    top: 3.9,
    flip: false,
    inside: true,
  })
  expect(answerMarkPosition(box(100, 40, 830), 1000, 1000)).toEqual({
    left: 10,
    top: 4,
    flip: true,
    inside: false,
  })
  // A photo without a width gives no position, as there is nothing to take a share of.
  expect(answerMarkPosition(box(1, 1, 2), 0, 10)).toBeUndefined()
  expect(
    polygonPoints([
      { x: 10.4, y: 20.6 },
      { x: 30, y: 40 },
      { x: 50, y: NaN },
    ]),
  ).toBe('10,21 30,40 50,0')
  // Two points enclose no area, so nothing is drawn.
  expect(polygonPoints(box(0, 0, 1).slice(1))).toBe('')
})

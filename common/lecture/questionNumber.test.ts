/*
 * Pins when two labels may name one question: one of them may leave out the part of the paper or
 * stop at the whole question, but different numbers at the same level keep them apart.
 */
import { expect, test } from 'vitest'
import { mayBeOneNumber } from './questionNumber'

test.each<[a: string, b: string, mayBeOne: boolean]>([
  ['第3题（1）', '第3题', true],
  ['第3题①', '第3题', true],
  ['第3题⑴', '第3题', true],
  ['第３题（２）', '第3题', true],
  ['第3题第2小题', '第3题', true],
  ['第3题第二小问', '第3题', true],
  ['第3题第2空', '第3题', true],
  ['第3题（2）①', '第3题（2）', true],
  ['三（1）', '第三题', true],
  ['第3题（5分）', '第3题', true],
  ['第3题②', '第3题(2)', true],
  ['第3题(2)', '(2)', true],
  ['第3题(2)', '第2题', false],
  ['第3题第1空', '第3题第2空', false],
  // Reports may leave out the part of the paper, but a part is no question.
  ['第二部分第21题', '第21题', true],
  ['第三题', '第3题', true],
  ['一、3', '一', false],
  ['A组第3题', 'B组第3题', false],
  ['第36页第2题', '第37页第2题', false],
  ['第5题 He is a boy', '第5题', true],
  ['第1题（第 2 个）', '第1题', true],
  ['作文', '作文', true],
  ['作文', '思考题', false],
  ['作文', '第1题', false],
])('%s and %s may be one question: %s', (a, b, expected) => {
  // The comparison first tells the label with fewer numbers from the longer one, so swapping them
  // must change nothing.
  expect(mayBeOneNumber(a, b)).toBe(expected)
  expect(mayBeOneNumber(b, a)).toBe(expected)
})

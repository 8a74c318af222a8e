import { expect, test } from 'vitest'
import { isPartOf, mayBeOneNumber } from './questionNumber'

type Relation = 'part' | 'one' | 'other'

function relation(a: string, b: string): Relation {
  if (isPartOf(a, b)) return 'part'
  return mayBeOneNumber(a, b) ? 'one' : 'other'
}

test.each<[label: string, of: string, Relation]>([
  ['第3题（1）', '第3题', 'part'],
  ['第3题①', '第3题', 'part'],
  ['第3题⑴', '第3题', 'part'],
  ['第３题（２）', '第3题', 'part'],
  ['第3题第2小题', '第3题', 'part'],
  ['第3题第二小问', '第3题', 'part'],
  ['第3题第2空', '第3题', 'part'],
  ['第3题（2）①', '第3题（2）', 'part'],
  ['三（1）', '第三题', 'part'],
  ['第3题（5分）', '第3题', 'one'],
  ['第3题②', '第3题(2)', 'one'],
  ['第3题(2)', '(2)', 'one'],
  ['第3题(2)', '第2题', 'other'],
  ['第3题第1空', '第3题第2空', 'other'],
  // Reports may leave out the part of the paper, but a part is no question.
  ['第二部分第21题', '第21题', 'one'],
  ['第三题', '第3题', 'one'],
  ['一、3', '一', 'other'],
  ['A组第3题', 'B组第3题', 'other'],
  ['第36页第2题', '第37页第2题', 'other'],
  ['第5题 He is a boy', '第5题', 'one'],
  ['第1题（第 2 个）', '第1题', 'one'],
  ['作文', '作文', 'one'],
  ['作文', '思考题', 'other'],
  ['作文', '第1题', 'other'],
])('%s beside %s: %s', (label, of, expected) => {
  expect(relation(label, of)).toBe(expected)
  expect(isPartOf(of, label)).toBe(false)
  expect(mayBeOneNumber(of, label)).toBe(expected !== 'other')
})

import { expect, test } from 'vitest'
import { normalizeAssignmentType, normalizeSubject, progressLabel } from './names'

test.each([
  [' Paper ', 'paper'],
  ['试卷', 'paper'],
  ['单元练习卷', 'paper'],
  ['背诵', 'recite'],
  ['recite（背诵）', 'recite'],
  ['课文抄写练习', 'copy'],
  ['exam', 'paper'],
  ['課文背誦', 'recite'],
  ['desk', 'other'],
  [undefined, 'other'],
  [5, 'other'],
])('the type that a model calls %s is %s', (value, type) => expect(normalizeAssignmentType(value)).toBe(type))

test('a missing subject is named as unknown', () => {
  expect(['  ', null, ' 数学 ', '數學', 'Math'].map(normalizeSubject)).toEqual([
    '未识别',
    '未识别',
    ...Array<string>(3).fill('数学'),
  ])
})

test('the progress caption names the phase, else the counts', () => {
  expect(progressLabel('grade-assignment', 0, 1, '逐题讲评')).toBe('批改·逐题讲评')
  expect(progressLabel('analyze-assignment', 2, 4, '')).toBe('分析 2/4')
  expect(progressLabel('tutor', 0, 0, '')).toBe('分析中')
})

import { expect, test } from 'vitest'
import { normalizeAssignmentType, normalizeSubject, progressLabel } from './names'

test('a type code written by a model is brought into the accepted form', () => {
  expect([' Paper ', 'exam', undefined, 5].map(normalizeAssignmentType)).toEqual([
    'paper',
    'other',
    'other',
    'other',
  ])
})

test('a missing subject is named as unknown', () => {
  expect(['  ', null, ' 数学 '].map(normalizeSubject)).toEqual(['未识别', '未识别', '数学'])
})

test('the progress caption names the phase, else the counts', () => {
  expect(progressLabel('grade-assignment', 0, 1, '逐题讲评')).toBe('批改·逐题讲评')
  expect(progressLabel('analyze-assignment', 2, 4, '')).toBe('分析 2/4')
  expect(progressLabel('tutor', 0, 0, '')).toBe('分析中')
})

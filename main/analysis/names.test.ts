/*
 * Checks how free wording from a model becomes the program's fixed names for type and subject, and
 * how a job's progress is captioned. Each case calls a function with plain values and compares its
 * result, so no order of calls matters.
 */
import { expect, test } from 'vitest'
import { normalizeAssignmentType, normalizeSubject, progressLabel, subjectOfWork } from './names'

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
  // Null becomes an empty string and blanks are trimmed away, so both end as unknown.
  expect(['  ', null, ' 数学 ', '數學', 'Math'].map(normalizeSubject)).toEqual([
    '未识别',
    '未识别',
    ...Array<string>(3).fill('数学'),
  ])
})

test.each([
  ['英语', '阅读理解两篇', '英语'],
  ['英语', '英语听力第3套', '英语'],
  // Asked for the usual names, models answer 语文 and 英语 for these.
  ['语文', '课外阅读第三课', '阅读'],
  ['英语', '听力第3套', '听力'],
  ['数学', '奥数第5讲', '奥数'],
])('what a model calls %s, %s is of the subject %s in a family that has one', (value, title, subject) =>
  expect(subjectOfWork(value, title, ['语文', '数学', '英语', '阅读', '听力', '奥数'])).toBe(subject),
)

test('the progress caption names the phase, else the counts', () => {
  // The phase wins although the total of 1 would allow a count.
  expect(progressLabel('grade-assignment', 0, 1, '逐题讲评')).toBe('批改·逐题讲评')
  expect(progressLabel('analyze-assignment', 2, 4, '')).toBe('分析 2/4')
  // A total of 0 would otherwise read as 0/0.
  expect(progressLabel('tutor', 0, 0, '')).toBe('分析中')
})

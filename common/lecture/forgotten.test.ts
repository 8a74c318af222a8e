/*
 * Checks that gaps in the numbering of a page are found, and that a second reply fills them at the
 * right place. The pages are built from headings alone, with the same data-no throughout, so the
 * numbers have to come from the words.
 */
import { expect, test } from 'vitest'
import { forgottenQuestions, withForgotten } from './forgotten'

const page = (...headings: string[]) =>
  headings.map((heading) => `<h2 data-no="1">${heading}</h2><p>正确答案：5</p>`).join('\n')

// 第1题(1) and 第1题(3) differ at the second level, which gives 第 1 题(2). From 2 to 20 is more than
// MOST allows, so nothing is reported.
test.each([
  [['第 1 题', '第 2 题', '第 4 题', '第 5 题'], ['第 3 题']],
  [
    ['第 6 题', '第 9 题'],
    ['第 7 题', '第 8 题'],
  ],
  [
    ['第1题(1)', '第1题(3)', '第3题'],
    ['第 1 题(2)', '第 2 题'],
  ],
  [['第 1 题', '第 2 题', '第 5 题', '第 3 题', '第 4 题'], []],
  // The second part has lost its question 2, which the first one tells.
  [['第 1 题', '第 2 题', '第 1 题', '第 3 题'], ['第 2 题']],
  [['一、第 1 题', '二、第 1 题', '二、第 2 题'], []],
  [['第 2 题', '第 20 题'], []],
  [['听力', '阅读'], []],
])('%j leave out %j', (headings, names) =>
  expect(forgottenQuestions(page(...headings)).map(({ name }) => name)).toEqual(names),
)

test('a forgotten question goes to its place, and what a second reply tells again does not', () => {
  const told = page('第 1 题', '第 3 题')
  // Both parts of question 2 fill the one gap 第 2 题. The last section has neither an answer nor an
  // explanation and is passed over.
  const more = `<div>${page('第 1 题', '第2题(1)', '第2题(2)')}</div><h2>第 2 题</h2><p>照片上没有</p>`
  const headings = withForgotten(told, forgottenQuestions(told), more).match(/第[^<]+/g)
  expect(headings).toEqual(['第 1 题', '第2题(1)', '第2题(2)', '第 3 题'])
})

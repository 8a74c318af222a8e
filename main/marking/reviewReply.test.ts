import { expect, test } from 'vitest'
import { extractJson, reviewBlocks, reviewSolve } from './reviewReply'

test('the object is found among words, with its formulas whole', () => {
  const solve = '先通分：\n$\\frac{1}{2}+\\sqrt{4}\\times 3\\neq 5$，"对"'
  expect(extractJson(`好的：\n\`\`\`json\n${JSON.stringify({ solve })}\n\`\`\``)).toEqual({ solve })
  // Models often write the backslash of a formula only once.
  expect(extractJson(String.raw`{"solve":"先通分：\n$\frac{1}{2}+\sqrt{4}\times 3\neq 5$，\"对\""}`)).toEqual(
    {
      solve,
    },
  )
  expect(['', '对的', '}{', '{"a":', '[1]'].map(extractJson)).toEqual([null, null, null, null, null])
})

test.each([
  ['one of three', [{ i: 1, correct: false }], 3, [true, false, true]],
  ['without numbers', [{ correct: false }, { correct: true }], 0, [false, true]],
  ['number out of range', [{ correct: true }, { i: 600, correct: 'true' }], 0, [true, false]],
  ['more than located', [{ i: '2', correct: false }], 1, [true, true, false]],
  ['no list', 'x', 2, [true, true]],
  ['nothing', undefined, 0, []],
])('verdicts by position: %s', (_, reported, located, wanted) => {
  const { blocks, reasons, wrongAt, whyWrong } = reviewBlocks(reported, located)
  expect(blocks).toEqual(wanted)
  expect([reasons.length, wrongAt.length, whyWrong.length]).toEqual(Array(3).fill(wanted.length))
})

test('texts are read under their other names and kept short', () => {
  const long = '很\n长 '.repeat(100)
  const { reasons, wrongAt, whyWrong } = reviewBlocks([{ why: long, where: long, reason: null, cause: 3 }])
  expect([reasons[0]!.length, wrongAt[0]!.length, whyWrong]).toEqual([120, 240, ['3']])
  expect(reasons[0]).toMatch(/^很 长 很/)
  expect(reviewSolve({ solve: ['设 x', null, 3] }).solve).toBe('设 x\n\n3')
  expect(reviewSolve({ solve: '', steps: ['a'] }).solve).toBe('')
  expect(reviewSolve({ solve: { a: 1 } }).solve).toBe('')
  expect(reviewSolve({ steps: ` ${'x'.repeat(3000)}` }).solve).toHaveLength(2400)
})

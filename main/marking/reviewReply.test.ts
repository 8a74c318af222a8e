import { expect, test } from 'vitest'
import { readReview } from './reviewReply'

const blocksOf = (reply: unknown, located: number) => readReview(JSON.stringify(reply), located)?.blocks

test('the reply is found among words, with its formulas whole', () => {
  const solve = '先通分：\n$\\frac{1}{2}+\\sqrt{4}\\times 3\\neq 5$，"对"'
  expect(readReview(`好的：\n\`\`\`json\n${JSON.stringify({ solve })}\n\`\`\``, 0)?.solve).toBe(solve)
  expect(['', '对的', '}{', '[答案]'].map((reply) => readReview(reply, 1))).toEqual([null, null, null, null])
})

test.each<[string, unknown, number, (boolean | undefined)[]]>([
  ['one of three', { blocks: [{ i: 1, correct: false }] }, 3, [undefined, false, undefined]],
  ['without numbers', { blocks: [{ correct: false }, { correct: true }] }, 0, [false, true]],
  [
    'in words',
    { blocks: [{ correct: 'true' }, { correct: '对' }, { correct: '错误' }] },
    3,
    [true, true, false],
  ],
  [
    'counted from 1',
    {
      blocks: [
        { i: 1, correct: true },
        { i: 2, correct: false },
      ],
    },
    2,
    [true, false],
  ],
  ['only the wrong ones, from 1', { blocks: [{ i: 3, correct: false }] }, 3, [undefined, undefined, false]],
  [
    'more than located',
    {
      blocks: [
        { i: 0, correct: true },
        { i: '2', correct: false },
      ],
    },
    1,
    [true, undefined, false],
  ],
  ['bare', { blocks: [true, false] }, 2, [true, false]],
  ['by position', { blocks: { 0: { correct: true }, 1: false } }, 2, [true, false]],
  ['a list alone', [{ i: 0, correct: false }], 1, [false]],
  ['one answer without a list', { solve: '', correct: false }, 1, [false]],
  ['none', { solve: '解' }, 2, [undefined, undefined]],
  ['nothing located', {}, 0, []],
])('verdicts by position: %s', (_, reply, located, wanted) => {
  expect(blocksOf(reply, located)).toEqual(wanted)
})

test('texts are read under their other names and kept short', () => {
  const long = '很\n长 '.repeat(100)
  const entry = { why: long, where: long, reason: null, cause: 3 }
  const { reasons, wrongAt, whyWrong } = readReview(JSON.stringify({ blocks: [entry] }), 0)!
  expect([reasons[0]!.length, wrongAt[0]!.length, whyWrong]).toEqual([120, 240, ['3']])
  expect(reasons[0]).toMatch(/^很 长 很/)
  const solve = (reply: object) => readReview(JSON.stringify(reply), 0)?.solve
  expect(solve({ solve: ['设 x', null, 3] })).toBe('设 x\n\n3')
  expect(solve({ solve: '', steps: ['a'] })).toBe('a')
  expect(solve({ solve: { 过程: '设 x', 答案: 1 } })).toBe('设 x\n1')
  expect(solve({ steps: ` ${'x'.repeat(3000)}` })).toHaveLength(2400)
})

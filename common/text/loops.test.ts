/*
 * Tests the trimming of looping replies from both sides: tails that are cut back to their first
 * copy, and texts that stay whole because the evidence falls short. The stricter check for
 * streaming replies and the healing of stored messages build on the same trimming.
 */
import { expect, test } from 'vitest'
import {
  degenerateLiveHit,
  healDegenerateReplies,
  normalizeDegenerateLine,
  trimDegenerateReply,
} from './loops'

const long = '这一步先把两边同时乘以最小公倍数再移项合并同类项然后系数化为一'
/**
 * This line and the next have 15 characters each, too few alone for the limit of 24, but 30 as a
 * pair, so six lines are enough.
 */
const first = '第一行写的是已知条件和要求的量'
const second = '第二行写的是列出来的方程和解法'
const lines = (...parts: (string | string[])[]) => parts.flat().join('\n')
const times = (count: number, ...block: string[]) => Array<string[]>(count).fill(block).flat()

// With twelve copies, periods 1 and 2 both cover twelve lines, and the shorter block wins the tie.
// An ending of 26 characters still counts as a seventh copy, while 这一 is too short to compare and
// is set aside, yet dropped with the rest.
test.each([
  ['six copies of a line', lines('开头', times(6, long)), { dropped: 5, period: 1, reps: 6 }],
  ['twelve copies, taken as the shortest block', lines('开头', times(12, long)), { dropped: 11, period: 1 }],
  ['three copies of a pair', lines('开头', times(3, first, second)), { dropped: 4, period: 2, reps: 3 }],
  ['lines between empty ones', lines('开头', times(5, long, '')), { dropped: 8, period: 2 }],
  ['an unfinished last line', lines('开头', times(6, long), '这一'), { dropped: 6, reps: 6 }],
  ['a last line cut off late', lines('开头', times(6, long), long.slice(0, 26)), { dropped: 6, reps: 7 }],
  ['only the last 160 lines', lines('开头', times(200, long)), { dropped: 159, reps: 160 }],
  ['a short line without end', lines('开头', times(60, '✅ 正确')), { dropped: 59 }],
  ['an open fence in the kept part', lines('```', times(6, long)), { dropped: 5 }],
])('%s: the first copy stays', (_name, text, expected) => {
  const result = trimDegenerateReply(text)
  expect(result).toMatchObject(expected)
  // The kept part may end in an empty line of the block, hence the trimEnd.
  const kept = text.split('\n').slice(0, result.from)
  expect(result.text).toBe(kept.join('\n').trimEnd())
})

// Several rows sit just below a limit: five copies where six lines are needed, or 59 short ones
// where 60 are. Only one short last line is set aside, so two empty ones hide the loop.
test.each([
  ['five copies', lines('开头', times(5, long))],
  ['a short line', lines(times(10, '好的。'))],
  ['answers that are all right', lines('结果：', times(40, '✅ 正确，过程完整。'), '第 41 题错了。')],
  ['answers that are all right, so far', lines('结果：', times(59, '✅ 正确，过程完整。'))],
  ['empty lines', lines('甲', times(70, ''))],
  ['a proper end', lines(times(8, long), '所以最后的答案是三又二分之一')],
  ['two empty lines at the end', lines(times(8, long), '', '')],
  ['a fence among the copies', lines('开头', times(6, long, '  ```'))],
  ['fewer than six lines', lines(times(4, long))],
  ['nothing', ''],
])('%s: unchanged', (_name, text) => {
  expect(trimDegenerateReply(text)).toEqual({ text, dropped: 0, from: 0, period: 0, reps: 0 })
})

test('copies that differ only in marks count as the same', () => {
  const copies = [
    `- ${long}`,
    `* ${long}。`,
    `1. **${long}**`,
    `2、${long}！`,
    `3）${long}`,
    `> ## ${long} …`,
  ]
  expect(new Set(copies.map(normalizeDegenerateLine))).toEqual(new Set([long]))
  expect(trimDegenerateReply(lines('开头', copies)).dropped).toBe(5)
})

test('a streaming reply is cut only when ten lines could go', () => {
  // Ten copies would lose nine lines, one short of the limit.
  expect(degenerateLiveHit(lines('开头', times(10, long)))).toBeNull()
  expect(degenerateLiveHit(lines('开头', times(11, long)))?.dropped).toBe(10)
})

test('stored replies are healed once; the pupil’s own text is never touched', () => {
  const text = lines('开头', times(8, long))
  // `deepText` loops too but stays as it is, and entries that are null or lack a text are skipped.
  const messages = [{ role: 'ai', text, deepText: text }, { role: 'user', text }, null, { role: 'ai' }]
  expect(healDegenerateReplies(messages)).toEqual({ healed: 1, droppedLines: 7 })
  expect(messages[0]).toEqual({ role: 'ai', text: lines('开头', long), deepText: text, looped: true })
  expect(messages[1]).toEqual({ role: 'user', text })
  // One copy is left, so a second run finds no loop.
  expect(healDegenerateReplies(messages).healed).toBe(0)
  expect(healDegenerateReplies('x')).toEqual({ healed: 0, droppedLines: 0 })
})

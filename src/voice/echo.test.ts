import { expect, test } from 'vitest'
import { withoutEcho } from './echo'

const READ =
  '这道题先不急着算。我们把题目再读一遍：小明有3个苹果，妈妈又给了他5个，问的是一共有多少个。“一共”这个词告诉我们要把两部分合起来，所以用加法。你先在纸上写一写算式，写好了告诉我。写好了吗？'

test.each([
  ['这道题先不急着算。我们把题目再读一遍，小明有三个苹果。', ''],
  ['妈妈又给了它五个，问的是一共有多少个？', ''],
  // Misheard here and there.
  ['这道题先不及这算，我们把题目在读一片', ''],
  ['再读', ''],
  // All of its characters stand somewhere in the reading.
  ['这个字怎么写', '这个字怎么写'],
  ['为什么用加法', '为什么用加法'],
  ['“一共”是什么意思？', '“一共”是什么意思？'],
  ['问的是一共有多少个，第三题我不会。', '第三题我不会。'],
  ['你先在纸上写一写算式第三题我不会', '第三题我不会'],
  ['我们把题目再读一遍。老师我想喝水。小明有三个苹果', '老师我想喝水。'],
  // The end of the reading comes back once; said again, it is the answer.
  ['写好了告诉我。写好了吗？写好了。', '写好了。'],
  ['可以用减法吗', '可以用减法吗'],
  ['写好了呵呵呵', '呵呵呵'],
])('of %j the pupil said %j', (heard, said) => expect(withoutEcho(heard, READ)).toBe(said))

test('without a reading every word is his own', () =>
  expect(withoutEcho('  嗯，好的。', '')).toBe('  嗯，好的。'))

/** How loud he was tells where his words begin: so many moments before them, in them and behind them. */
test.each([
  ['对', '对', 0, 2, 0],
  ['对不对？对', '对', 6, 2, 0],
  ['对不对', '', 4, 2, 0],
  ['是一百八十度对不对', '', 0, 18, 0],
  ['不对？十五', '十五', 4, 4, 0],
])('of %j he said %j', (heard, said, before, own, after) =>
  expect(withoutEcho(heard, '内角和是一百八十度，对不对？', { before, own, after })).toBe(said),
)

/*
 * Pins the match scores to exact numbers, worked out from shared character pairs.
 */
import { expect, it } from 'vitest'
import { lineCoverageScore, mentionScore, topicMatchScore } from './matchScore'

// In the first row each heading has five pairs and three are shared: 2 * 3 / 10 = 0.6.
it.each([
  ['平行线的性质', '平行线的判定', 0.6],
  ['改变内能两种方式', '改变内能的两种方式', 0.8],
  ['一、热机 效率！', '一热机效率', 1],
  ['热机', '热机的效率', 0.4],
  ['', '热机', 0],
  ['。。', '热机', 0],
])('scores %s against %s', (a, b, score) => {
  expect(topicMatchScore(a, b)).toBeCloseTo(score, 10)
  // The order of the headings must not matter.
  expect(topicMatchScore(b, a)).toBeCloseTo(score, 10)
})

it.each([
  ['热机效率', '接下来看热机效率怎么算', 1],
  ['热机效率', '接下来看热机的效率', 0.95],
  ['的', '热机效率', 0],
  ['光', '热机效率', 0],
  ['热机效率的计算方法', '热机', 0],
  ['平行线性质', '说说平行线判定', 0.5],
  ['热机', `${'字'.repeat(120)}热机`, 0],
])('scores the mention of %s in %s', (name, sentence, score) => {
  expect(mentionScore(name, sentence)).toBeCloseTo(score, 10)
})

it('scores how much of a sentence a line covers', () => {
  // Of five pairs in the sentence, 做功, 改变 and 内能 are found.
  expect(lineCoverageScore('做功改变内能', '做功可以改变物体的内能')).toBeCloseTo(3 / 5, 10)
  expect(lineCoverageScore('做', '做功')).toBe(0)
})

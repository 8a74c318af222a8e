/*
 * Checks mentionedIn against two small papers, one that numbers its questions straight through and
 * one that starts again in each part. Spans are offsets into the paper, so the tests slice it and
 * compare the text. Messages split at ‹ / › are read in order, each one against what those before
 * it found.
 */
import { expect, it } from 'vitest'
import { mentionedIn } from './mentioned'

/**
 * Nine repeats give at least 252 characters, more than the 200 above which a part without letters
 * counts as a passage.
 */
const story = (name: string) => `${name} walked along the river. `.repeat(9)
const PAPER = `1. 完成英语卷　2. 家长签字
【第 1 页】
第一部分 听力
1. 听力甲
2. 听力乙
第二部分 阅读理解
A
${story('Anna')}
3. 短文甲一
4. 短文甲二
B
${story('Bob')}
5. 短文乙一
6. 短文乙二
【第 2 页】
第三部分 完形填空
${story('Carl')}
7. 空一
8. 空二
9. 空三
第四部分 解答题
10. 解答一
（1）小题一
（2）小题二
**11**. 解答二
第五部分 书面表达
给李华写一封信。`

// Steps add up: 8, then ‹下一题› is 9, then ‹再下一题› is 10. A part such as （2） is no question of its
// own here, so the whole of question 10 is expected.
it.each([
  ['第3题怎么做', '3. 短文甲一'],
  ['第十题不会', '10. 解答一'],
  ['8呢', '8. 空二'],
  ['8到9都不会', '8. 空二'],
  ['帮我看看8', '8. 空二'],
  ['第一道就不会', '1. 听力甲'],
  ['压轴题有思路吗', '第五部分 书面表达'],
  ['2的倍数有哪些', undefined],
  ['倒数第二题', '**11**. 解答二'],
  ['最后那道大题怎么写', '第五部分 书面表达'],
  ['作文第二段怎么写', '第五部分 书面表达'],
  ['阅读B第2个空', '6. 短文乙二'],
  ['第二篇讲了什么', 'B'],
  ['阅读第二篇的最后一问', '6. 短文乙二'],
  ['完形第三空', '9. 空三'],
  ['完形最后一个', '9. 空三'],
  ['第二页最上面那题', '7. 空一'],
  ['第三部分第二题', '8. 空二'],
  ['帮我讲讲《月考》里的「给李华写一封信」，我有点没懂。', '第五部分 书面表达'],
  ['帮我讲讲《阅读理解第1页》里的「第 9 题」，我有点没懂。', '9. 空三'],
  ['第8题不会 / 好的 / 为什么', '8. 空二'],
  ['第8题不会 / 下一个呢', '9. 空三'],
  ['第8题不会 / 上面那题', '7. 空一'],
  ['第8题不会 / 不是这道，是9', '9. 空三'],
  ['第8题不会 / 前面那道也不会', '7. 空一'],
  ['第8题不会 / 下一题 / 再下一题', '10. 解答一'],
  ['最后一题不会 / 那上一题呢', '**11**. 解答二'],
  ['第3题不会 / 下一篇讲什么', 'B'],
  ['第3题不会 / 这篇的最后一题', '4. 短文甲二'],
  ['完形不会 / 第二个呢', '8. 空二'],
  ['完形不会 / 最后一空呢', '9. 空三'],
  ['第8题不会 / 上一道是不是选A', '7. 空一'],
  ['第10题不会 / 那第二小题呢', '10. 解答一'],
  ['第10题不会 / 最后一问呢', '10. 解答一'],
  ['第8题不会 / 这一题为什么选择B', '8. 空二'],
  ['第8题不会 / 第三个选项和上面的图是什么意思', '8. 空二'],
])('knows what is meant by ‹%s›', (said, expected) => {
  const [first] = mentionedIn(PAPER, said.split(' / ')).spans
  expect(first && PAPER.slice(first.start).split('\n', 1)[0]).toBe(expected)
})

// Names follow the order of the paper, not likelihood.
it('names as many of the last ones as are asked about', () =>
  expect(mentionedIn(PAPER, ['最后两题都不会']).names).toEqual(['第 11 题', '书面表达']))

// Question 5 brings the text of B, but the part around B only up to its first inner place, A, so
// Anna stays out.
it('names every question that is meant, and brings the text above them', () => {
  const { names, spans } = mentionedIn(PAPER, ['5到6题和第8题'])
  expect(names).toEqual(['第 5 题', '第 6 题', '第 8 题'])
  const texts = spans.map(({ start, end }) => PAPER.slice(start, end)).join('\n')
  for (const text of [story('Bob').trim(), story('Carl').trim()]) expect(texts).toContain(text)
  expect(texts).not.toContain('Anna')
})

const ANEW = `一、填一填
1. 填甲
2. 填乙
3. 填丙
4. 填丁
5. 填戊
二、判断题
小明比小红高。（　　）
小红比小明高。（　　）
三、计算题
1. 算甲
2. 算乙
3. 算丙`

// An empty list means that no such item is in the spans; the part itself may still be found.
it.each([
  ['填空题第3题怎么做', ['填丙']],
  ['计算题第二问', ['算乙']],
  ['帮我算一算填空题第3题', ['填丙']],
  ['填空题第3题到第5题', ['填丙', '填丁', '填戊']],
  ['第2题到第3题', ['填乙', '填丙', '算乙', '算丙']],
  ['计算题第1题不会 / 第三题呢', ['算丙']],
  ['判断题第3题', []],
])('finds ‹%s› where each part numbers its questions anew', (said, expected) => {
  const { spans } = mentionedIn(ANEW, said.split(' / '))
  const texts = spans.map(({ start, end }) => ANEW.slice(start, end)).join('\n')
  expect([...new Set(texts.match(/[填算][甲乙丙丁戊]/g) ?? [])].sort()).toEqual([...expected].sort())
})

// ‹第 2 个› picks the second question with that number, which is in 三.
it.each([
  ['第一题(3)', true],
  ['一、3', true],
  ['第 3 题', true],
  ['第 3 题（第 2 个）', false],
  ['第三题(1)', false],
])('a report means it by the heading %s: %s', (heading, isMeant) =>
  expect(mentionedIn(ANEW, ['填空题第3题怎么做']).isMeant(heading)).toBe(isMeant),
)

it('finds a line that the pupil marked on the page, which shows no tags around underlined words', () => {
  const { names } = mentionedIn('1. 略\n2. 妈妈<u>立刻</u>赶到学校。', ['帮我讲讲「妈妈立刻赶到学校」'])
  expect(names).toEqual(['第 2 题'])
})

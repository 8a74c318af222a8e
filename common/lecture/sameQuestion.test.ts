import { expect, test } from 'vitest'
import { sameQuestions } from './sameQuestion'

type Item = [photos: string, question: string, asked: string, right?: string, studentAnswer?: string]
const item = ([photos, question, asked, right, studentAnswer]: Item) => ({
  photos: photos.split(' '),
  question,
  questionText: question,
  asked,
  right,
  studentAnswer,
})

const OLD: Item[] = [
  ['1', '第1题', '12 个苹果吃掉 5 个还剩几个', '7 个'],
  ['1', '第4题', '判断三角形内角和是不是 180°'],
  ['1 2', '第1题（第 2 个）', '用竖式计算 125×16'],
]
/** Both called question 1, since the report left out the parts. */
const PARTS: Item[] = [
  ['1', '第1题', '圆的半径是 5 厘米，求周长', '31.4 厘米', '15.7 厘米'],
  ['1', '第1题（第 2 个）', '判断：两端都在圆上的线段叫直径', '错误', '√'],
]
const SUBS: Item[] = [['1', '第1题(1)', '算 25×4']]

test.each<[string, Item[], Item[], (number | undefined)[]]>([
  [
    'a page that was taken anew, told in other words',
    OLD,
    [
      ['3', '第1题', '12 个苹果吃了 5 个，剩下几个'],
      ['3', '第4题', '三角形三个角加起来等于 180 度吗'],
    ],
    [0, 1],
  ],
  [
    'a correction beside the old photo',
    OLD,
    [
      ['1 3', '第1题', '12 个苹果吃掉 5 个还剩几个'],
      ['1 3', '第4题', '三角形三个角加起来等于 180 度吗'],
    ],
    [0, 1],
  ],
  [
    'another page with the same numbers',
    OLD,
    [
      ['1 3', '第1题', '8 支铅笔多少钱'],
      ['1 3', '第4题', '判断圆有几条对称轴'],
    ],
    [undefined, undefined],
  ],
  [
    'the next page, which asks alike',
    OLD,
    [['3', '第1题', '15 个苹果吃掉 7 个还剩几个', '8 个']],
    [undefined],
  ],
  ['a page before it', OLD, [['0 1 2', '第1题（第 3 个）', '列竖式算 125 乘 16']], [2]],
  [
    'a part of the paper that is named this time, on the same photo',
    PARTS,
    [
      ['1', '一、1', '半径 5 厘米的圆，周长多少', '31.4cm', '15.7'],
      ['1', '二、1', '两端都在圆上的线段是不是直径', '×', '√'],
    ],
    [0, 1],
  ],
  [
    'the next page in the place of this one, with the same options ticked',
    PARTS,
    [['2', '二、1', '圆的半径扩大到 2 倍，面积也扩大到 2 倍吗', '√', '×']],
    [undefined],
  ],
  [
    'a sharper photo, by the results',
    PARTS,
    [['2', '第1题', '半径 5 厘米，求圆的周长', '31.4 厘米', '15.7 厘米']],
    [0],
  ],
  [
    'a sharper photo, by what the pupil wrote',
    PARTS,
    [['2', '第1题', '这个圆一圈有多长', '31.4', '15.7厘米']],
    [0],
  ],
  ['a label with other signs', SUBS, [['1', '第一题（1）', '25 乘 4 得多少']], [0]],
])('%s', (_name, earlier, items, expected) => {
  const before = earlier.map(item)
  const now = items.map(item)
  const found = sameQuestions(before, now)
  expect(now.map((one) => found.get(one))).toEqual(expected.map((at) => (at === undefined ? at : before[at])))
})

import { expect, test } from 'vitest'
import { withRest } from './retold'

test('a page that goes on has each question once, also one that was written before it broke off', () => {
  const entry = (no: string, right: string, way: string) =>
    `<h2 data-verdict="ok">第${no}题</h2><p><strong>正确答案</strong>：${right}</p><p><strong>解题思路</strong>：${way}</p>`
  const [one, two, three] = [
    entry('1', '24 平方米', '长 6 米乘宽 4 米。'),
    entry('2', '第 3 天', '每天看 12 页，36 页要看 3 天。'),
    entry('3', 'B', '水的沸点随气压降低。'),
  ]
  const twoAgain = entry(' 2 ', '第3天', '36 页书，一天看 12 页，36÷12=3。')
  expect(withRest(one + two, `<div>${twoAgain}</div>${three}`)).toBe(`${one + two}\n<div></div>${three}`)
  expect(withRest(one + two, one + two + three)).toBe(`${one + two}\n${three}`)
  expect(withRest(one + two, three)).toBe(`${one + two}\n${three}`)
  // The next part of the paper has numbers of its own.
  const other = entry('1', '15 元', '每支 3 元，买 5 支。') + entry('2', '红色', '石蕊遇酸变色。')
  expect(withRest(one + two, other)).toBe(`${one + two}\n${other}`)
})

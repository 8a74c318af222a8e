/*
 * Checks which text the last question of a paper keeps when other print follows it, or when its
 * own lines could pass for such print.
 */
import { expect, test } from 'vitest'
import { readPaper, textOf } from './paper'

/** Behind `+` stands what the question doesn't say. */
test.each([
  [
    'ends with its options',
    `
  最长的是（　　）
  A. 甲　B. 乙
+ 妈妈的悄悄话：________
+ 大功告成，喝口水休息一下！`,
  ],
  [
    'ends with its answer',
    `
  当风吹过的时候，
  我们知道它来了。[学生手写] 花儿点头
+ 把没弄懂的题号记在这里：________`,
  ],
  [
    'ends with its blanks, and with the reason for them',
    `
  弯弯的月儿像（　　）
  我的理由：________
+ 新苗文化　荣誉出品`,
  ],
  [
    'keeps what is given',
    `
  梨比苹果少几个？
  苹果 12
  梨 8`,
  ],
  [
    'keeps what it gives to choose from',
    `
  哪种动物最重？
  大象　　小羊　　公鸡`,
  ],
  [
    'keeps what it names',
    `
  请你提出两条活动建议。
  建议一：________
  建议二：________`,
  ],
  [
    'keeps who speaks, and remarks',
    `
  他们周末去哪儿？
  小明：________
  （用一句话回答）`,
  ],
])('a question %s', (_, marked) => {
  const lines = marked.trim().split('\n')
  const own = lines.filter((line) => !line.startsWith('+')).map((line) => line.trim())
  // Each sample becomes question 2 behind a short question 1. Its two marker columns go first;
  // `trim()` has already taken them from the first line.
  const paper = readPaper(
    `练习\n1. 3 加 5 等于几？\n2. ${lines.map((line) => line.replace(/^[+ ] /, '')).join('\n')}`,
  )
  const printed = textOf(paper, paper.places.at(-1)!)
  // A handwritten answer is expected as a blank: all from its mark to the end of that line goes.
  expect(printed.trim()).toBe(
    own
      .join('\n')
      .replace(/\[学生手写\].*/, ' ')
      .trim(),
  )
})

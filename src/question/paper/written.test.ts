import { expect, test } from 'vitest'
import { withoutWritten, WRITTEN } from './written'

test.each([
  ['1. 24×10=[学生手写] 240 2. 360÷6=[学生手写] 60', '1. 24×10=· 2. 360÷6=·'],
  [
    '1. 作者是（　　）[学生手写]（鲁迅），原名（　　）[学生手写]（周树人）。',
    '1. 作者是（　　）·，原名（　　）·。',
  ],
  ['2时=（[学生手写] 120）分　　读作（____）（[学生手写] 五）', '2时=（·）分　　读作（____）·'],
  [
    '| 折扣 | 现价 |\n| 九折 | [学生手写] 72 元 |\n| [学生手写] 八折 | 120 元 |',
    '| 折扣 | 现价 |\n| 九折 | · |\n| · | 120 元 |',
  ],
  ['3+__[学生手写] 5__=8；（2）7-2 [学生手写] =5；（3）1+2', '3+__·__=8；（2）7-2 ·；（3）1+2'],
  ['3. 写两条。\n[学生手写]\n1. 供给呼吸\n2. 支持燃烧\n7. 下一题', '3. 写两条。\n·\n·\n·\n7. 下一题'],
  [
    '5. 竖式\n[学生手写]\n 12\n+34\n 46\n读短文，回答问题。\n小猫钓鱼',
    '5. 竖式\n·\n·\n·\n·\n读短文，回答问题。\n小猫钓鱼',
  ],
  ['1. Who?\n[学生手写] Tom\n\nMr Li has 3 cats.\n2. What?', '1. Who?\n·\n\nMr Li has 3 cats.\n2. What?'],
  ['学生手写：12\n[学生手写]\n甲\n[/学生手写]\n材料二', '·\n·\n·\n·\n材料二'],
])('of %j is printed %j', (content, printed) => {
  const shown = withoutWritten(content)
  expect(shown).toHaveLength(content.length)
  expect(shown.replace(new RegExp(`${WRITTEN}+`, 'g'), '·')).toBe(printed)
})

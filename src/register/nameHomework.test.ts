import { expect, test } from 'vitest'
import { DEFAULT_SUBJECTS } from '../../common/assignment/subjects'
import { effectiveAssignTypes } from '../assignment/dictionary'
import { nameHomework } from './nameHomework'

const TYPES = effectiveAssignTypes([])
const FAMILY = { subjects: DEFAULT_SUBJECTS, types: TYPES }

const named = (...given: Parameters<typeof nameHomework>) => {
  const { subject, type, title } = nameHomework(...given)
  return `${subject} | ${type} | ${title}`
}

test.each([
  ['数学练习册第32页', '数学 | paper | 数学练习册第32页'],
  ['口算一页，家长签字', '数学 | paper | 口算一页'],
  ['练习册56，57页', ' | paper | 练习册56，57页'],
  ['听写第6课词语', '语文 | copy | 听写第6课词语'],
  ['默写《山行》', '语文 | copy | 默写《山行》'],
  ['练竖笛20分钟', '音乐 | other | 练竖笛20分钟'],
  ['Copy the new words of Unit 3', '英语 | copy | Copy the new words of Unit 3'],
  ['第三单元', ' |  | 第三单元'],
  ['', ' |  | '],
  // What stands around the first task is no part of its name.
  [
    '各位家长好，今天的语文作业如下：\n1.抄写第12课生字\n2.背诵课文\n辛苦督促，谢谢！',
    '语文 | copy | 抄写第12课生字',
  ],
  ['@所有人 今天数学学了加减法，请看书。数学作业：作业本第9页😊', '数学 | paper | 作业本第9页'],
  ['【英语】\n① 听读Unit 4\n② 抄写单词', '英语 | reading | 听读Unit 4'],
  ['语文：没有作业\n物理：练习册第5页', '物理 | paper | 练习册第5页'],
  ['语文老师让我们写一篇周记', '语文 | essay | 写一篇周记'],
  ['语文抄写词语 数学口算一页', '语文 | copy | 语文抄写词语'],
  ['明天下午开家长会', ' |  | 下午开家长会'],
  // A title tells neither subject nor type, unless it is a workbook's.
  ['读《数学家的故事》', '语文 | reading | 读《数学家的故事》'],
  ['《英语练习册》第5课', '英语 | paper | 《英语练习册》第5课'],
  ['作文：我学会了游泳', '语文 | essay | 作文：我学会了游泳'],
  ['朗读《那一刻，我长大了》', '语文 | reading | 朗读《那一刻，我长大了》'],
  // What is learnt by heart goes by its own name.
  ['背诵《山行》，明天检查', '语文 | recite | 山行'],
  ['背乘法口诀', '数学 | recite | 乘法口诀'],
  ['朗读并背诵课文第二段', '语文 | recite | 朗读并背诵课文第二段'],
  ['背诵课文第二段', '语文 | recite | 背诵课文第二段'],
  ['背诵下面的古诗：\n江雪\n柳宗元\n千山鸟飞绝，万径人踪灭。', '语文 | recite | 江雪'],
  ['静夜思\n李白\n床前明月光，疑是地上霜。', '语文 | recite | 静夜思'],
  ['背影\n朱自清\n我与父亲不相见已二年余了。', '语文 | recite | 背影'],
  ['My Weekend\nI went to the park. I flew a kite.', '英语 | recite | My Weekend'],
])('%j is called %s', (text, expected) => expect(named(text, FAMILY)).toBe(expected))

test.each([
  ['奥数练习第三讲', '奥数 | paper | 奥数练习第三讲'],
  ['口算一页', '小学数学 | paper | 口算一页'],
  ['听写词语', '语文 | copy_2 | 听写词语'],
])('%j is called %s in a family with names of its own', (text, expected) => {
  const types = [...TYPES, { id: 'copy_2', label: '🎧听写', code: 'copy' }]
  expect(named(text, { subjects: ['语文', '小学数学', '奥数'], types })).toBe(expected)
})

test.each([
  ['练习册第5页', 'other', ' | other | 练习册第5页'],
  ['古诗《山行》', 'recite_2', '语文 | recite_2 | 山行'],
  // To be learnt is also a text that speaks of homework.
  ['我的一天\n我每天先写作业，再练琴。', 'recite', '语文 | recite | 我的一天'],
])('%j of the type %s is called %s', (text, chosen, expected) =>
  expect(named(text, FAMILY, chosen)).toBe(expected),
)

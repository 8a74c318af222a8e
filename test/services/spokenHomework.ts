// Reads a spoken sentence into the registration form, by the words that pupils use.
import { DEFAULT_SUBJECTS } from '../../common/assignment/subjects'

/**
 * The first match wins, so the order counts: 「阅读练习」 meets 练习 and becomes 'paper' before the row
 * for reading is tried.
 */
const TYPES: [said: RegExp, type: string, name: string][] = [
  [/背/, 'recite', '背诵'],
  [/抄|[默听]写/, 'copy', '抄写'],
  [/作文|写一篇|日记/, 'essay', '作文'],
  [/预习/, 'preview', '预习'],
  [/卷|练习|题|页/, 'paper', '练习'],
  [/读|阅读/, 'reading', '阅读'],
]

export function spokenHomework(sentence: string): string {
  // A subject said by name goes before the guess from typical words.
  const subject =
    DEFAULT_SUBJECTS.find((name) => sentence.includes(name)) ??
    (/单词|Unit/i.test(sentence) ? '英语' : /古诗|课文|作文/.test(sentence) ? '语文' : '未识别')
  const [, type, name] = TYPES.find(([said]) => said.test(sentence)) ?? [/./, 'other', '作业']
  // The leftmost match counts: 「Unit 3 单词抄写」 gives 'Unit 3', which becomes the content and the end
  // of the title.
  const named = /《[^》]+》|第 ?[\d一二三四五六七八九十]+ ?[页课单元]+|Unit ?\d+/i.exec(sentence)?.[0]
  const requirement = /(家长签字|默写|背熟|用[^，。]*笔[^，。]*)/.exec(sentence)?.[0] ?? ''
  return JSON.stringify({
    subject,
    type,
    title: `${subject === '未识别' ? '' : subject}${name}${named ?? ''}`,
    description: sentence.slice(0, 60),
    content: named ?? '',
    requirement,
  })
}

import { expect, test } from 'vitest'
import { countSpokenChars } from '../assignment/readAloud'
import { parseQuestionList, parseReciteEvaluation } from './replies'

const NO_MATCH = '这次没有拿到匹配度评价。'
const NO_CONTENT = '这次没有拿到背诵内容评价。'

test.each([
  ['匹配度评价：很接近\r\n漏了一句。\n背诵内容评价: 流利', '很接近 漏了一句。', '流利'],
  ['背得不错，\n再熟一点。', NO_MATCH, '背得不错， 再熟一点。'],
  ['  匹配度 ：八成', '八成', NO_CONTENT],
  ['', NO_MATCH, NO_CONTENT],
  ['**匹配度评价**：八成\n**背诵内容评价：** 流利', '八成', '流利'],
  ['匹配度评价：**漏**了一句\n背诵内容评价：**声音**响亮', '漏了一句', '声音响亮'],
  ['好的，这是评价：\n\n1. 匹配度评价：八成\n2. 背诵内容评价：流利', '八成', '流利'],
  ['* **匹配度评价**：八成\n* **背诵内容评价**：流利', '八成', '流利'],
  ['【匹配度评价】八成\n【背诵内容评价】流利', '八成', '流利'],
  ['### 匹配度评价\n八成\n\n### 背诵内容评价\n流利', '八成', '流利'],
])('an evaluation %j has two parts', (text, match, content) => {
  expect(parseReciteEvaluation(text)).toEqual({ match, content })
})

test.each([
  ['```json\n{"questions":["一？"," 二？ ","","三？","四？"]}\n```', ['一？', '二？', '三？', '四？']],
  ['["只有一题？"]', ['只有一题？']],
  ['1. 一？\n2、二？\n\n3）三？\n（4）四？', ['一？', '二？', '三？', '四？']],
  ['好的，下面是 4 道小题：\n```json\n{"questions":["一？","二？"]}\n```\n加油！', ['一？', '二？']],
  ['{"questions":[{"no":1,"question":"一？","answer":"甲"},{"q":"二？"}]}', ['一？', '二？']],
  ['[{"题目":"一？"},{"题目":"二？"}]', ['一？', '二？']],
  ['第1题：一？\n第2题：二？', ['一？', '二？']],
  [
    '{"questions":[{"q":"哪个是质数？","options":["4","5"]},{"q":"哪个是偶数？ A、3 B、2","options":{"A":"3","B":"2"}}]}',
    ['哪个是质数？\nA. 4\nB. 5', '哪个是偶数？ A、3 B、2'],
  ],
  ['```json\n{"questions":["一？",\n"二？",\n"三', []],
  ['1) 一？\n```', []],
  ['好的', []],
  ['', []],
])('questions in %j', (text, questions) => {
  expect(parseQuestionList(text)).toEqual(questions)
})

test('only what is said counts as characters', () => {
  expect(['嗯，这个……讲了秋天。', 'a+b = 3！', '𠮷'].map(countSpokenChars)).toEqual([7, 3, 1])
})

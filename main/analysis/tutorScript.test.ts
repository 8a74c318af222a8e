/*
 * Checks how a model's reply becomes a script and how its headings are numbered. The parser is
 * lenient about form but strict about content: loose JSON is read, while a reply without usable
 * segments, or with a silent one, is refused whole.
 */
import { expect, test } from 'vitest'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { numberTutorHeadings, parseTutorScript } from './tutorScript'

const parse = (reply: string) => parseTutorScript(reply, 'lesson', 'fast', 5)

test('the sample scripts are read whole, with or without nodes', () => {
  const map = parseTutorScript(SAMPLE_REPLIES['assignment.tutor']!, 'map', 'deep', 10)
  expect(map).toMatchObject({ pane: 'map', mode: 'deep', minutes: 10 })
  expect(map.segments.map(({ node }) => node)).toEqual(['', '勾股定理', '立体图形中的最长线段', '实数'])
  const wrong = parse(SAMPLE_REPLIES['assignment.tutorWrong']!)
  expect(wrong.segments.map(({ heading, node }) => heading + node)).toEqual(['概述', '第 2 题', '第 3 题'])
})

test('what the model wrote loosely still counts', () => {
  expect(parse('[{"text":"一"}]').segments).toHaveLength(1)
  // Words before the JSON and trailing commas are tolerated, null becomes an empty string, a
  // number becomes text and unknown members are dropped.
  expect(parse('好的：{"segments":[{"heading":null,"text":5,"extra":1},],}').segments).toEqual([
    { heading: '', text: '5', node: '' },
  ])
  // In the raw string both `\n` and the `\t` of `\times` are valid JSON escapes, yet the first
  // must become a line break and the second stay part of the formula.
  const node = parse(String.raw`{"segments":[{"text":"根号二\n","node":"$\sqrt{2}\times 3$"}]}`).segments[0]
  expect(node).toEqual({ heading: '', text: '根号二\n', node: String.raw`$\sqrt{2}\times 3$` })
})

const NO_SEGMENTS = '讲课脚本解析失败：模型没返回有效的 segments 数组'
test.each([
  ['抱歉，我无法完成', NO_SEGMENTS],
  ['```json\n{"segments":[{"heading":"概述","text":"断在半', NO_SEGMENTS],
  ['{"segments":{}}', NO_SEGMENTS],
  ['[1]', NO_SEGMENTS],
  ['{"segments":[{"text":"一"},{"text":" "}]}', '讲课脚本第 2 段正文为空，已放弃落盘（不残留半份）'],
  ['{"segments":["只有字"]}', NO_SEGMENTS],
])('%s is refused', (reply, error) => expect(() => parse(reply)).toThrow(error))

test.each([
  [
    ['概述', '有理数', '1、整式', '二、方程', '图形', ''],
    ['概述', '一、有理数', '1、整式', '二、方程', '二、图形', ''],
  ],
  [Array(11).fill(' 甲 '), [...'一二三四五六七八九十', '11'].map((number) => `${number}、甲`)],
])('the headings %j are numbered', (headings: string[], numbered) => {
  const segments = headings.map((heading) => ({ heading, text: '', node: '' }))
  // Only headings numbered here move the count: 有理数 gets 一, the next two are passed over and 图形
  // gets 二. The numerals end at ten, so the eleventh heading gets 11.
  numberTutorHeadings(segments)
  expect(segments.map(({ heading }) => heading)).toEqual(numbered)
})

/*
 * Pins how the HTML of a report is read as questions. Headings open and close them, and a verdict
 * comes from an attribute or from the signs in the body. Items are cut out of the body by their
 * labels, and verdict and answer together decide which questions count as wrong.
 */
import { describe, expect, test } from 'vitest'
import {
  lectureLabel,
  lectureWrongSections,
  looksUnanswered,
  parseLectureNav,
  parseLectureSections,
  pickLectureItem,
} from './report'

/**
 * Each question gets data-no 1, so the differing numbers expected below can only come from the
 * order.
 */
const q = (heading: string, verdict: string, body = '') =>
  `<h2 data-no="1" data-verdict="${verdict}">${heading}</h2>${body}`

describe('question sections', () => {
  test('are numbered by their order, labelled and closed by any heading', () => {
    const report = [
      '<h2>这次做得怎么样</h2><p>不错</p>',
      '<H2 data-no="11" data-verdict="bad"><b>第1题(1)：</b>这道题在问什么</H2>\n<p>甲</p>\n<p>乙</p>',
      "<h2 data-no='2' data-verdict='ok'>第 2 题</h2><p>丙</p>",
      '<h2>下一步先补哪里</h2><p>丁</p>',
      '<h2 data-no="">  </h2>',
      '<h2 data-no>附录</h2>',
      '<h2 data-no="9">没写完',
    ].join('\n')
    // The 11 of the first heading gives way to its place. 丁 is in no body, since its heading ends
    // question 2 without opening another, and the empty heading is named by its place.
    expect(parseLectureSections(report)).toEqual([
      { no: 1, label: '第1题(1)', verdict: 'bad', heading: '第1题(1)：这道题在问什么', body: '甲 乙' },
      { no: 2, label: '第2题', verdict: 'ok', heading: '第 2 题', body: '丙' },
      { no: 3, label: '第 3 题', verdict: 'unknown', heading: '第 3 题', body: '' },
    ])
  })

  test.each([
    ['', []],
    [null, []],
    ['<h2 data-no="1">第 1 题', []],
    ['<h2>第 1 页 · 抄写检查</h2>', []],
  ])('%s holds none', (html, nav) => {
    expect(parseLectureNav(html)).toEqual(nav)
  })

  test('a heading repeated at once counts once, also across an overview, but not after another question', () => {
    const headings = (...texts: string[]) => texts.map((text) => `<h2>${text}</h2>`).join('')
    const numbers = (html: string) => parseLectureNav(html).map(({ heading }) => heading)
    expect(numbers(headings('第 1 题', '这次做得怎么样', '第 1 题'))).toEqual(['第 1 题'])
    expect(numbers(headings('第 1 题', '第 2 题', '第 1 题'))).toEqual(['第 1 题', '第 2 题', '第 1 题'])
  })

  // An attribute with an unfamiliar word still outweighs the signs, while an empty one leaves the
  // verdict to them. Among the signs ❌ wins over an earlier ✅.
  test.each([
    ['data-verdict=" BAD "', '', 'bad'],
    ['data-verdict="wrong"', '✅', 'unknown'],
    ['data-verdict="" data-v="bad"', '✅', 'ok'],
    ['data-v=blank', '', 'blank'],
    ['', '✅ 后来又错 ❌', 'bad'],
    ['', '⬜', 'blank'],
    ['', '没有符号', 'unknown'],
  ])('the verdict of a heading with %s over %s is %s', (attribute, body, verdict) => {
    expect(parseLectureNav(`<h2 data-no="1" ${attribute}>第 1 题</h2>${body}`)[0]?.verdict).toBe(verdict)
  })

  // The fifteen characters are cut to twelve and an ellipsis. A colon with nothing before it ends
  // no label, and only an empty heading falls back to the number passed in.
  test.each([
    ['第 3 题', '第3题'],
    ['第 3题', '第 3题'],
    ['科学记数法第1空', '科学记数法第1空'],
    ['一二三四五六七八九十一二三四五', '一二三四五六七八九十一二…'],
    ['：无题号', '：无题号'],
    ['', '第 7 题'],
  ])('the label of %s', (heading, label) => {
    expect(lectureLabel(heading, 7)).toBe(label)
  })
})

test('paragraphs without line breaks keep their items apart, and headings stay as they were', () => {
  const report = q(
    '第<b>1</b>题',
    'unknown',
    '<p>解题思路：略</p><p><b>你的作答</b>：〔未作答〕</p><p>判定：❓</p>',
  )
  expect(lectureWrongSections(report)).toMatchObject([{ heading: '第1题' }])
  expect(pickLectureItem(parseLectureSections(report)[0]!.body, '你的作答')).toBe('〔未作答〕')
})

test('wrong are the bad, the blank and the unclear questions without an answer', () => {
  const report = [
    q('第 1 题', 'ok', '<p>你的作答：没写</p>'),
    q('第 2 题', 'bad'),
    q('第 3 题', 'blank'),
    q('第 4 题', 'unknown', '<p>你的作答：〔未作答〕</p>'),
    q('第 5 题', 'unknown', '<p>你的作答：3</p>'),
    q('第 6 题', 'unknown', '<p>空白</p>'),
  ].join('')
  // Question 1 stays out by its verdict, whatever its answer says. In question 6 空白 stands under
  // no answer label, so it proves nothing.
  expect(lectureWrongSections(report).map(({ no }) => no)).toEqual([2, 3, 4])
  // Words for a missing answer count only when they are the whole answer: 12 with a remark is
  // still one.
  for (const answer of ['（）', '12（没写单位）', '他脑子里一片空白'])
    expect(looksUnanswered(`你的作答：${answer}`)).toBe(false)
  for (const answer of ['学生未作答', '此题没有作答。', '未作答（空白）'])
    expect(looksUnanswered(`你的作答：${answer}`)).toBe(true)
})

// The order of the labels asked for decides, not their order in the text, and a label with nothing
// behind it passes to the next.
test.each([
  ['你的作答 12 米每秒。正确答案：15 米每秒', ['你的作答'], '12 米每秒'],
  ['可能的原因：看错数。错在哪儿：移项', ['错在哪儿', '可能的原因'], '移项'],
  ['错在哪儿： 可能的原因：看错数', ['错在哪儿', '可能的原因'], '看错数'],
  ['正确答案：15 学生答案：12 判定：❌', ['正确答案'], '15'],
  ['可能的原因：看错数。你的答案 12 少了单位', ['可能的原因'], '看错数。你的答案 12 少了单位'],
  ['老师没有找到错在哪儿', ['错在哪儿'], ''],
  ['', ['判定'], ''],
])('the item cut out of "%s"', (body, labels, text) => {
  expect(pickLectureItem(body, ...labels)).toBe(text)
})

/*
 * Checks how one report page is taken out of a reply and brought into the form that later readers
 * parse. Most cases pass a reply through `readReportPage` and then `parseLectureSections`, so they
 * judge the heading, verdict and body that finally come out, not the markup in between. Others
 * compare the page itself with its `isCut` flag, or ask whether it has questions.
 */
import { expect, test } from 'vitest'
import { parseLectureSections } from '../../common/lecture/report'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { extractFenced } from './reply'
import { hasQuestions, readReportPage } from './reportPage'

const F = '```'
const fenced = (text: string) => `${F}html\n${text}\n${F}`
/**
 * A reply without a page gives null, and the optional chaining hands undefined on to the parser.
 */
const questions = (reply: string) =>
  parseLectureSections(readReportPage(reply)?.html).map(({ heading, verdict, body }) => [
    heading,
    verdict,
    body,
  ])

test('a page in the form that was asked for stays as it is', () => {
  // All four are read as a paper, the default, so this also shows that the paper clean-up leaves
  // well-formed pages alone, character for character.
  for (const id of ['lecturePage', 'checkCopy', 'checkEssay', 'checkGeneric']) {
    const reply = SAMPLE_REPLIES[`assignment.${id}`]!
    expect(readReportPage(reply)).toEqual({ html: extractFenced(reply, 'html'), isCut: false })
  }
})

test.each([
  ['smaller headings', '<h3 data-no="1" data-verdict="bad">第 1 题</h3><p>你的作答：3</p>'],
  ['the verdict in other words', '<h2 data-no="1" data-verdict="wrong">第 1 题</h2><p>你的作答：3</p>'],
  ['the verdict in Chinese', '<h2 data-no="1" data-verdict="部分正确">第 1 题</h2><p>你的作答：3</p>'],
  [
    'the verdict in the heading as well',
    '<h2 data-no="1" data-verdict="bad">第 1 题（❌ 错误）</h2><p>你的作答：3</p>',
  ],
  [
    'the verdict behind its sign',
    '<h2 data-no="1" data-verdict="bad">第 1 题 ❌ 部分正确</h2><p>你的作答：3</p>',
  ],
  [
    'the sign before the number',
    '<h2 data-no="1" data-verdict="bad">❌第 1 题（错误）</h2><p>你的作答：3</p>',
  ],
  ['the verdict as a word of the heading only', '<h2>第 1 题（错误）</h2><p>你的作答：3</p>'],
  ['the verdict in the heading only', '<h2>第 1 题 ❌</h2><p>你的作答：3</p>'],
  [
    'a page of its own',
    '<!DOCTYPE html><html><head><title>第 9 题</title></head><body><h2>第 1 题 ❌</h2><p>你的作答：3</p></body></html>',
  ],
  ['labels in brackets', '<h2 data-no="1" data-verdict="bad">第 1 题</h2><p>【你的作答】3</p>'],
  ['numbered labels', '<h2 data-no="1" data-verdict="bad">第 1 题</h2><p><b>4. 你的作答</b>：3</p>'],
  ['bold words as in Markdown', '<h2 data-no="1" data-verdict="bad">第 1 题</h2><p>**你的作答**：3</p>'],
])('%s', (_, html) => {
  // Each variant must read the same in a fence, in a fence amid chatter, and as bare HTML.
  for (const reply of [fenced(html), `好的，以下是这一页的讲评：\n${fenced(html)}\n希望对你有帮助！`, html])
    expect(questions(reply), reply).toEqual([['第 1 题', 'bad', '你的作答：3']])
})

// The verdict below the heading outweighs the one in its attribute. 部分 is tested before ✅, so `✅
// 部分正确` is bad, while a leading ❌ settles it before the 对 that follows. Where the line tells no
// verdict, as in 见上, the attribute stands.
test.each([
  ['bad', '<p>判定：✅ 正确</p>', 'ok'],
  ['ok', '<p><strong>判定</strong>：❌ 错误</p>', 'bad'],
  ['ok', '<p>判定：❌ 未作答</p>', 'blank'],
  ['bad', '<p>判定：存疑</p>', 'unknown'],
  ['bad', '<p>判定：见上</p>', 'bad'],
  ['bad', '<p>判定：❌ 答案是对的，但没写单位</p>', 'bad'],
  ['ok', '<p>判定：✅ 部分正确，漏了单位</p>', 'bad'],
  ['bad', '<p>用 SAS 判定 △ABC 全等，判定 ✔</p>', 'bad'],
])('a heading that says %s over %s is %s', (given, body, verdict) => {
  expect(questions(`<h2 data-no="1" data-verdict="${given}">第 1 题</h2>${body}`)[0]![1]).toBe(verdict)
})

test('several blocks are one page, and one without an end says so', () => {
  const [one, two] = ['<h2 data-no="1">第 1 题</h2>', '<h2 data-no="2">第 2 题</h2>']
  // Blocks are joined by a line break and the chatter between them is lost.
  expect(readReportPage(`${fenced(one)}\n接着：\n${fenced(two)}`)).toEqual({
    html: `${one}\n${two}`,
    isCut: false,
  })
  expect(readReportPage(`${F}html\n${one}`)).toEqual({ html: one, isCut: true })
})

// A fence alone doesn't make a page: its content here is plain text.
test.each(['', '抱歉，我无法查看这张图片', `${F}\n抱歉，看不清\n${F}`, '这一页写得不错。'])(
  '%j holds no page',
  (reply) => {
    expect(readReportPage(reply)).toBeNull()
  },
)

test('the check of other work keeps its headings, and all that one of them has below it', () => {
  const check =
    '<h2>1. 错别字</h2><p>✅ 没有</p><h2>2. 给孩子的鼓励</h2><p>请重新拍一张清楚的照片，老师再帮你看看最后两行。</p>'
  // Passing false skips the paper clean-up, so headings and labels keep their wording.
  expect(readReportPage(fenced(check), false)).toEqual({ html: check, isCut: false })
  // A numbered heading such as `1. 错别字` must not count as a question.
  expect(hasQuestions(readReportPage(fenced(check), false)!.html)).toBe(false)
})

test('a page without questions is told apart', () => {
  expect([hasQuestions('<h2>总结</h2>'), hasQuestions('<h2>第 2 题</h2>')]).toEqual([false, true])
})

// There is no expectation on the result. Each piece is repeated to about 100,000 characters, many
// of them half-open tags or markers, on which a pattern that backtracks heavily would take far too
// long.
test('a model in a loop is read at once', () => {
  for (const piece of [
    '<h3',
    '<h3>',
    '<h2>',
    '<section data-no',
    '**',
    '\n',
    '- ',
    '<h3 data-no="1">  ',
    '<p>【',
  ])
    readReportPage(fenced(`<p>1</p>${piece.repeat(100_000 / piece.length)}`))
})

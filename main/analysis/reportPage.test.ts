import { expect, test } from 'vitest'
import { parseLectureSections } from '../../common/lecture/report'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { extractFenced } from './reply'
import { hasQuestions, readReportPage } from './reportPage'

const F = '```'
const fenced = (text: string) => `${F}html\n${text}\n${F}`
const questions = (reply: string) =>
  parseLectureSections(readReportPage(reply)?.html).map(({ heading, verdict, body }) => [
    heading,
    verdict,
    body,
  ])

test('a page in the form that was asked for stays as it is', () => {
  for (const id of ['lecturePage', 'checkCopy', 'checkEssay', 'checkGeneric']) {
    const reply = SAMPLE_REPLIES[`assignment.${id}`]!
    expect(readReportPage(reply)).toEqual({ html: extractFenced(reply, 'html'), isCut: false })
  }
})

test.each([
  ['smaller headings', '<h3 data-no="1" data-verdict="bad">第 1 题</h3><p>你的作答：3</p>'],
  ['headings that end otherwise', '<h3 data-no="1" data-verdict="bad">第 1 题</h2><p>你的作答：3</p>'],
  [
    'attributes around the heading',
    '<section data-no="1" data-verdict="bad"><h3>第 1 题</h3><p>你的作答：3</p></section>',
  ],
  ['the verdict in other words', '<h2 data-no="1" data-verdict="wrong">第 1 题</h2><p>你的作答：3</p>'],
  ['the verdict in Chinese', '<h2 data-no="1" data-verdict="部分正确">第 1 题</h2><p>你的作答：3</p>'],
  [
    'the verdict in the heading as well',
    '<h2 data-no="1" data-verdict="bad">第 1 题（❌ 错误）</h2><p>你的作答：3</p>',
  ],
  [
    'a page of its own',
    '<!DOCTYPE html><html><head><title>第 9 题</title></head><body><h2>第 1 题 ❌</h2><p>你的作答：3</p></body></html>',
  ],
  ['the verdict beside the heading', '<h3>第 1 题 ❌</h3><p>你的作答：3</p>'],
  ['labels in brackets', '<h2 data-no="1" data-verdict="bad">第 1 题</h2><p>【你的作答】3</p>'],
  ['numbered labels', '<h2 data-no="1" data-verdict="bad">第 1 题</h2><p><b>4. 你的作答</b>：3</p>'],
  ['Markdown in its fence', '## 第 1 题 ❌\n\n**你的作答**：3'],
  ['bold words for headings', '**第 1 题** ❌\n\n你的作答：3'],
  ['Markdown around tags', '### 第 1 题 ❌\n<p>**你的作答**：3</p>'],
])('%s', (_, html) => {
  const replies = [fenced(html), `好的，以下是这一页的讲评：\n${fenced(html)}\n希望对你有帮助！`, html]
  if (html.startsWith('<')) replies.push(JSON.stringify({ html }))
  for (const reply of replies) expect(questions(reply), reply).toEqual([['第 1 题', 'bad', '你的作答：3']])
})

test.each([
  ['<h2>1. 计算</h2><p>判定：错误</p><h2>2. 填空</h2><p>判定：⬜</p>', ['1. 计算 bad', '2. 填空 blank']],
  ['<h3>第一题</h3><p>判定：错误</p>', ['第一题 bad']],
  ['<h2>1. 亮点</h2><p>写得好</p>', []],
])('questions named otherwise in %s', (html, found) => {
  expect(questions(html).map(([heading, verdict]) => `${heading} ${verdict}`)).toEqual(found)
})

test.each([
  ['<p><b>正确答案</b>：5</p><p><b>学生答案</b>：3</p>', '正确答案：5 你的作答：3'],
  [
    '<p>你的作答：3</p><p>① 参考答案：5</p><h4>錯因分析</h4><p>看错</p>',
    '你的作答：3 正确答案：5 可能的原因 看错',
  ],
  ['<p>解题思路：先移项</p><p>答案：5</p><p>正确答案：5 个</p>', '解题思路：先移项 答案：5 正确答案：5 个'],
  ['<p><b>思路</b>：清楚</p><p><b>答案</b>：写在格子外</p>', '思路：清楚 答案：写在格子外'],
])('the labels of %s', (items, body) => {
  expect(questions(`<h2 data-no="1" data-verdict="bad">第 1 题</h2>${items}`)[0]?.[2]).toBe(body)
})

test('questions keep their parts and their verdicts', () => {
  const page = [
    '# 一、填空题',
    '## 第 1 题',
    '### 解题思路',
    '1. 先通分',
    '2. 再相加',
    '',
    '- **判定**：✅ 正确',
    '## 第 2 题',
    '**你的作答**：〔未作答〕',
    '**判定**：未作答',
  ].join('\n')
  expect(questions(page)).toEqual([
    ['第 1 题', 'ok', '解题思路 先通分 再相加 判定：✅ 正确'],
    ['第 2 题', 'blank', '你的作答：〔未作答〕 判定：未作答'],
  ])
  const parts = '<h2 data-no="1" data-verdict="ok">第 1 题</h2><h3>第 1 空</h3><p>甲</p>'
  expect(readReportPage(parts)?.html).toBe(parts)
})

test.each([
  ['bad', '<p>判定：✅ 正确</p>', 'ok'],
  ['ok', '<p><strong>判定</strong>❌ 错误</p>', 'bad'],
  ['bad', '<p>判定：❌ 错误</p><p>重新验算后，答案一致。</p><p>判定：✅ 正确</p>', 'ok'],
  ['ok', '<p>判定：❌ 未作答</p>', 'blank'],
  ['bad', '<p>判定：存疑</p>', 'unknown'],
  ['bad', '<p>判定：见上</p>', 'bad'],
  ['bad', '<p>判定：❌ 答案是对的，但没写单位</p>', 'bad'],
  ['bad', '<p>判定：❌ 没写单位</p>', 'bad'],
  ['bad', '<p>判定：❌ 看不清题目就动笔了</p>', 'bad'],
  ['ok', '<p>判定：✅ 没有写错</p>', 'ok'],
  ['ok', '<p>判定：✅ 部分正确，漏了单位</p>', 'bad'],
  ['bad', '<p>判定：❌ 没写，可能时间不够</p>', 'blank'],
  ['bad', '<p>用 SAS 判定 △ABC 全等，判定 ✔</p>', 'bad'],
])('a heading that says %s over %s is %s', (given, body, verdict) => {
  expect(questions(`<h2 data-no="1" data-verdict="${given}">第 1 题</h2>${body}`)[0]![1]).toBe(verdict)
})

test('labels without a colon, and their words inside of a sentence', () => {
  const items = (html: string) => questions(`<h2 data-no="1" data-verdict="bad">第 1 题</h2>${html}`)[0]![2]
  expect(items('<p><b>解题思路</b>先通分</p><p><b>你的作答</b>丙</p>')).toBe('解题思路：先通分 你的作答：丙')
  expect(items('<p>解题思路先通分</p><p>你的作答丙</p>')).toBe('解题思路：先通分 你的作答：丙')
  const list = '<p>解题思路：逐个看</p><ul><li>① 判定定理 SAS ✔</li><li>正确答案有两个</li></ul>'
  expect(items(list)).toBe('解题思路：逐个看 ① 判定定理 SAS ✔ 正确答案有两个')
})

test('several blocks are one page, and one that broke off says so', () => {
  const [one, two] = ['<h2 data-no="1">第 1 题</h2>', '<h2 data-no="2">第 2 题</h2>']
  expect(readReportPage(`${fenced(one)}\n接着：\n${fenced(two)}`)).toEqual({
    html: `${one}\n${two}`,
    isCut: false,
  })
  expect(readReportPage(`${fenced(one)}\n${fenced('## 第 2 题 ❌')}`)?.html).toMatch(
    /第 1 题[^]*bad">第 2 题/,
  )
  const better = one.replace('data-no', 'data-verdict="bad" data-no')
  expect(readReportPage(`${fenced(one)}\n等等，第 1 题看错了：\n${fenced(better)}`)?.html).toBe(better)
  expect(readReportPage(`${F}html\n${one}`)).toEqual({ html: one, isCut: true })
})

test.each(['', '抱歉，我无法查看这张图片', `${F}\n抱歉，看不清\n${F}`, '这一页写得不错。'])(
  '%j holds no page',
  (reply) => {
    expect(readReportPage(reply)).toBeNull()
  },
)

test('the check of other work keeps its headings, and all that one of them has below it', () => {
  const check =
    '<h2>1. 错别字</h2><p>✅ 没有</p><h2>2. 给孩子的鼓励</h2><p>请重新拍一张清楚的照片，老师再帮你看看最后两行。</p>'
  expect(readReportPage(fenced(check), false)).toEqual({ html: check, isCut: false })
  expect(hasQuestions(readReportPage(fenced(check), false)!.html)).toBe(false)
})

test('a page without questions is told apart', () => {
  expect([hasQuestions('<h2>总结</h2>'), hasQuestions('<h2>第 2 题</h2>')]).toEqual([false, true])
})

test('a model in a loop is read at once', () => {
  for (const piece of [
    '<h3',
    '<h3>',
    '<h2>',
    '<section data-no',
    '**',
    '## ',
    '\n',
    '- ',
    '**第 1 题',
    '<section data-no="1">  ',
  ])
    readReportPage(fenced(`<p>1</p>${piece.repeat(100_000 / piece.length)}`))
})

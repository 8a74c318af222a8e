import { expect, it, test } from 'vitest'
import { ownWords } from '../../common/assignment/reflection'
import { countLineKinds, isOptionLine, parseHomeworkLines, stripHeadingMarks } from './homeworkLines'
import { withPreviewTitle } from './previewTitle'
import {
  extractQuestionStem,
  parseQuestionNumber,
  stripQuestionNumber,
  wholeQuestion,
  wrongItemStem,
} from './questionStem'
import { splitReasonSections } from './reasonSections'
import { guessReciteSubjectTitle } from './reciteTitle'
import { explainSelectionPrompt, wrongReflectionPrompt } from './tutorQuestions'

test.each([
  ['【 第 ３ 页 】', 'page'],
  ['【第3页】 续', 'text'],
  ['第3题 计算', 'section'],
  ['（一）选择', 'section'],
  ['三、解答题', 'section'],
  ['(1) 求 x', 'question'],
  ['12、求 y', 'question'],
  ['3.14 是近似值', 'text'],
  ['2024. 年', 'text'],
  ['A. 3', 'text'],
])('the line "%s" is of the kind %s', (line, kind) => expect(parseHomeworkLines(line)[0]?.kind).toBe(kind))

it('reads homework into lines', () => {
  const lines = parseHomeworkLines('\u200b \r\n【第 ３ 页】\r1. 求\u200bx\n\n')
  expect(lines).toEqual([
    { kind: 'page', text: '第 ３ 页' },
    { kind: 'question', text: '1. 求x' },
  ])
  expect(countLineKinds(lines)).toEqual({ page: 1, section: 0, question: 1, text: 0 })
  expect(parseHomeworkLines(undefined)).toEqual([])
  expect(['A. 3', 'Ｂ）4', 'E. 3', 'a. 3'].map(isOptionLine)).toEqual([true, true, false, false])
  expect(stripHeadingMarks('## 一、\n #题\n####### 七')).toBe('一、\n #题\n####### 七')
})

test.each([
  ['第 12 题（3）', { no: 12, sub: 3 }],
  ['第3题2', { no: 3, sub: 2 }],
  ['3(2)', { no: 3, sub: 2 }],
  ['3.2', { no: 3 }],
  ['练习', undefined],
  ['第0题', undefined],
])('the label "%s" means %j', (label, number) => expect(parseQuestionNumber(label)).toEqual(number))

const paper = `【第 1 页】
1. 计算 3+4
2.（6分）已知 a=1 〔图：三角形〕
（1）求 a+b 的值
（2）求 b 的值 [学生手写] b=2
3. 下一题`

test.each([
  [paper, '第2题', '已知 a=1 （1）求 a+b 的值 （2）求 b 的值'],
  [paper, '第2题(2)', '求 b 的值'],
  [paper, '第9题', undefined],
  ['（1）第一问内容\n接着写\n（2）第二问', '第1题', '第一问内容 接着写'],
  ['① 甲的内容 ② 乙的内容 【第 2 页】', '第2题', '乙的内容'],
  ['1. 对', '1', undefined],
  [`1. ${'长'.repeat(121)}`, '1', `${'长'.repeat(120)}…`],
])('the stem from %j for %s', (content, label, stem) =>
  expect(extractQuestionStem(content, label)).toBe(stem),
)

test.each([
  ['第3题(2)：求x', '第3题(2)', '求x'],
  ['3. 求x', '第4题', '3. 求x'],
  ['03. 求x', '3', '03. 求x'],
  ['（3）求x', '3', '求x'],
  ['③求x', '3', '求x'],
  ['3.', '3', '3.'],
])('"%s" under the label %s reads "%s"', (stem, label, text) =>
  expect(stripQuestionNumber(stem, label)).toBe(text),
)

const item = (question: string, questionText = '', asked = '') => ({ question, questionText, asked })

it('prefers the stored question of a wrong item', () => {
  expect(wrongItemStem(item('第2题', ' 2. 求 b '), paper)).toBe('求 b')
  expect(wrongItemStem(item('第1题'), paper)).toBe('计算 3+4')
  expect(wrongItemStem(item('第1题'), '')).toBe('')
})

test.each([
  // The mark of a repeated number belongs to the label, and the question is the second that opens with it.
  ['第1题（第 2 个）', '第1题（第 2 个）', '解方程 x+3=5'],
  ['第1题（第 3 个）', '第1题（第 3 个）', ''],
  ['第1题 解方程 x+3=5（第 2 个）', '第1题（第 2 个）', '解方程 x+3=5'],
  // A question ends where its section or its page ends.
  ['第2题', '第2题', '无理数有几个？'],
  ['', '第3题', '画出数轴'],
])('the wrong item headed "%s" with the label %s asks "%s"', (stored, label, stem) => {
  const twoParts = `【第 1 页】
一、选择
1. 计算 3+4
2. 无理数有几个？
二、解答
1. 解方程 x+3=5
3. 画出数轴
【第 2 页】
八年级数学 勾股定理与实数 单元练习`
  expect(wrongItemStem(item(label, stored), twoParts)).toBe(stem)
})

const exam = `三、阅读理解
Tom has a dog.
21. What has Tom?
A. A cat. B. A dog. [学生手写] A
22. Where is it? [批改] ✗
四、解答题
23. ${'已知'.repeat(80)}`

test.each([
  // The givens above a part and the note on the figure, but nothing of what the pupil wrote.
  [paper, '第2题(2)', '已知 a=1 〔图：三角形〕\n（1）求 a+b 的值\n（2）求 b 的值'],
  [paper, '第1题', '计算 3+4'],
  [exam, '第21题', '三、阅读理解\nTom has a dog.\n21. What has Tom?\nA. A cat. B. A dog.'],
  [exam, '第23题', '已知'.repeat(80)],
  [exam, '第9题', '短'],
  [undefined, '第1题', '短'],
])('of %j the model gets all of %s', (content, label, whole) =>
  expect(wholeQuestion(content, item(label), '短')).toBe(whole),
)

it('splits a reason at its labels', () => {
  expect(splitReasonSections('好。判定：错。错在哪儿：符号 正确答案:2')).toEqual([
    { label: '判定', body: '错。' },
    { label: '错在哪儿', body: '符号' },
    { label: '正确答案', body: '2' },
  ])
  expect(splitReasonSections('判定：错，因为没判定：')).toEqual([])
})

test.each([
  ['', '语文', '背诵内容'],
  ['背一背\n全文如下\n《静夜思》', '语文', '静夜思'],
  ['（唐）李白\n2. 望庐山瀑布①\n日照香炉生紫烟，', '语文', '望庐山瀑布'],
  ['第一场雪\n这是入冬以来，胶东半岛上第一场雪。', '语文', '第一场雪'],
  ['春\n朱自清\n盼望着，盼望着，东风来了。', '语文', '春'],
  ['唐·李白\n沁园春·长沙\n毛泽东\n独立寒秋，', '语文', '沁园春·长沙'],
  ['The Little Prince\nOnce when I was six years old I saw a picture 小王子', '英语', 'The Little Prince'],
])('of %j guesses %s, %s', (text, subject, title) =>
  expect(guessReciteSubjectTitle(text)).toEqual({ subject, title }),
)

it('titles a knowledge list', () => {
  const block =
    '<div class="kb-title" data-kb-brief-src="1"><div class="kb-title-main">a&lt;b $&amp;</div></div>'
  expect(withPreviewTitle('<html><BODY class="x"><p>1</p>', 'a<b $&')).toBe(
    `<html><BODY class="x">${block}<p>1</p>`,
  )
  expect(withPreviewTitle('<p>1</p>', 'a<b $&')).toBe(`${block}<p>1</p>`)
  expect(withPreviewTitle('<p>1</p>', ' ')).toBe('<p>1</p>')
})

it('asks the tutor', () => {
  expect(explainSelectionPrompt('数学', '周测', ' 勾股 ')).toBe(
    '帮我讲讲数学的《周测》里的「勾股」，我有点没懂。',
  )
  expect(explainSelectionPrompt('未识别', '《春》第2段', '春')).toMatch(/^帮我讲讲「《春》第2段」里的/)
  expect(explainSelectionPrompt('语文', '《春》', '春')).toMatch(/^帮我讲讲语文的《春》里的/)
  expect(explainSelectionPrompt('数学', '数学', '勾股')).toMatch(/^帮我讲讲数学作业里的/)
  const lines = wrongReflectionPrompt({
    subject: '',
    title: '周测',
    label: '第3题',
    question: ' ',
    summary: '',
  })
  expect(lines.split('\n').slice(0, 3)).toEqual([
    '《周测》里这道题（第3题），我先自己总结了一下：',
    '（我还没想清楚为什么错）',
    '',
  ])
})

test('the log tells what the pupil said about a mistake, without what the tutor is to do', () => {
  const about = { subject: '数学', title: '周测', label: '第3题', question: '求 $x$（x>0） · 两问' }
  const asked = wrongReflectionPrompt({ ...about, summary: '看错了\n\n没验算' })
  expect(ownWords(asked)).toBe('我总结了第3题的错因：「看错了\n\n没验算」')
  expect(ownWords('为什么错？')).toBe('为什么错？')
})

/*
 * Checks the helpers that take apart and phrase the texts around homework: sorting lines into
 * kinds, splitting reasons at labels, guessing titles and wording questions to the tutor. They are
 * called with plain strings and share no state. The last test sends the output of
 * `wrongReflectionPrompt` through `ownWords`, so the wording of the one and the parsing of the
 * other must change together.
 */
import { expect, it, test } from 'vitest'
import { ownWords } from '../../common/assignment/reflection'
import { countLineKinds, isOptionLine, parseHomeworkLines, stripHeadingMarks } from './homeworkLines'
import { withPreviewTitle } from './previewTitle'
import { splitReasonSections } from './reasonSections'
import { guessReciteSubjectTitle } from './reciteTitle'
import { explainSelectionPrompt, wrongReflectionPrompt } from './tutorQuestions'

// A number alone makes no question: 3.14 and 2024. stay text. A page mark must fill its line, and
// bold or heading marks don't hide what follows them.
test.each([
  ['【 第 ３ 页 】', 'page'],
  ['【第3页】 续', 'text'],
  ['第3题 计算', 'section'],
  ['（一）选择', 'section'],
  ['三、解答题', 'section'],
  ['(1) 求 x', 'question'],
  ['12、求 y', 'question'],
  ['( B )2. He is ____ than me.', 'question'],
  ['3.14 是近似值', 'text'],
  ['2024. 年', 'text'],
  ['A. 3', 'text'],
  ['**一、口算**', 'section'],
  ['## **二、计算题**', 'section'],
  ['**1.** 36×4=', 'question'],
  ['**（2）** 2*3*4', 'question'],
])('the line "%s" is of the kind %s', (line, kind) => expect(parseHomeworkLines(line)[0]?.kind).toBe(kind))

it('reads homework into lines', () => {
  // The first line holds only a zero-width space and a blank, so it is dropped; a lone \r ends a
  // line too.
  const lines = parseHomeworkLines('\u200b \r\n【第 ３ 页】\r1. 求\u200bx\n\n')
  expect(lines).toEqual([
    { kind: 'page', text: '第 ３ 页' },
    { kind: 'question', text: '1. 求x' },
  ])
  expect(countLineKinds(lines)).toEqual({ page: 1, section: 0, question: 1, text: 0 })
  // Paired bold marks go, single asterisks stay as times signs.
  expect(parseHomeworkLines('**3.** 2*3*4 和 **5**')[0]).toEqual({ kind: 'question', text: '3. 2*3*4 和 5' })
  expect(parseHomeworkLines(undefined)).toEqual([])
  expect(['A. 3', 'Ｂ）4', 'E. 3', 'a. 3'].map(isOptionLine)).toEqual([true, true, false, false])
  expect(stripHeadingMarks('## 一、\n #题\n####### 七')).toBe('一、\n #题\n####### 七')
})

it('splits a reason at its labels', () => {
  expect(splitReasonSections('好。判定：错。错在哪儿：符号 正确答案:2')).toEqual([
    { label: '判定', body: '错。' },
    { label: '错在哪儿', body: '符号' },
    { label: '正确答案', body: '2' },
  ])
  // The label inside the sentence doesn't split it, and no sections come back.
  expect(splitReasonSections('判定：错，因为没判定：')).toEqual([])
})

// Authors, page marks and lesson numbers are no part of a title, but 第一场雪 keeps its 第一, which
// numbers no lesson.
test.each([
  ['静夜思 李白\n床前明月光，疑是地上霜。', '语文', '静夜思'],
  ['【第 1 页】\n（唐）李白\n2. 望庐山瀑布\n日照香炉生紫烟，', '语文', '望庐山瀑布'],
  ['第13课 桂花雨\n小时候，我最喜欢桂花。', '语文', '桂花雨'],
  ['第一场雪\n这是入冬以来，胶东半岛上第一场雪。', '语文', '第一场雪'],
  ['课文《伯牙鼓琴》\n伯牙鼓琴，锺子期听之。', '语文', '伯牙鼓琴'],
  ['雷锋叔叔，你在哪里\n沿着长长的小溪，\n寻找雷锋的足迹。', '语文', '雷锋叔叔，你在哪里'],
  ['赠汪伦 李白乘舟将欲行，忽闻岸上踏歌声。桃花潭水深千尺，不及汪伦送我情。', '语文', '赠汪伦'],
  ['Unit 4 What can you do?\nI can sing. I can dance.', '英语', 'Unit 4 What can you do?'],
  ['3.14×2=6.28\n3.14×3=9.42', '数学', '3.14×2=6.28'],
])('of %j guesses %s, %s', (text, subject, title) =>
  expect(guessReciteSubjectTitle(text)).toEqual({ subject, title }),
)

it('titles a knowledge list', () => {
  // The title is escaped, and its `$&` must come out literally: as a pattern in a replacement
  // string it would insert the matched text.
  const block =
    '<div class="kb-title" data-kb-brief-src="1"><div class="kb-title-main">a&lt;b $&amp;</div></div>'
  expect(withPreviewTitle('<html><BODY class="x"><p>1</p>', 'a<b $&')).toBe(
    `<html><BODY class="x">${block}<p>1</p>`,
  )
  // Without a body tag the block goes to the front.
  expect(withPreviewTitle('<p>1</p>', 'a<b $&')).toBe(`${block}<p>1</p>`)
  expect(withPreviewTitle('<p>1</p>', ' ')).toBe('<p>1</p>')
})

it('asks the tutor', () => {
  expect(explainSelectionPrompt('数学', '周测', ' 勾股 ')).toBe(
    '帮我讲讲数学的《周测》里的「勾股」，我有点没懂。',
  )
  // An unrecognised subject is left out, and a title that has its own 《》 gets no second pair
  // around it.
  expect(explainSelectionPrompt('未识别', '《春》第2段', '春')).toMatch(/^帮我讲讲「《春》第2段」里的/)
  expect(explainSelectionPrompt('语文', '《春》', '春')).toMatch(/^帮我讲讲语文的《春》里的/)
  // A title that only repeats the subject gives way to 数学作业.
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
  // The brackets and the dot in the question must not be taken for the end of the label or the
  // summary.
  const about = { subject: '数学', title: '周测', label: '第3题', question: '求 $x$（x>0） · 两问' }
  const asked = wrongReflectionPrompt({ ...about, summary: '看错了\n\n没验算' })
  expect(ownWords(asked)).toBe('我总结了第3题的错因：「看错了\n\n没验算」')
  // This label ends in brackets of its own, which have to survive inside those of the prompt.
  const part = wrongReflectionPrompt({ ...about, label: '第3题（1）', question: '', summary: '急' })
  expect(ownWords(part)).toBe('我总结了第3题（1）的错因：「急」')
  expect(ownWords('为什么错？')).toBe('为什么错？')
})

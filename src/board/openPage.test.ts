/*
 * Checks what openPage tells of a tab, as label, hint and text joined into one string. The
 * fixtures give one paper with every part filled in, and open() stands between them and openPage,
 * answering the question of what the pupil chose from a plain object. The tests then vary the
 * choices, the stored record and the question asked. Two of them build reports longer than the
 * budget of openPage, to see which sections are kept.
 */
import { expect, it } from 'vitest'
import type { Assignment, HomeworkMarkQuestion } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { makeAssignment } from '../assignment/records'
import { OPEN_QUESTION } from '../marking/onQuestions'
import type { TabKey } from '../pane/boardHost'
import { openPage } from './openPage'

/**
 * The first question has options and names the right one by its text; the second has two blanks,
 * whose answers stand in one attribute parted by "|". The table below expects the options lettered
 * and the two answers as 13、34.
 */
const QUIZ = `<section id="quiz"><div class="quiz-group" data-title="第一组">
  <div class="q" data-answer="斜边"><p class="q-text">最长的边是哪条？</p>
    <div class="q-opts"><label>直角边</label><label>斜边</label></div>
    <div class="q-explain">解析：大角对大边。</div></div>
  <div class="q" data-answer="13|34"><p class="q-text">对角线长____，周长是____。</p></div>
</div></section>`
const CARDS =
  '<section id="flashcards"><div class="fc-card"><div class="fc-front">什么是斜边</div><div class="fc-back">直角对的边</div></div></section>'

/**
 * Without more, a question has no answers, which the marking page tells as 未作答. The given fields
 * are spread last, so they win over each default.
 */
const question = (no: number, more: Partial<HomeworkMarkQuestion>): HomeworkMarkQuestion => ({
  id: `q${no}`,
  page: 0,
  no,
  points: [],
  answers: [],
  finish: true,
  ...more,
})

/**
 * Holds a report as well as quick marks, so that the lesson tab can show either one. The three
 * marked questions are one right, one wrong with a reason, and one not answered.
 */
const paper: Partial<Assignment> = {
  type: 'paper',
  title: '勾股定理',
  images: { before: ['1.jpg'], after: ['2.jpg'] },
  board: {
    knowledgeMap: '- 勾股定理\n  - 求斜边\n    - 先平方\n  - 求直角边',
    previewBrief: '<h2>公式</h2><p>平方和</p>',
    practiceMapFlash: CARDS,
    practiceMapQuiz: QUIZ,
    lectureReport: '<h2>第 2 题</h2><p>看错了单位</p>',
    lectureNav: [
      { no: 1, label: '', verdict: 'ok', heading: '第 1 题' },
      { no: 2, label: '', verdict: 'bad', heading: '第 2 题' },
    ],
  },
  homeworkMark: {
    pages: [{ source: '2.jpg' }],
    at: 1,
    questions: [
      question(1, { answers: [{ correct: true, points: [] }], solution: '略' }),
      question(2, {
        answers: [{ correct: false, points: [] }],
        solution: '25 减 9',
        aiReview: { at: 1, model: 'm', blocks: [false], wrongAt: ['忘了开平方'] },
      }),
      question(3, {}),
    ],
  },
}

/**
 * Fields of known replace those of the assignment whole: a test that gives its own board loses the
 * map, the cards and the report of paper.
 */
const open = (
  tab: TabKey,
  chosen: Record<string, unknown> = {},
  known = paper,
  wrongItems: WrongItem[] = [],
  question?: string,
) => {
  const assignment = { ...makeAssignment('2026-03-05', { type: 'paper' }), ...known } as Assignment
  // Keys of chosen have to be the very names that openPage asks for, such as 'knowledge' or
  // 'report-question'. A misspelt one silently yields the default.
  const read = <T>(name: string, first: T) => (chosen[name] as T | undefined) ?? first
  // An empty page comes back without a hint, hence the default.
  const {
    label,
    text,
    hint = '',
  } = openPage(tab, { assignment, features: {}, wrongItems, chosen: read }, question)
  return [label, hint, text].filter(Boolean).join('\n')
}

// Each part is looked for on its own in the joined string, so a row says nothing about the order
// of its parts. Line breaks inside a part do count, as they check the indentation too.
it.each<[string, TabKey, Record<string, string>, string[]]>([
  [
    'the map with its levels',
    'map',
    {},
    [
      '知识大纲 · 思维导图',
      '单数的分支（一、三、五……）在左边',
      '\n- 勾股定理\n  - 求斜边\n    - 先平方\n  - 求直角边',
    ],
  ],
  ['the list', 'map', { knowledge: 'preview' }, ['知识清单', '公式', '平方和']],
  [
    'the cards',
    'map',
    { knowledge: 'practice' },
    ['闪卡速记', '第 1 张 正面：什么是斜边\n   背面：直角对的边'],
  ],
  [
    'the exercises with their answers',
    'map',
    { knowledge: 'practice', practice: 'quiz' },
    [
      '自测练习',
      '1. 最长的边是哪条？\n   A. 直角边\n   B. 斜边\n   标准答案：斜边',
      '2. 对角线',
      '标准答案：13、34',
    ],
  ],
  ['the report', 'lesson', {}, ['作后检查\n', '第 1 题 ✓ 正确；第 2 题 ✗ 错误', '看错了单位']],
  [
    'the verdicts',
    'lesson',
    { lesson: 'mark' },
    ['卷面快批', '1. ✓ 正确\n2. ✗ 错误\n   错在：忘了开平方\n   解题过程：25 减 9\n3. 未作答'],
  ],
  ['what was handed in', 'submit', {}, ['作答照片 1 张', '还没有确认完成']],
])('tells of %s', (_, tab, chosen, parts) => {
  for (const part of parts) expect(open(tab, chosen)).toContain(part)
})

// The opened question is kept together with the marking that it belongs to. The first half passes
// the same mark object as the assignment has, the second a changed copy, and number 2 must then no
// longer be told as open.
it('tells which of the marked questions is open, also after another marking', () => {
  const mark = paper.homeworkMark!
  const page = open('lesson', { lesson: 'mark', [OPEN_QUESTION]: { mark, by: new Map([[2, true]]) } })
  expect(page).toContain(
    '他刚点开的是序号 2 这一题，说"这题""这道题"就是问它：\n2. ✗ 错误\n   错在：忘了开平方',
  )
  // Numbers of another marking mean other questions.
  const gone = { mark: { ...mark, at: 0, questions: [] }, by: new Map([[2, true]]) }
  expect(open('lesson', { lesson: 'mark', [OPEN_QUESTION]: gone })).not.toContain('点开')
})

// Thirty sections of more than 400 characters make over 12,000, twice the budget of 6000, so
// something has to be left out. The first expectation makes sure that section 23 is among it when
// nothing was pressed; otherwise the second would prove nothing.
it('brings the question of the report that was pressed, however long the report is', () => {
  const heading = (no: number) => `第 ${no} 题`
  const report = Array.from(
    { length: 30 },
    (_, at) => `<h2>${heading(at + 1)}</h2><p>错因${at + 1}。${'讲解'.repeat(200)}</p>`,
  )
  // The headings must equal those in the report, because openPage passes the heading of the
  // pressed item on as what to look for.
  const nav = report.map((_, at) => ({
    no: at + 1,
    label: '',
    verdict: 'bad' as const,
    heading: heading(at + 1),
  }))
  const known = { ...paper, board: { lectureReport: report.join(''), lectureNav: nav } }
  const ask = (chosen: object) => open('lesson', { ...chosen }, known, [], '这题为什么错了')
  expect(ask({})).not.toContain('错因23。')
  const page = ask({ 'report-question': nav[22] })
  expect(page).toContain('他刚点开的是第 23 题')
  expect(page).toContain('错因23。')
})

// An empty list has several meanings, and each needs its own sentence: checked and flawless, not
// yet checked, a type without wrong items, or a check that stopped halfway.
it('tells of the mistakes as they are listed, and never that there are none', () => {
  const copy = { type: 'copy', copyErrors: ['「歌」写成「哥」', '少了一行'] }
  expect(open('weak', {}, copy)).toContain('第 1 处：「歌」写成「哥」\n第 2 处：少了一行')
  const board = { lectureReport: '<h2>第 1 页 · 抄写检查</h2><p>没有发现漏抄</p><ul data-copy-errors></ul>' }
  expect(open('weak', {}, { type: 'copy', board })).toContain('检查过了，没有发现抄写错误')
  expect(open('weak', {}, { type: 'copy' })).toContain('还没有列出抄写错误')
  expect(open('weak', {}, { type: 'recite' })).toMatch(/这次背诵还没有留下记录。\n这一类作业不收错题/)
  const item = { question: '第2题', reason: '忘了开平方' } as WrongItem
  expect(open('weak', {}, paper, [item])).toContain('1. 第2题\n   错因：忘了开平方')
  // One photo was handed in but lecturePhotos is empty, which makes this report a partial one.
  const half = { ...paper, board: { lectureReport: '<h2>第 1 题</h2>', lecturePhotos: [] } }
  expect(open('lesson', {}, half)).toContain('这次检查没有做完')
  expect(open('weak', {}, half)).toContain('作答还没有检查完')
  // Before the answers are there, quick marking can't be open.
  const unanswered = { type: 'paper', images: { before: [], after: [] } }
  expect(open('lesson', { lesson: 'mark' }, unanswered)).toContain('作后检查\n（这一页现在还是空的。）')
})

// 第3题 exists three times here, so the number alone can't decide; the part named in the question
// has to. Nine sections of over 1250 characters each exceed the budget, so a wrong choice would
// show in what is missing.
it('brings what a long report says of the question that is meant, where each part of the paper begins at 1', () => {
  const parts = ['一、填空题', '二、判断题', '三、计算题']
  const content = parts.map((part) => `${part}\n1. 甲\n2. 乙\n3. 丙`).join('\n')
  const told = parts.flatMap((part) =>
    [1, 2, 3].map(
      (no) => `<h2>第${part[0]}题(${no})</h2><p>答案${part[0]}${no}${'先看条件。'.repeat(250)}</p>`,
    ),
  )
  const long = { ...paper, content, board: { lectureReport: told.join('') } }
  // Takes the two characters after 答案, the part and the number: 答案三2 is the second question of the
  // third part.
  const answers = (asked: string) => open('lesson', {}, long, [], asked).match(/答案../g)
  expect(answers('计算题第二问')).toContain('答案三2')
  expect(answers('填空题第3题怎么做')).toContain('答案一3')
  expect(answers('填空题第3题怎么做')).not.toContain('答案三1')
})

/*
 * These tests put deliberately outdated rows into the table files, run one repair and compare the
 * rows afterwards. A repair takes assignments and wrong items together: the report kept with an
 * assignment supplies names, questions and diagnoses for the items that point to it. The number it
 * answers counts the changed rows, so several tests run the repair again and expect zero. The last
 * test makes a table unusable and expects the same quiet zeros instead of an error.
 */
import { expect, test, vi } from 'vitest'
import type { LectureNavItem } from '../../common/records/assignment'
import { getAssignment, patchAssignment } from './assignments'
import { assignment, freshDataRoot, wrongItem } from './fixtures'
import {
  backfillAsked,
  backfillLectureLabels,
  backfillWrongItemIds,
  realignWrongItems,
  renewDiagnoses,
} from './repairs'
import { loadWrongItems } from './wrongItems'

const root = freshDataRoot()

test('only empty lists get their wrong items back', async () => {
  // No table file has been put yet, so no wrong item is found and the repair answers before it
  // touches the assignments.
  expect(await backfillWrongItemIds()).toBe(0)
  root.put('assignments/index.json', [
    assignment('a1'),
    assignment('a2', { wrongItemIds: ['w3'] }),
    assignment('a3'),
  ])
  // w4 belongs to a2 but is missing from its list. It must stay missing, because a2 still lists w3
  // and somebody may have taken w4 off.
  root.put('wrongbook/index.json', [
    wrongItem('w1'),
    wrongItem('w2', { createdAt: 2 }),
    ...['w3', 'w4'].map((id) => wrongItem(id, { assignmentId: 'a2' })),
  ])
  expect(await backfillWrongItemIds()).toBe(1)
  // The ids come in the order of loadWrongItems, newest first: w2 with createdAt 2 stands before
  // w1. No item points to a3, so its list stays empty.
  expect(['a1', 'a2', 'a3'].map((id) => getAssignment(id)!.wrongItemIds)).toEqual([['w2', 'w1'], ['w3'], []])
  expect(await backfillWrongItemIds()).toBe(0)
})

test('mistakes that stayed behind come to the day of their homework', async () => {
  // a2 has neither date nor subject, so there is nothing to bring its mistakes to.
  root.put('assignments/index.json', [
    assignment('a1', { date: '2026-11-09', subject: '物理' }),
    { id: 'a2' },
  ])
  const others = ['a2', 'gone'].map((assignmentId) => wrongItem(assignmentId, { assignmentId }))
  // An item with an ownSubject follows its homework to the new day but keeps its subject.
  const own = { subject: '英语', ownSubject: '英语' }
  root.put('wrongbook/index.json', [wrongItem('w1'), wrongItem('w2', own), ...others])
  expect(await realignWrongItems()).toBe(2)
  expect(loadWrongItems()).toEqual([
    wrongItem('w1', { date: '2026-11-09', subject: '物理' }),
    wrongItem('w2', { date: '2026-11-09', ...own }),
    ...others,
  ])
  expect(await realignWrongItems()).toBe(0)
})

const report = `
<h2 data-verdict="bad">第 1 题(1)：通分</h2><p>错在哪儿：没有通分</p>
<h2 data-verdict="ok">第2题：约分</h2><p>判定：正确</p>`

test('questions get the names that the headings of their report give', async () => {
  // One item without a label is enough to have the whole navigation parsed from the report again.
  const old = [{ no: 11, label: '', verdict: 'bad', heading: '' }] as LectureNavItem[]
  // This name differs from the 第2题 style of headings, but a navigation whose items all have labels
  // is left alone.
  const named = [{ no: 1, label: '第一题', verdict: 'ok', heading: '' }] as LectureNavItem[]
  root.put('assignments/index.json', [
    assignment('a1', { board: { summary: '小结', lectureReport: report, lectureNav: old } }),
    assignment('a2', { board: { lectureReport: report, lectureNav: named } }),
    assignment('a3', { board: { lectureReport: '<p>没有题目</p>' } }),
  ])
  // Both names differ from what their headings give, so the report of a1 is read for the book too.
  // Only the heading of w1 occurs in it, so w2 keeps its name.
  root.put('wrongbook/index.json', [
    wrongItem('w1', { question: '第11题', questionText: '第 1 题(1)：通分' }),
    wrongItem('w2', { question: '第12题', questionText: '别的标题' }),
  ])
  // The report of a3 has no questions and yields an empty navigation, which is not stored or
  // counted.
  expect(await backfillLectureLabels()).toEqual({ nav: 1, wrong: 1 })
  // The repair hands over only report and navigation. The summary has to survive, so the board is
  // merged and not replaced.
  expect(getAssignment('a1')!.board).toMatchObject({
    summary: '小结',
    lectureReport: report,
    lectureNav: [{ label: '第1题(1)' }, { label: '第2题' }],
  })
  expect(getAssignment('a2')!.board!.lectureNav).toEqual(named)
  expect(loadWrongItems().map(({ question }) => question)).toEqual(['第1题(1)', '第12题'])
  expect(await backfillLectureLabels()).toEqual({ nav: 0, wrong: 0 })
})

test('older items learn from their report what their question asks', async () => {
  const asks = `<h2 data-verdict="bad">第 1 题</h2><p>这道题在问什么：2.4 加 1.6 是多少</p><p>解题思路：对齐</p>`
  root.put('assignments/index.json', [assignment('a1', { board: { lectureReport: asks } })])
  root.put('wrongbook/index.json', [
    wrongItem('w1', { questionText: '第 1 题' }),
    wrongItem('w2', { questionText: '第 9 题' }),
    wrongItem('w3', { assignmentId: 'gone' }),
  ])
  // Items without a matching heading or assignment count as well: they get an empty text, which is
  // no longer undefined and keeps the next start from searching for them again.
  expect(await backfillAsked()).toBe(3)
  expect(loadWrongItems().map(({ asked }) => asked)).toEqual(['2.4 加 1.6 是多少', '', ''])
  expect(await backfillAsked()).toBe(0)
})

test('points and causes that lost their numbers get the names that new ones have', async () => {
  const wrong = (no: number, reason: string, diagnosis: string) =>
    `<h2 data-verdict="bad">第 ${no} 题</h2><p>可能的原因：${reason}</p>\n<p>知识点诊断：${diagnosis}</p>\n`
  // Two sections are headed 第 3 题, so the heading alone can't tell which belongs to an item. The
  // stored reason has to occur in the section too.
  const report = [
    wrong(1, '忘了进位', '知识点=100 以内的进位加法｜错因=漏乘 $k$'),
    wrong(2, '看错', '知识点=口算 560 ÷ 7'),
    // The pupil took this one off the book, and not the one of another page with its number.
    wrong(3, '急', '知识点=1000 以内的减法'),
    `<h2 data-verdict="bad">第 4 题</h2><p>可能的原因：没背熟</p>`,
    wrong(3, '少借位', '知识点=$5-3$ 的意义'),
  ]
  root.put('assignments/index.json', [
    assignment('a1', { board: { lectureReport: report.join('') } }),
    assignment('a2', { board: { lectureReport: wrong(1, '急', '知识点=通分') } }),
  ])
  // What was stored before: the 100 is gone from the point and the formula k from the cause.
  const cut = { kp: ['以内的进位加法'], combo: '', step: '', cause: '漏乘', ver: 1 }
  const old = { knowledgePoint: '以内的进位加法', diagnosis: cut }
  root.put('wrongbook/index.json', [
    wrongItem('w1', { ...old, questionText: '第 1 题', reason: '忘了进位', state: 'mastered' }),
    wrongItem('w2', { ...old, questionText: '第 2 题', reason: '看错' }),
    // Of a page that could not be marked again.
    wrongItem('w3', { ...old, questionText: '第 2 题', reason: '少写单位' }),
    wrongItem('w4', { ...old, questionText: '第 1 题', reason: '急', assignmentId: 'a2' }),
    wrongItem('w5', { ...old, questionText: '第 3 题', reason: '少借位' }),
    // From before there were diagnoses.
    {
      ...wrongItem('w6', { questionText: '第 4 题', reason: '没背熟', knowledgePoint: '口诀' }),
      diagnosis: undefined,
    },
  ])
  // w1, w2, w4 and w5 change. The section headed like w3 doesn't contain its reason, and w6 has no
  // diagnosis to renew.
  expect(await renewDiagnoses()).toBe(4)
  const [first, ...others] = loadWrongItems()
  expect(first).toMatchObject({
    state: 'mastered',
    knowledgePoint: '100 以内的进位加法',
    diagnosis: { ...cut, kp: ['100 以内的进位加法'], cause: '漏乘 k' },
  })
  expect(others.map(({ knowledgePoint }) => knowledgePoint)).toEqual([
    '口算 560 ÷ 7',
    '以内的进位加法',
    '通分',
    '5-3 的意义',
    '口诀',
  ])
  // Written by the application itself, it isn't read whole to tell that.
  await patchAssignment('a2', { board: { lectureReport: wrong(1, '急', '知识点=1919 年五四运动') } })
  // The report of a1 still holds long numbers and is read again, but its diagnoses come out equal,
  // so only w4 counts.
  expect(await renewDiagnoses()).toBe(1)
  expect(loadWrongItems()[3]!.knowledgePoint).toBe('1919 年五四运动')
})

test('a repair that cannot write leaves the start-up alone', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A file below index.json turns that path into a folder, which can't be used as the table's
  // file.
  root.put('assignments/index.json/locked', '')
  // Without an item in the book, the first repair would answer 0 before it reached the
  // assignments.
  root.put('wrongbook/index.json', [wrongItem('w1')])
  expect(await backfillWrongItemIds()).toBe(0)
  expect(await backfillLectureLabels()).toEqual({ nav: 0, wrong: 0 })
  expect(await renewDiagnoses()).toBe(0)
})

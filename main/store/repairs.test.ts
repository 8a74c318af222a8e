import { expect, test, vi } from 'vitest'
import type { LectureNavItem } from '../../common/records/assignment'
import { getAssignment } from './assignments'
import { assignment, freshDataRoot, wrongItem } from './fixtures'
import { backfillAsked, backfillLectureLabels, backfillWrongItemIds, realignWrongItems } from './repairs'
import { loadWrongItems } from './wrongItems'

const root = freshDataRoot()

test('only empty lists get their wrong items back', async () => {
  expect(await backfillWrongItemIds()).toBe(0)
  root.put('assignments/index.json', [
    assignment('a1'),
    assignment('a2', { wrongItemIds: ['w3'] }),
    assignment('a3'),
  ])
  root.put('wrongbook/index.json', [
    wrongItem('w1'),
    wrongItem('w2', { createdAt: 2 }),
    ...['w3', 'w4'].map((id) => wrongItem(id, { assignmentId: 'a2' })),
  ])
  expect(await backfillWrongItemIds()).toBe(1)
  expect(['a1', 'a2', 'a3'].map((id) => getAssignment(id)!.wrongItemIds)).toEqual([['w2', 'w1'], ['w3'], []])
  expect(await backfillWrongItemIds()).toBe(0)
})

test('mistakes that stayed behind come to the day of their homework', async () => {
  root.put('assignments/index.json', [
    assignment('a1', { date: '2026-11-09', subject: '物理' }),
    { id: 'a2' },
  ])
  const others = ['a2', 'gone'].map((assignmentId) => wrongItem(assignmentId, { assignmentId }))
  root.put('wrongbook/index.json', [wrongItem('w1'), ...others])
  expect(await realignWrongItems()).toBe(1)
  expect(loadWrongItems()).toEqual([wrongItem('w1', { date: '2026-11-09', subject: '物理' }), ...others])
  expect(await realignWrongItems()).toBe(0)
})

const report = `
<h2 data-verdict="bad">第 1 题(1)：通分</h2><p>错在哪儿：没有通分</p>
<h2 data-verdict="ok">第2题：约分</h2><p>判定：正确</p>`

test('questions get the names that the headings of their report give', async () => {
  const old = [{ no: 11, label: '', verdict: 'bad', heading: '' }] as LectureNavItem[]
  const named = [{ no: 1, label: '第一题', verdict: 'ok', heading: '' }] as LectureNavItem[]
  root.put('assignments/index.json', [
    assignment('a1', { board: { summary: '小结', lectureReport: report, lectureNav: old } }),
    assignment('a2', { board: { lectureReport: report, lectureNav: named } }),
    assignment('a3', { board: { lectureReport: '<p>没有题目</p>' } }),
  ])
  root.put('wrongbook/index.json', [
    wrongItem('w1', { question: '第11题', questionText: '第 1 题(1)：通分' }),
    wrongItem('w2', { question: '第12题', questionText: '别的标题' }),
  ])
  expect(await backfillLectureLabels()).toEqual({ nav: 1, wrong: 1 })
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
  expect(await backfillAsked()).toBe(3)
  expect(loadWrongItems().map(({ asked }) => asked)).toEqual(['2.4 加 1.6 是多少', '', ''])
  expect(await backfillAsked()).toBe(0)
})

test('a repair that cannot write leaves the start-up alone', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  root.put('assignments/index.json/locked', '')
  root.put('wrongbook/index.json', [wrongItem('w1')])
  expect(await backfillWrongItemIds()).toBe(0)
  expect(await backfillLectureLabels()).toEqual({ nav: 0, wrong: 0 })
})

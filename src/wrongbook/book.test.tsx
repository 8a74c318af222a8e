/*
 * Checks the filter and the chart geometry as plain functions, and the book as a rendered page
 * over a fake bridge. The page tests fill the bridge, read the items into the shared store and
 * only then render, which `open` does in that order. Elements are found by their `data-act` marks.
 * Stores and local storage outlive a single test, so the hooks, and some tests themselves, put
 * them back.
 */
import { act, cleanup, fireEvent, render, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, test } from 'vitest'
import type { Assignment, AssignmentBrief } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import type { WrongItem } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { addDays, mondayOf } from '../../common/time/days'
import type { VeskoAPI } from '../../common/bridge/tables'
import type { WeekBucket } from '../assignment/wrongStats'
import { fakeBridge } from '../bridge'
import { openWrongBook, switchModule } from '../window/navigation'
import { useOverlays } from '../window/overlays'
import { applySettings } from '../window/settings'
import { trendBars, trendLabels } from './charts/trend'
import { filterWrongItems, type WrongFilter } from './filter'
import { useItemActions } from './itemActions'
import { refreshWrongItems, useWrongBook } from './items'
import { WrongBookPage } from './WrongBookPage'

/**
 * Makes a numbered question that is open and belongs to homework `a1`. `createdAt` follows the
 * number, so of several on one day the highest counts as the newest. The cast allows members to be
 * left out.
 */
const item = (n: number, more: Partial<WrongItem> = {}) =>
  ({
    id: `w${n}`,
    assignmentId: 'a1',
    subject: '数学',
    question: `第${n}题`,
    questionText: `第 ${n} 题`,
    reason: '',
    knowledgePoint: '',
    date: '2026-03-05',
    state: 'open',
    createdAt: n,
    ...more,
  }) as WrongItem

/**
 * Sets no limit; each row of the table below adds only the one it is about.
 */
const ALL: WrongFilter = { state: '', subject: '', assignmentId: '', from: '', to: '', query: '' }

// Found ids are listed in order. Without a limit that is 2 1 3 4: 2 and 1 share a day and the
// later made comes first, 3 is four days older, and 4 has no day and goes last although its
// `createdAt` is the highest.
test.each<[string, Partial<WrongFilter>, string]>([
  ['everything, newest first', {}, '2 1 3 4'],
  ['what is neither mastered nor ignored', { state: 'open' }, '1 4'],
  ['items without a subject', { subject: '未分类' }, '4'],
  ['both days of a range', { from: '2026-03-05', to: '2026-03-06' }, '2 1'],
  ['no item without a day', { from: '2020-01-01' }, '2 1 3'],
  ['words of the question itself', { query: ' 吸管 ' }, '1'],
  ['words in any case', { query: 'ABC' }, '3'],
])('filters %s', (_, filter, found) => {
  // Item 4 has a subject of one space, which has to count as none, and is the one without a day.
  const items = [
    item(1, { createdAt: 1 }),
    item(2, { createdAt: 2, state: 'mastered', date: '2026-03-05' }),
    item(3, { state: 'ignored', date: '2026-03-01', reason: 'abc 混淆' }),
    item(4, { subject: ' ', date: '' }),
  ]
  // Only the first question has a stem, and 吸管 stands nowhere else in the items, so that row
  // proves that the stem is searched. The spaces around the word in the table must not matter.
  const stem = ({ id }: WrongItem) => (id === 'w1' ? '一根吸管' : '')
  const shown = filterWrongItems(items, { ...ALL, ...filter }, stem)
  expect(shown.map(({ id }) => id.slice(1)).join(' ')).toBe(found)
})

it('draws the weeks to scale, and their labels apart', () => {
  // `trendBars` needs only the numbers here, hence the cast.
  const week = (total: number, mastered: number) => ({ total, mastered, label: `${total}` }) as WeekBucket
  // Three weeks get slots of 80 each, with 1 left free on either side of a bar: 1 to 79, 81 to
  // 159, 161 to 239.
  expect(trendBars([week(8, 2), week(0, 0), week(100, 0)]).map(({ x, w }) => [x, w])).toEqual([
    [1, 78],
    [81, 78],
    [161, 78],
  ])
  const [some, none, most] = trendBars([week(8, 2), week(0, 0), week(100, 0)])
  // The fullest week, with 100, reaches the whole height of 42. The one with 8 gets 8 / 100 of
  // that, 3.36, shared between its open and mastered parts, and an empty week gets no bar.
  expect([some!.open + some!.mastered, none!.open, most!.open]).toEqual([(8 / 100) * 42, 0, 42])
  // Labels that give way come back empty, and the filter drops them, so what remains are those
  // that are drawn.
  const shown = (count: number, to = '') =>
    trendLabels(Array.from({ length: count }, (_, at) => ({ label: `${at}${to}` }))).filter(Boolean)
  // Six short labels all fit. From seven on only three remain, with the first and the last among
  // them.
  expect([shown(6).length, shown(7), shown(10), shown(12)]).toEqual([
    6,
    ['0', '3', '6'],
    ['0', '4', '9'],
    ['0', '4', '11'],
  ])
  // Longer labels need more room: of eleven just the two ends are left.
  expect(shown(11, '–9')).toEqual(['0–9', '10–9'])
})

/**
 * The numbered lines of the content supply the stems: question 1 gets the one with 吸管, which its
 * own `questionText` doesn't contain.
 */
const BRIEF = {
  id: 'a1',
  subject: '数学',
  type: 'paper',
  title: '周测',
  content: '1. 一根吸管有多长\n2. 画图\n3. 求面积',
  images: { before: [], after: [] },
} satisfies AssignmentBrief

/**
 * Gives the first match. The type hides that there may be none, so a wrong name fails where the
 * element is used.
 */
const $ = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!
const count = (name: string) => document.querySelectorAll(`[data-act="${name}"]`).length
const press = (name: string) => fireEvent.click($(name))
/**
 * Gives the text of the chosen one of a group, whether it is marked as a checked choice or as a
 * pressed button, and undefined if none is.
 */
const pressed = (name: string) =>
  [...document.querySelectorAll(`[data-act="${name}"]`)].find(
    (one) => one.getAttribute('aria-checked') === 'true' || one.getAttribute('aria-pressed') === 'true',
  )?.textContent

/**
 * `more` is spread last and can replace the two default answers of the bridge. Rendering inside an
 * awaited `act` lets the homework arrive before the test goes on.
 */
async function open(items: WrongItem[], more: Partial<VeskoAPI> = {}) {
  fakeBridge({ listWrongItems: async () => items, listAssignmentBriefs: async () => [BRIEF], ...more })
  await refreshWrongItems()
  await act(async () => void render(<WrongBookPage />))
}

// The folding of the charts is remembered beyond one page, and an earlier test may have left a
// homework in focus; both would change how the next book opens.
beforeEach(() => {
  localStorage.clear()
  useOverlays.setState({ list: [] })
  switchModule('wrong')
})
// The page is taken down first, while its bridge is still there.
afterEach(() => {
  cleanup()
  fakeBridge(null)
})

// 41 questions make three pages of 20, 20 and 1, so two steps forward lead to the single last one.
it('pages a long list, and begins anew with every other filter', async () => {
  await open(Array.from({ length: 41 }, (_, n) => item(n + 1)))
  press('wb-next')
  press('wb-next')
  // Rows may follow a moment after the change of page, hence the wait.
  await waitFor(() => expect(count('wb-item')).toBe(1))
  expect($('wb-range').textContent).toBe('第 41–41 条，共 41 条')
  fireEvent.change($('wb-search'), { target: { value: '第' } })
  // Every question matches 第, so there are still three pages and only the jump back to the first
  // is seen.
  expect($('wb-page').textContent).toBe('第 1 / 3 页')
  fireEvent.change($('wb-search'), { target: { value: '吸管' } })
  await waitFor(() => expect(count('wb-item')).toBe(1))
})

it('knows a subject that was renamed since as one', async () => {
  // 数学 isn't among these subjects but 小学数学 is, so items 1 and 2 belong together under the new
  // name.
  applySettings({ subjects: ['小学数学', '语文'] } as AppSettings)
  await open([item(1), item(2, { subject: '小学数学' }), item(3, { subject: '语文' })])
  const chips = [...document.querySelectorAll('[data-act="wb-subject"]')]
  expect(chips.map((chip) => chip.textContent)).toEqual(['全部', '小学数学', '语文'])
  fireEvent.click(chips[1]!)
  await waitFor(() => expect(count('wb-item')).toBe(2))
  // The settings live in a shared store and would rename the subjects of later tests too.
  applySettings({} as AppSettings)
})

it('opened for one homework, shows it in every state with the charts folded, unless the pupil chose otherwise', async () => {
  // One is mastered and one belongs to another homework, so seeing exactly one proves both the
  // open state and the limit.
  const items = [item(1, { state: 'mastered' }), item(2, { assignmentId: 'a2' })]
  openWrongBook('a1')
  await open(items)
  expect(pressed('wb-state')).toBe('全部')
  expect($('wb-assign-focus').textContent).toBe('仅看《周测》 ✕')
  expect([count('wb-item'), count('wbc-card-progress')]).toEqual([1, 0])
  // Unfolds the charts. The choice has to survive the page being taken down and opened again for
  // the same homework.
  press('wbc-fold')
  cleanup()
  await open(items)
  expect(count('wbc-card-progress')).toBe(1)
  // The way through the navigation leads to the whole book again.
  act(() => switchModule('wrong'))
  // The page is still mounted here, so this also shows that a change of the navigation alone
  // builds the book anew.
  expect([pressed('wb-state'), count('wb-assign-focus')]).toEqual(['待复习', 0])
})

// The two groups lie 20 and 10 whole weeks back, so each falls into one week of its own on
// whatever day the test runs.
it('charts narrow the list, and let it go again', async () => {
  await open([
    ...[1, 2, 3].map((n) => item(n, { date: addDays(todayStr(), -140) })),
    ...[4, 5, 6].map((n) => item(n, { date: addDays(todayStr(), -70), subject: '物理' })),
  ])
  expect(document.querySelector('[title*="*"]')).toBeNull()
  press('wbc-trend-bar')
  // The first bar is the older week, and picking it sets the range from that week's Monday.
  expect(($('wb-date-from') as HTMLInputElement).value).toBe(mondayOf(addDays(todayStr(), -140)))
  expect(count('wb-item')).toBe(3)
  press('wbc-subject-row')
  expect(pressed('wb-subject')).toBe('数学')
  press('wbc-legend-done')
  // None of the three in this week is mastered, so the list is empty though the charts still count
  // them.
  expect($('wb-empty').textContent).toContain('这个筛选下没有错题')
  press('wbc-reset')
  // The reset lifts subject and days but keeps the state that was picked.
  expect([pressed('wb-state'), pressed('wb-subject')]).toEqual(['已掌握', '全部'])
  expect(($('wb-date-from') as HTMLInputElement).value).toBe('')
})

it('shows every subject again once the chosen one has no question left', async () => {
  const items = [item(1), item(2, { subject: '物理' })]
  await open(items)
  // The last chip is 物理, as the subjects are sorted by pinyin.
  fireEvent.click([...document.querySelectorAll('[data-act="wb-subject"]')].at(-1)!)
  expect([pressed('wb-subject'), count('wb-item')]).toEqual(['物理', 1])
  // Both questions are 数学 in the second reading, so the chosen subject has vanished from under the
  // filter.
  fakeBridge({ listWrongItems: async () => [item(1), item(2)], listAssignmentBriefs: async () => [BRIEF] })
  await act(async () => void (await refreshWrongItems()))
  expect([pressed('wb-subject'), count('wb-item')]).toEqual(['全部', 2])
})

it('takes back a state that could not be stored, and says why', async () => {
  await open([item(1)], { setWrongItemState: () => Promise.reject(new Error('磁盘满了')) })
  press('wb-ignore')
  // The question leaves the list at once, before the refusal has come: the book shows open ones
  // only, and it already counts as ignored.
  expect(count('wb-item')).toBe(0)
  await waitFor(() => expect($('wb-err').textContent).toContain('磁盘满了'))
  // The refusal puts the old state back, and with it the question.
  expect(count('wb-item')).toBe(1)
})

it('calls nothing empty or deleted that could not be read', async () => {
  // Items read by earlier tests would still count as loaded, and the page would show them instead
  // of the failure.
  useWrongBook.setState({ items: [], loaded: false, problem: '' })
  const refuse = () => Promise.reject(new Error('文件被占用'))
  fakeBridge({ listWrongItems: refuse, listAssignmentBriefs: refuse })
  await refreshWrongItems()
  await act(async () => void render(<WrongBookPage />))
  expect(document.body.textContent).toContain('错题暂时没有读出来')
  // An unread book must not be taken for an empty one.
  expect(count('wb-empty')).toBe(0)
})

// The homework decides the wording: if it still exists, the question went with a new marking; if
// the bridge answers null, only the loss is told.
it.each([
  ['marked anew', {}, '这份作业重新批改过，这道题已经不在错题库里了。'],
  ['deleted', null, '这道题已经不在错题库里了。'],
])('says why a summary has no question any more: its homework was %s', async (_, homework, told) => {
  // The book is empty, so the question that the summary is meant for can't be found.
  await open([])
  fakeBridge({ getAssignment: async () => homework as Assignment })
  const { result } = renderHook(() => useItemActions())
  result.current.actions.explain({ item: item(1), stem: '', heading: '周测' })
  // The window is never drawn: the test takes its element from the store and calls the prop that
  // the window would call on submitting.
  const { element } = useOverlays.getState().list[0]!
  ;(element.props as { onSummarySubmit: (text: string) => void }).onSummarySubmit('看错了')
  // Asking for the homework takes a moment, so the message comes later than the call.
  await waitFor(() => expect(result.current.problem).toBe(told))
})

/*
 * Pins the figures drawn from wrong items: tallies, rankings by subject and homework, weekly
 * buckets, and the test for a trend. The small `item` and `on` builders fill in only the fields
 * that the statistics read, so each case names just what matters to it.
 */
import { expect, it, test } from 'vitest'
import type { WrongItem } from '../../common/records/study'
import {
  daysBetween,
  hasWrongTrend,
  wrongByAssignment,
  wrongBySubject,
  wrongByWeek,
  wrongCounts,
} from './wrongStats'

const item = (more: Partial<WrongItem>) =>
  ({ state: 'open', subject: '数学', date: '2026-01-05', assignmentId: 'a', ...more }) as WrongItem
/**
 * One open item for each date, alike in all but the day.
 */
const on = (...dates: string[]) => dates.map((date) => item({ date }))

it('counts ignored items in the tally alone, and an unknown state as open', () => {
  const items = [
    item({ state: 'ignored' }),
    item({ state: 'mastered' }),
    item({ state: 'new' as 'open' }),
    item({ subject: '  ' }),
  ]
  // Of four items one is ignored and one mastered; the remaining two are open, the unknown state
  // among them, and 1 / 4 gives the ratio.
  expect(wrongCounts(items)).toEqual({ total: 4, open: 2, mastered: 1, ignored: 1, ratio: 0.25 })
  expect(wrongCounts([]).ratio).toBe(0)
  expect(wrongBySubject(items)).toEqual([
    { subject: '数学', open: 1, mastered: 1, total: 2 },
    { subject: '未分类', open: 1, mastered: 0, total: 1 },
  ])
  // The three items that aren't ignored share a date, hence one bucket.
  expect(wrongByWeek(items, '2026-01-05').map(({ total }) => total)).toEqual([3])
  expect(wrongByAssignment(items, new Map())[0]?.total).toBe(3)
})

it('sums the subjects past the limit in a last row', () => {
  const subjects = ['政治', '语文', '物理', '数学', '历史', '英语', '化学']
  const rows = wrongBySubject(subjects.map((subject) => item({ subject })))
  // Each subject has one open item, so pinyin alone decides the order, and 政治 as the seventh falls
  // into the rest.
  expect(rows.map(({ subject }) => subject)).toEqual(['化学', '历史', '数学', '物理', '英语', '语文', '其他'])
  expect(rows.at(-1)).toEqual({ subject: '其他', rest: true, open: 1, mastered: 0, total: 1 })
})

test.each([
  ['two weeks', ['2026-01-05', '2026-01-14'], '2026-01-14', ['1/5', '1/12'], [1, 1]],
  [
    'fourteen weeks in pairs',
    ['2026-01-05', '2026-01-14', '2026-04-06'],
    '2026-04-06',
    ['1/5–1/18', '1/19–2/1', '2/2–2/15', '2/16–3/1', '3/2–3/15', '3/16–3/29', '3/30–4/12'],
    [2, 0, 0, 0, 0, 0, 1],
  ],
  ['a day after this week', ['2026-01-05', '2026-02-20'], '2026-01-12', ['1/5', '1/12'], [1, 1]],
  ['a clock that runs behind', ['2026-01-14'], '2025-01-01', ['1/12'], [1]],
  ['days that are none', ['', '2026/01/05'], '2026-01-14', [], []],
])('the weeks of %s', (_, dates, today, labels, totals) => {
  // From 5 January to 6 April are 14 weeks, over the limit of 12, so each bucket takes ceil(14 /
  // 12) = 2 weeks and seven remain. An item dated after the last bucket is counted in that bucket.
  const buckets = wrongByWeek(on(...dates), today)
  expect(buckets.map(({ label }) => label)).toEqual(labels)
  expect(buckets.map(({ total }) => total)).toEqual(totals)
})

test.each([
  ['five weeks with one item each', ['05', '12', '19', '26', '31'], false],
  ['six items in one week', ['05', '06', '07', '08', '09', '10'], false],
  ['six items in two weeks', ['05', '06', '07', '08', '09', '12'], true],
])('%s: is there a trend?', (_, days, trend) => {
  const items = on(...days.map((day) => `2026-01-${day}`))
  // Both conditions must hold: at least six items, and at least two buckets that aren't empty.
  expect(hasWrongTrend(items, wrongByWeek(items, '2026-01-31'))).toBe(trend)
})

it('puts the homework with most mistakes first, and deleted ones last', () => {
  const from = (assignmentId: string, ...states: WrongItem['state'][]) =>
    states.map((state) => item({ assignmentId, state }))
  const items = [
    ...from('gone', 'open', 'open', 'open'),
    ...from('b', 'open', 'mastered'),
    ...from('c', 'open', 'open'),
    ...from('d', 'open', 'open'),
  ]
  // An empty title counts as deleted, just like a missing one. So `gone` comes last although its
  // three mistakes are the most; `b` ties with the others on total but has fewer open.
  const titles = new Map([
    ['b', '周测'],
    ['c', '作文'],
    ['d', '默写'],
    ['gone', ''],
  ])
  expect(wrongByAssignment(items, titles).map(({ title }) => title)).toEqual([
    '默写',
    '作文',
    '周测',
    '（已删除的作业）',
  ])
})

it('counts whole days over a changed clock', () => {
  // Where the clock changes between these days, they lie 47 or 49 hours apart, and 1.96 or 2.04
  // days must both round to 2.
  expect([daysBetween('2026-03-28', '2026-03-30'), daysBetween('2026-10-24', '2026-10-26')]).toEqual([2, 2])
})

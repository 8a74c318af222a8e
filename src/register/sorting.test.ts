import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { ClassifiedGroup } from '../../common/records/assignment'
import { createAssignmentsFromGroups } from '../assignment/save'
import { fakeBridge } from '../bridge'
import { currentDay, useDay } from '../assignment/day'
import { Sorting } from './sorting'

vi.mock('../assignment/save', () => ({ createAssignmentsFromGroups: vi.fn() }))

const create = vi.mocked(createAssignmentsFromGroups)
const group = (subject: string, ...imageIndexes: number[]): ClassifiedGroup => ({
  subject,
  type: 'copy',
  title: '',
  description: '',
  imageIndexes,
  isDone: true,
})
const groups = (sorting: Sorting) => sorting.state.getState().groups

beforeEach(() => void create.mockReset())
afterEach(() => fakeBridge(null))

async function sorted(answer: () => Promise<ClassifiedGroup[]>, type = '') {
  fakeBridge({ classifyPhotos: answer })
  const sorting = new Sorting(['a', 'b', 'c', 'd'], type)
  await Promise.all([sorting.begin(), sorting.begin()])
  return sorting
}

test.each([
  ['', 'copy', true],
  ['essay', 'essay', false],
])('with the type "%s" given, a group is %s and done: %s', async (type, expected, isDone) => {
  const sorting = await sorted(() => Promise.resolve([group('数学', 0)]), type)
  expect(groups(sorting)).toMatchObject([{ subject: '数学', type: expected, isDone }])
})

test.each([
  ['', 'paper', '（已退化为手动填写）'],
  ['essay', 'essay', '（已退化为手动填写科目）'],
])('keeps all photos together when the recognition fails, type "%s"', async (type, expected, hint) => {
  const sorting = await sorted(() => Promise.reject(new Error('没网')), type)
  expect(groups(sorting)).toMatchObject([{ subject: '', type: expected, imageIndexes: [0, 1, 2, 3] }])
  expect(sorting.state.getState().warning).toBe(`没网${hint}`)
  expect(await sorting.confirm()).toBe(false)
  expect(create).not.toHaveBeenCalled()

  fakeBridge({ classifyPhotos: () => Promise.resolve([group('数学', 0), group('语文', 1, 2, 3)]) })
  await sorting.readAgain()
  expect(groups(sorting).map(({ subject }) => subject)).toEqual(['数学', '语文'])
  expect(sorting.state.getState()).toMatchObject({ warning: '', unread: false })
})

const unrecognised = (...imageIndexes: number[]) => ({
  ...group('未识别', ...imageIndexes),
  type: 'other',
  title: '待确认的照片',
})

it('takes a recognition that recognised nothing for a failure', async () => {
  const sorting = await sorted(() => Promise.resolve([unrecognised(0, 1, 2, 3)]))
  expect(groups(sorting)).toMatchObject([{ subject: '', type: 'paper', title: '', unread: true }])
  expect(sorting.state.getState()).toMatchObject({
    unread: true,
    warning: '没能认出照片里是什么作业（已退化为手动填写）',
  })
  // The others are there already, and the pupil names the one that is left.
  const partly = await sorted(() => Promise.resolve([group('数学', 0, 2), unrecognised(1, 3)]))
  expect(groups(partly)).toMatchObject([
    { subject: '数学' },
    { subject: '', type: 'paper', imageIndexes: [1, 3], unread: true },
  ])
  expect(partly.state.getState()).toMatchObject({ unread: false, warning: '' })
})

test.each(['waits no longer', 'is told of a failure'])(
  'shows how far the recognition is, and keeps what it found when the pupil %s',
  async (why) => {
    let report: (reqId: string, found: ClassifiedGroup[], seen: number) => void = () => {}
    let asked = ''
    let fail = (_: Error): void => {}
    fakeBridge({
      onPhotosSorted: (listen) => {
        report = listen
        return () => {}
      },
      classifyPhotos: (_photos, options) => {
        asked = options!.reqId!
        return new Promise((_, reject) => (fail = reject))
      },
    })
    const sorting = new Sorting(['a', 'b', 'c', 'd'], '')
    const begun = sorting.begin()
    report(asked, [group('数学', 0, 2), group('语文', 1)], 3)
    report('another', [], 4)
    expect(sorting.state.getState()).toMatchObject({ reading: true, seen: 3, groups: [] })
    const isFailure = why !== 'waits no longer'
    if (!isFailure) sorting.skipReading()
    fail(new Error('没网'))
    await begun
    expect(groups(sorting)).toMatchObject([
      { subject: '数学', imageIndexes: [0, 2] },
      { subject: '语文', imageIndexes: [1] },
      { subject: '', imageIndexes: [3], unread: true },
    ])
    expect(sorting.state.getState()).toMatchObject({
      unread: isFailure,
      warning: isFailure ? '没网（已退化为手动填写）' : '',
    })
  },
)

it('leaves no photo behind when a homework has more than one assignment holds', async () => {
  fakeBridge({
    classifyPhotos: () => Promise.resolve([{ ...group('数学', 0, 1, 2, 3, 4, 5, 6, 7), title: '期中卷' }]),
  })
  const sorting = new Sorting([...'abcdefgh'], '')
  await sorting.begin()
  expect(sorting.state.getState()).toMatchObject({
    isParted: true,
    groups: [
      { title: '期中卷', imageIndexes: [0, 1, 2, 3, 4, 5] },
      { title: '期中卷（2）', imageIndexes: [6, 7] },
    ],
  })
})

it('says which photos are in none of the assignments', async () => {
  const sorting = await sorted(() => Promise.resolve([group('数学', 0, 2)]))
  expect(sorting.state.getState()).toMatchObject({
    warning: '第 2、4 张照片打不开，没有放进下面的作业里。换一张再登记吧。',
    unread: false,
  })
})

it('follows a deleted photo in every group', async () => {
  const sorting = await sorted(() => Promise.resolve([group('数学', 1), group('语文', 0, 1, 3)]))
  sorting.removePhoto(1)
  expect(sorting.state.getState()).toMatchObject({
    photos: ['a', 'c', 'd'],
    groups: [{ subject: '语文', imageIndexes: [0, 2] }],
  })
})

it('registers each group once, and keeps those that a failure left over', async () => {
  const sorting = await sorted(() => Promise.resolve([group('数学', 0), group('语文', 1, 2)]))
  const day = currentDay()
  useDay.setState({ date: '2020-01-01' })
  create.mockImplementationOnce(async (_, [, left]) => [left!]).mockResolvedValueOnce([])
  expect(await Promise.all([sorting.confirm(), sorting.confirm()])).toEqual([false, false])
  expect(groups(sorting)).toMatchObject([{ subject: '语文' }])
  expect(await sorting.confirm()).toBe(true)
  expect(create.mock.calls.map(([, given, , on]) => [given.length, on])).toEqual([
    [2, day],
    [1, day],
  ])
})

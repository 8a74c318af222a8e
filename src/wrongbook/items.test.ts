/*
 * Runs the wrong-item list and the actions on an item against a faked bridge, and reads the
 * outcome from the shared stores: the list itself, the counter, the toast and the open windows.
 * The cases are about timing: reads that end out of order, a change that fails after it was shown,
 * and a window that reports back when its screen or its item has moved on. Callbacks are taken
 * from the props of the newest overlay and called directly, so no window has to be rendered.
 */
import { renderHook, waitFor } from '@testing-library/react'
import type { ReactElement } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import type { WrongItem } from '../../common/records/study'
import { fakeBridge } from '../bridge'
import { useCounts } from '../window/counts'
import { useOverlays } from '../window/overlays'
import { useToast } from '../window/toast'
import { useItemActions } from './itemActions'
import { refreshWrongItems, setWrongState, useWrongBook } from './items'

const item = (id: string, state: WrongItem['state'] = 'open') => ({ id, state }) as WrongItem
const states = () => useWrongBook.getState().items.map(({ state }) => state)

afterEach(() => fakeBridge(null))

it('keeps the last good list when a read fails, and takes nothing older than what it has', async () => {
  // Holds the settling function of each read, so that the test chooses the order in which they
  // end.
  const answers: ((items: WrongItem[] | Error) => void)[] = []
  fakeBridge({
    listWrongItems: () =>
      new Promise((resolve, reject) =>
        answers.push((one) => (one instanceof Error ? reject(one) : resolve(one))),
      ),
  })
  const reads = [refreshWrongItems(), refreshWrongItems(), refreshWrongItems()]
  // The second read answers before the first, whose empty list must then be dropped; the third
  // fails and may add only its problem.
  answers[1]!([item('a'), item('b', 'mastered')])
  answers[0]!([])
  answers[2]!(new Error('读不出来'))
  await Promise.all(reads)
  expect(states()).toEqual(['open', 'mastered'])
  expect(useWrongBook.getState()).toMatchObject({
    loaded: true,
    problem: expect.stringContaining('读不出来'),
  })
  // Of one open and one mastered item only the open one counts.
  expect(useCounts.getState().wrong).toBe(1)
})

it('takes a state back that could not be stored', async () => {
  fakeBridge({ setWrongItemState: () => Promise.reject(new Error('磁盘满了')) })
  useWrongBook.setState({ items: [item('a')] })
  // Not awaited yet: the new state must show before the bridge has refused it.
  const change = setWrongState(item('a'), 'mastered')
  expect([states(), useCounts.getState().wrong]).toEqual([['mastered'], 0])
  expect(await change).toContain('磁盘满了')
  expect([states(), useCounts.getState().wrong]).toEqual([['open'], 1])
})

it('a summary from a minimised window reaches the tutor when its screen is gone, and so does a failure the pupil', async () => {
  // Never settles, so the way to the board ends at this request, which is all that the test looks
  // for.
  const getAssignment = vi.fn(() => new Promise<never>(() => {}))
  fakeBridge({ getAssignment, setWrongItemSummary: () => Promise.reject(new Error('磁盘满了')) })
  const one = { ...item('a'), assignmentId: 'a1', question: '第1题', subject: '数学' }
  useWrongBook.setState({ items: [one] })
  const lost = vi.fn()
  const { result, unmount } = renderHook(() => useItemActions(lost))
  result.current.actions.explain({ item: one, stem: '题', heading: '周测' })
  const graph = useOverlays.getState().list.at(-1)!.element as ReactElement<{
    onSummarySubmit: (text: string) => void
  }>
  // From here on the screen counts as gone, so the question goes to the board instead of `lost`,
  // and the failure to a toast.
  unmount()
  graph.props.onSummarySubmit('看错了单位')
  await waitFor(() => expect(useToast.getState().text).toContain('磁盘满了'))
  expect(getAssignment).toHaveBeenCalledWith('a1')
  expect(lost).not.toHaveBeenCalled()
})

it('a minimised check counts for its own question, not for the one that other photos brought in its place', async () => {
  const mastered = vi.fn(() => Promise.resolve())
  fakeBridge({ setWrongItemState: mastered })
  const one = {
    ...item('a1-w01'),
    assignmentId: 'a1',
    question: '第1题',
    questionText: '第1题',
    photos: ['1.jpg'],
    createdAt: 1,
  }
  const { result } = renderHook(() => useItemActions(vi.fn()))
  result.current.actions.check({ item: one, stem: '题', heading: '周测' })
  const check = useOverlays.getState().list.at(-1)!.element as ReactElement<{ onPass: () => void }>
  useWrongBook.setState({ items: [{ ...one, createdAt: 2, photos: ['2.jpg'] }] })
  check.props.onPass()
  await waitFor(() => expect(result.current.problem).toContain('重新批改过'))
  expect(mastered).not.toHaveBeenCalled()
  // The same photos marked anew give it another number.
  useWrongBook.setState({ items: [{ ...one, id: 'a1-w02', createdAt: 3, first: one }] })
  // `first` leads back to id a1-w01 and createdAt 1, the origin of the item that was opened, so
  // the pass goes to a1-w02. The bridge is called before the first wait, hence no `waitFor`.
  check.props.onPass()
  expect(mastered).toHaveBeenCalledWith('a1-w02', 'mastered')
})

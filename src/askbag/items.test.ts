/*
 * Follows the list of the ask bag through changes that succeed, fail or cross with a read. Each
 * test fills the shared store, puts a fake bridge in place of storage, and then looks at the list,
 * the count of open questions and the answer, which is empty on success.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { AskBagItem } from '../../common/records/study'
import { fakeBridge } from '../bridge'
import { useCounts } from '../window/counts'
import { addAskItem, refreshAskBag, removeAskItem, setAskState, updateAskItem, useAskBag } from './items'

const item = (id: string, more: Partial<AskBagItem> = {}): AskBagItem => ({
  id,
  text: `问题${id}`,
  subject: '数学',
  source: '手动登记',
  state: 'open',
  createdAt: 1,
  ...more,
})
/**
 * Writes straight into the store as if a list had been read, so each test starts from its own
 * items.
 */
const have = (...items: AskBagItem[]) => useAskBag.setState({ items, loaded: true, problem: '' })
const shown = () => useAskBag.getState().items
/**
 * A function, so that each call rejects anew and no rejection exists before someone handles it.
 */
const fail = () => Promise.reject(new Error('没能写入磁盘：磁盘满了'))

afterEach(() => fakeBridge(null))

it('shows what the pupil does at once, and counts what is open', async () => {
  have(item('a'), item('b'))
  const done = vi.fn().mockResolvedValue(undefined)
  fakeBridge({ setAskBagItemState: done, removeAskBagItems: done, listAskBagItems: fail })
  // Not awaited yet: the next two checks must see the list before storing has finished.
  const changes = [setAskState('a', 'mastered'), removeAskItem('b')]
  expect(shown()).toEqual([{ ...item('a'), state: 'mastered', masteredAt: expect.any(Number) }])
  expect(useCounts.getState().askbag).toBe(0)
  expect(await Promise.all(changes)).toEqual(['', ''])
  await setAskState('a', 'open')
  // Reopening drops masteredAt, so the item equals the one it began as.
  expect(shown()).toEqual([item('a')])
})

// As reading fails too, the old item can only come from the copy that the change kept.
it.each([
  ['a state', () => setAskState('a', 'mastered')],
  ['a removal', () => removeAskItem('a')],
  ['an edit', () => updateAskItem('a', '新的', '物理')],
])('takes back %s that could not be stored, though nothing can be read either', async (_, change) => {
  have(item('a'), item('b'))
  fakeBridge({
    setAskBagItemState: fail,
    removeAskBagItems: fail,
    updateAskBagItem: fail,
    listAskBagItems: fail,
  })
  expect(await change()).toContain('磁盘满了')
  // In any order, since a removed question is put back at the end: b, a.
  expect(shown()).toEqual(expect.arrayContaining([item('a'), item('b')]))
  expect(useCounts.getState().askbag).toBe(2)
})

it('says that an edited question has gone, and reads what there is', async () => {
  have(item('a'))
  // A null answer means that the question no longer exists; the following read then replaces the
  // list, including the a that was put back.
  fakeBridge({ updateAskBagItem: async () => null, listAskBagItems: async () => [item('c')] })
  expect(await updateAskItem('a', '新的', '')).toMatch(/^这条已经不在了/)
  expect(shown()).toEqual([item('c')])
})

it('says why nothing was added', async () => {
  have()
  fakeBridge({ addAskBagItem: async (given) => ({ item: given, dup: false }) })
  expect(await addAskItem(' 为什么？ ', '物理')).toBe('')
  expect(shown()).toMatchObject([{ text: '为什么？', subject: '物理', source: '手动登记', state: 'open' }])
  fakeBridge({ addAskBagItem: async () => ({ item: item('a'), dup: true }) })
  expect(await addAskItem('为什么？', '物理')).toBe('袋里已经有一模一样这一句了，没有重复加。')
  // A duplicate is answered before anything is put into the list, so the item a of the fake must
  // not show up.
  expect(shown()).toHaveLength(1)
  fakeBridge({ addAskBagItem: fail })
  expect(await addAskItem('为什么？', '物理')).toContain('磁盘满了')
})

it('reads again when the pupil changed something while a list was on its way', async () => {
  have(item('a'))
  // The first list is from before the change and would show a as open again; the second is what a
  // repeated read finds.
  const lists = [[item('a')], [item('a', { state: 'mastered' }), item('b')]]
  fakeBridge({ listAskBagItems: async () => lists.shift()!, setAskBagItemState: async () => {} })
  const read = refreshAskBag()
  // The read is already under way here, which is the crossing this test is about.
  void setAskState('a', 'mastered')
  await read
  expect(shown().map(({ id, state }) => `${id} ${state}`)).toEqual(['a mastered', 'b open'])
})

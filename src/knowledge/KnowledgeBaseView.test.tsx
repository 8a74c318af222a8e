/*
 * Renders the whole view against a faked bridge and checks what it tells the pupil when reads
 * fail, when a week holds more than one map can take, and when a favourite arrives while the list
 * is open. The fakes answer from arrays that a test may extend, so a later read sees the change.
 * Knowledge is read again by calling `loadKnowledge`, while the favourites have to recover by
 * themselves.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { mergedEntry } from '../../common/knowledge/knowledgeCore'
import type { FavoriteItem, KbEntry } from '../../common/records/study'
import { addDays, dayStr, mondayOf } from '../../common/time/days'
import { fakeBridge } from '../bridge'
import { collectMap } from '../window/favorites'
import { READ_AGAIN_MS } from '../window/keepReading'
import { loadKnowledge } from './knowledgeBase'
import { KnowledgeBaseView } from './KnowledgeBaseView'

/** It is read again by itself. */
const SOON = { timeout: 2 * READ_AGAIN_MS }

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

it('says that nothing could be read, and never that there is nothing', async () => {
  // The first read fails and later ones find an empty list, so one test sees both states.
  const listKb = vi.fn().mockRejectedValueOnce(new Error('知识库读不出来')).mockResolvedValue([])
  fakeBridge({ listKb, listAssignmentMaps: async () => [] })
  render(<KnowledgeBaseView />)
  await screen.findByText(/知识库读不出来/)
  // An unread list must not pass for an empty one: neither the sentence about an empty week nor a
  // count of 0 may appear.
  expect(screen.queryByText(/这一周还没有/)).toBeNull()
  expect(screen.queryByTitle(/0 份作业/)).toBeNull()

  await act(loadKnowledge)
  expect(screen.getByText('这一周还没有带思维导图的作业。')).toBeTruthy()
  expect(screen.queryByText(/知识库读不出来/)).toBeNull()
  expect(screen.getByText('本周')).toBeTruthy()
  expect(screen.getByTitle(/0 份作业/)).toBeTruthy()
  // Without a map there is nothing to ask about, so the button stays disabled even after a good
  // read.
  expect(screen.getByText('本页答疑').closest('button')!.disabled).toBe(true)
})

it('says that the favourites could not be read, and reads them again', async () => {
  const listFavorites = vi.fn().mockRejectedValueOnce(new Error('读不出来')).mockResolvedValue([])
  fakeBridge({ listKb: async () => [], listAssignmentMaps: async () => [], listFavorites })
  render(<KnowledgeBaseView />)
  const tab = screen.getByText('其他收藏')
  fireEvent.click(tab, { detail: 1 })
  // The second half of a double click leaves them open.
  fireEvent.click(tab, { detail: 2 })
  await screen.findByText(/^收藏暂时没有读出来/)
  // Nothing in the test starts this second read, hence the longer timeout.
  await screen.findByText(/还没有收藏/, {}, SOON)
  expect(screen.queryByText(/没有读出来/)).toBeNull()
})

it('says how much of a full week fits into one map, and that one subject fits better', async () => {
  const today = dayStr()
  // Twelve outlines of about 1900 characters each are too much for one map, and two alternating
  // subjects make the advice to choose one meaningful.
  const days = Array.from({ length: 12 }, (_, n) => ({
    ...{ id: `kb${n}`, subject: n % 2 ? '数学' : '英语', scope: 'day', period: today, title: `第${n}份` },
    ...{
      sourceIds: [`a${n}`],
      knowledgeMap: `# 题\n## 一\n- ${'长'.repeat(1900)}`,
      lessonPlan: '',
      createdAt: 1,
    },
  })) as KbEntry[]
  const options = { subject: '', from: mondayOf(today), to: addDays(mondayOf(today), 6) }
  // A copy, so that the merged entry pushed later does not end up among `days`.
  const stored = [...days]
  fakeBridge({ listKb: async () => [...stored], listAssignmentMaps: async () => [] })
  render(<KnowledgeBaseView />)
  await act(loadKnowledge)
  const told = () => document.querySelector('[data-act="kbv-merge-left"]')?.textContent
  expect(told()).toBe(
    '这一周有 12 份大纲，一张总图只放得下 5 份，还有 7 份放不进去。只选一个学科，能放得更全。',
  )
  // The merged map is built from the last five outlines, so 12 - 5 = 7 are still told as left out.
  stored.push(mergedEntry(options, days.slice(-5), '# 总图\n## 一', 1))
  await act(loadKnowledge)
  expect(told()).toBe('另外 7 份大纲没放进这张总图。只选一个学科，能放得更全。')
})

it('shows a map at once that is collected beside the list', async () => {
  // Both fakes share this array: what `addFavorite` pushes is in the next answer of
  // `listFavorites`.
  const list: FavoriteItem[] = []
  const addFavorite = async (code: string) => {
    list.push({ id: 'f1', name: '勾股定理', code, at: 1 } as never)
    return list[0]!
  }
  fakeBridge({
    listKb: async () => [],
    listAssignmentMaps: async () => [],
    listFavorites: async () => [...list],
    addFavorite,
  })
  render(<KnowledgeBaseView />)
  fireEvent.click(screen.getByText('其他收藏'))
  await screen.findByText(/还没有收藏/)
  // Collects past the view, which must show the new name without a click or a new rendering by the
  // test.
  await act(() => collectMap('# 勾股定理'))
  await screen.findByText('勾股定理')
})

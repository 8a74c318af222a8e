import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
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
  const listKb = vi.fn().mockRejectedValueOnce(new Error('知识库读不出来')).mockResolvedValue([])
  fakeBridge({ listKb, listAssignmentMaps: async () => [] })
  render(<KnowledgeBaseView />)
  await screen.findByText(/知识库读不出来/)
  expect(screen.queryByText(/这一周还没有/)).toBeNull()

  await act(loadKnowledge)
  expect(screen.getByText('这一周还没有带思维导图的作业。换一周，或切回「全部」看看。')).toBeTruthy()
  expect(screen.queryByText(/知识库读不出来/)).toBeNull()
  expect(screen.getByText('本周')).toBeTruthy()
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
  await screen.findByText(/还没有收藏/, {}, SOON)
  expect(screen.queryByText(/没有读出来/)).toBeNull()
})

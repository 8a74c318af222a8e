import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { KnowledgeBaseView } from './KnowledgeBaseView'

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

  fireEvent.click(screen.getByText('重新加载'))
  await screen.findByText('这一周还没有带思维导图的作业。换一周，或切回「全部」看看。')
  expect(screen.queryByText(/知识库读不出来/)).toBeNull()
  expect(screen.getByText('本周')).toBeTruthy()
  expect(screen.getByText('本页答疑').closest('button')!.disabled).toBe(true)
})

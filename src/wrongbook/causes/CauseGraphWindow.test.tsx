/*
 * Checks the window through its data-act marks: what it says with and without a map, what happens
 * to an unsent summary, and how far it can be dragged. The first two tests render the whole window
 * with spies for its callbacks; the last calls the drag arithmetic directly.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { WrongItem } from '../../../common/records/study'
import { keepReachable } from '../../ui/chrome/dialogDrag'
import { CauseGraphWindow } from './CauseGraphWindow'
import { CAUSE_REACH } from './reach'

afterEach(cleanup)

const $ = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!
/**
 * Looked up anew at each use, because cancelling replaces the textarea with a new element.
 */
const field = () => $('wg-summary-input') as HTMLTextAreaElement

function open(more: Partial<WrongItem> = {}) {
  const item = { id: 'w1', question: '第3题', questionText: '求斜边', subject: '数学', ...more } as WrongItem
  const told = { onSummarySubmit: vi.fn(), onClose: vi.fn() }
  render(<CauseGraphWindow item={item} selfSummary="先找直角" {...told} />)
  return told
}

it('says that there is no map, without sending the pupil to have everything marked again', () => {
  open()
  expect($('wg-empty').textContent).toBe('这道题还没有写明知识点和错因，画不出图。')
  expect($('wg-legend').textContent).toBe('本题知识点 ×0易错点 ×0可能的错因 ×0')
  // The lookup takes the first match in the document, so the first window has to go before a
  // second is opened.
  cleanup()
  open({ knowledgePoint: '勾股定理' })
  expect($('wg-note').textContent).toBe('这张图是按知识点和错因拼出来的。')
})

it('keeps an unsent summary over a closed window, and gives the stored one back on request', () => {
  open()
  fireEvent.change(field(), { target: { value: '半径当成了直径 ' } })
  cleanup()
  // The same id and question give the same draft key, so the second window finds what the first
  // one left.
  const { onSummarySubmit, onClose } = open()
  expect(field().value).toBe('半径当成了直径 ')
  fireEvent.click($('wg-summary-cancel'))
  expect(field().value).toBe('先找直角')
  // Spaces alone trim to nothing, so Enter must not submit them.
  fireEvent.change(field(), { target: { value: '  ' } })
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(onSummarySubmit).not.toHaveBeenCalled()
  fireEvent.change(field(), { target: { value: ' 看清单位 ' } })
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(onSummarySubmit).toHaveBeenCalledExactlyOnceWith('看清单位')
  expect(onClose).toHaveBeenCalledOnce()
})

it('stays within reach when it is dragged far away', () => {
  // In a view of 1280 by 820 the furthest corner is 1280 - 96 = 1184 and 820 - 38 = 782; negative
  // positions stop at 0.
  const dragged = (x: number, y: number) => keepReachable({ x, y }, 1120, { w: 1280, h: 820 }, CAUSE_REACH)
  expect([dragged(9000, 9000), dragged(-50, -50)]).toEqual([
    { x: 1184, y: 782 },
    { x: 0, y: 0 },
  ])
})

/*
 * Renders the controls and drives them through clicks, keys and pointer events, then reads back
 * texts, disabled states and inline widths. Elements are mostly found by their `data-act`, so the
 * prefixes given to the controls must agree with the names looked up. Small wrapper components
 * hold the state that a page would hold, which lets a test change the props or see what outlasts a
 * closed pane.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { ConfirmButton } from './ConfirmButton'
import { Pager } from './Pager'
import { usePages } from './pages'
import { SplitPane } from './SplitPane'
import { Table } from './Table'

afterEach(() => {
  cleanup()
  // The first test turns on fake timers, which would otherwise stay on for those after it.
  vi.useRealTimers()
})

/**
 * The `!` checks nothing at run time: without a match this gives null, which the test of the
 * closed pane relies on.
 */
const at = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!

it('a confirm button asks first, forgets after a while, and takes no double click for an answer', () => {
  vi.useFakeTimers()
  const clear = vi.fn()
  render(
    <ConfirmButton ask="确定清空？" onConfirm={clear}>
      清空
    </ConfirmButton>,
  )
  const button = screen.getByRole('button')
  fireEvent.click(button, { detail: 1 })
  fireEvent.click(button, { detail: 2 })
  expect([button.textContent, button.dataset.armed, clear.mock.calls.length]).toEqual(['确定清空？', '1', 0])
  // The timer changes what is shown, so `act` lets React render before the text is read.
  act(() => {
    vi.advanceTimersByTime(3000)
  })
  expect(button.textContent).toBe('清空')
  // Two clicks of detail 1 are separate presses: the first asks, the second confirms.
  fireEvent.click(button, { detail: 1 })
  fireEvent.click(button, { detail: 1 })
  expect([button.textContent, clear.mock.calls.length]).toEqual(['清空', 1])
})

it('pages follow the filter and the length of the list', () => {
  const List = ({ count, filter = '' }: { count: number; filter?: string }) => {
    const rows = Array.from({ length: count }, (_, row) => row + 1)
    const { shown, pager } = usePages(rows, 20, filter)
    return (
      <>
        <p data-act="rows">{shown.join()}</p>
        <Pager prefix="op" {...pager} />
      </>
    )
  }
  // 45 rows in pages of 20 make 3 pages, the last with rows 41 to 45.
  const { rerender } = render(<List count={45} />)
  const words = () => [at('op-page').textContent, at('op-range').textContent]
  expect((at('op-prev') as HTMLButtonElement).disabled).toBe(true)
  fireEvent.click(at('op-next'))
  fireEvent.click(at('op-next'))
  expect(words()).toEqual(['第 3 / 3 页', '第 41–45 条，共 45 条'])
  expect(at('rows').textContent).toBe('41,42,43,44,45')
  expect((at('op-next') as HTMLButtonElement).disabled).toBe(true)
  // 30 rows leave 2 pages, so the wanted page 3 is brought back to 2.
  rerender(<List count={30} />)
  expect(words()).toEqual(['第 2 / 2 页', '第 21–30 条，共 30 条'])
  rerender(<List count={30} filter="math" />)
  expect(words()[0]).toBe('第 1 / 2 页')
  // Dropping the filter is a change of filter too, so the list starts at the first page again.
  rerender(<List count={30} />)
  expect(words()[0]).toBe('第 1 / 2 页')
})

/**
 * Move and release go to the window, so a grip that listened for them on itself would not follow.
 */
const drag = (element: HTMLElement, from: number, to: number) => {
  fireEvent.pointerDown(element, { pointerId: 1, clientX: from })
  fireEvent.pointerMove(window, { pointerId: 1, clientX: to })
  fireEvent.pointerUp(window, { pointerId: 1 })
}

it('dragging a column leaves the others as they are', () => {
  render(
    <Table
      label="调用明细"
      resize="usage-resz"
      columns={[
        { label: '时间', width: 150 },
        { label: '模块', width: 110 },
      ]}
    >
      <tr>
        <td>12-24 17:42</td>
        <td>批改</td>
      </tr>
    </Table>,
  )
  const widths = () => [...document.querySelectorAll('col')].map((col) => col.style.width)
  drag(at('usage-resz-0'), 150, 170.4)
  expect(widths()).toEqual(['170px', '110px'])
  // This asks for 110 - 260 = -150 pixels, so the 72px expected after the arrow key need a lower
  // limit.
  drag(at('usage-resz-1'), 260, 0)
  fireEvent.keyDown(at('usage-resz-1'), { key: 'ArrowRight' })
  expect(widths()).toEqual(['170px', '72px'])
})

it('a split pane follows its grip within limits and closes by a double click', () => {
  const Split = () => {
    const [share, setShare] = useState(30)
    const [open, setOpen] = useState(true)
    return (
      <SplitPane
        side={<p data-act="side">问法</p>}
        value={share}
        onValue={setShare}
        open={open}
        onOpen={setOpen}
        grip={{ 'data-act': 'cta-grip' }}
        expand={{ 'data-act': 'cta-side-expand', title: '展开试试这样问' }}
      >
        对话
      </SplitPane>
    )
  }
  const { container } = render(<Split />)
  // Without real layout there is no size to measure, so the pane gets one: x 500 then lies at (500
  // - 100) / 1000 = 40%.
  container.firstElementChild!.getBoundingClientRect = () => ({ left: 100, width: 1000 }) as DOMRect
  const width = () => at('side').parentElement!.style.width
  drag(at('cta-grip'), 400, 500)
  expect(width()).toBe('40%')
  // x 1050 would be 95%; the share stops at 60%.
  drag(at('cta-grip'), 500, 1050)
  expect(width()).toBe('60%')
  fireEvent.doubleClick(at('cta-grip'))
  expect(at('side')).toBeNull()
  // The share is kept apart from `open`, so the pane comes back as wide as it was.
  fireEvent.click(at('cta-side-expand'))
  expect(width()).toBe('60%')
})

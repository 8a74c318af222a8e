/*
 * Covers floating windows from the arithmetic of their rectangles up to rendered windows driven by
 * pointer and keys. The page measures 1280 by 820 before each test, and rendered windows work out
 * their first place from that. Their stacking order lives in a store outside React, so the cleanup
 * matters: unmounting a window is what takes it out of the order.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEscape } from '../layers/useEscape'
import { FloatingWindow } from './FloatingWindow'
import { firstWindowRect, fittedRect, movedRect, resizedRect } from './panelRect'

beforeEach(() => Object.assign(window, { innerWidth: 1280, innerHeight: 820 }))
afterEach(cleanup)

// Window 99 would start at x = 70 + 26 * 99 = 2644 and is held at 1000 - 360 = 640. In the
// smallest page the upper bound for x is 340 - 360 = -20; the lower bound is applied last and
// wins, so x is 12 and the window is larger than its page.
it.each([
  [0, { w: 1280, h: 820 }, { x: 70, y: 64, w: 1100, h: 705 }],
  [2, { w: 1280, h: 820 }, { x: 122, y: 116, w: 1100, h: 705 }],
  [99, { w: 1000, h: 700 }, { x: 640, y: 500, w: 900, h: 602 }],
  [0, { w: 340, h: 200 }, { x: 12, y: 12, w: 360, h: 320 }],
])('window %i opens within the page %o', (index, page, rect) =>
  expect(firstWindowRect(index, page)).toEqual(rect),
)

it('windows stay within reach', () => {
  const page = { w: 1000, h: 800 }
  const limits = { keep: { w: 120, h: 48 }, min: { w: 360, h: 300 } }
  const rect = { x: 100, y: 100, w: 500, h: 400 }
  expect(movedRect(rect, -500, -500, page, limits)).toEqual({ ...rect, x: 0, y: 0 })
  // The kept strip sets the limit: 1000 - 120 = 880 and 800 - 48 = 752.
  expect(movedRect(rect, 5000, 5000, page, limits)).toEqual({ ...rect, x: 880, y: 752 })
  expect(resizedRect(rect, -500, -500, page, limits)).toEqual({ ...rect, w: 360, h: 300 })
  // Here the limit is a share of the page, whatever the window's position: 0.96 * 1000 = 960 and
  // 0.94 * 800 = 752.
  expect(resizedRect(rect, 5000, 5000, page, limits)).toEqual({ ...rect, w: 960, h: 752 })
  // In a page that became smaller, none of its buttons lies outside.
  expect(fittedRect(rect, { w: 580, h: 300 })).toEqual({ x: 80, y: 0, w: 500, h: 300 })
  expect(fittedRect(rect, page)).toEqual(rect)
})

const all = () => [...document.querySelectorAll<HTMLElement>('[data-act=cf-window]')]
const levels = () => all().map((one) => one.style.getPropertyValue('--level'))
const act = (name: string, at = 0) => document.querySelectorAll<HTMLElement>(`[data-act=${name}]`)[at]!

it('a press brings a window to the front, and Escape closes only that one', () => {
  const close = [vi.fn(), vi.fn()]
  const board = vi.fn()
  const Board = () => {
    useEscape(board, 'modal')
    return null
  }
  const Both = ({ second = true }) => (
    <>
      <Board />
      <FloatingWindow title="题图" onClose={close[0]!}>
        <p>第一张</p>
      </FloatingWindow>
      {second && (
        <FloatingWindow title="导图" index={1} onClose={close[1]!}>
          <p>第二张</p>
        </FloatingWindow>
      )}
    </>
  )
  const { rerender } = render(<Both />)
  // Each window raises itself when it mounts, so the later one lies on top and is the one Escape
  // closes.
  expect(levels()).toEqual(['0', '1'])
  const calls = () => close.map((one) => one.mock.calls.length)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(calls()).toEqual([0, 1])
  // `onClose` is a mock and removes nothing, so the window is taken away here. The store's
  // `active` keeps the id that is gone, which leaves the first window with its empty Escape
  // handler instead of `onClose`.
  rerender(<Both second={false} />)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(calls()).toEqual([0, 1])
  // Nor what lies below the window that is left.
  expect(board).not.toHaveBeenCalled()
  fireEvent.pointerDown(screen.getByText('第一张'))
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(calls()).toEqual([1, 1])
  rerender(<Both />)
  // The second window came to the front by mounting again, so this press has to put the first one
  // back above it.
  fireEvent.pointerDown(screen.getByText('第一张'))
  expect(levels()).toEqual(['1', '0'])
})

it('a window is dragged by its head, comes back from full size, and keeps its content while minimised', () => {
  const close = vi.fn()
  const view = (calls: number) => (
    <FloatingWindow title="题图" calls={calls} onClose={close}>
      <input aria-label="笔记" />
    </FloatingWindow>
  )
  const { rerender } = render(view(0))
  const place = () => [all()[0]!.style.left, all()[0]!.style.width]
  const selects: boolean[] = []
  const drag = (name: string) => {
    fireEvent.pointerDown(act(name), { pointerId: 1, clientX: 10, clientY: 10 })
    fireEvent.pointerMove(window, { pointerId: 1, clientX: 40, clientY: 10 })
    selects.push(fireEvent(document.body, new Event('selectstart', { bubbles: true, cancelable: true })))
    fireEvent.pointerUp(window, { pointerId: 1 })
    // This move comes after the release; if the listeners were still there, the window would jump
    // by 390 pixels.
    fireEvent.pointerMove(window, { pointerId: 1, clientX: 400, clientY: 10 })
  }
  drag('cf-drag')
  drag('cf-resize')
  // Each drag goes 30 pixels to the right: the head takes the left edge from 70 to 100, the grip
  // the width from 1100 to 1130, still below the limit of 1229.
  expect(place()).toEqual(['100px', '1130px'])
  fireEvent.click(act('cf-max'))
  drag('cf-drag')
  expect(act('cf-resize')).toBeUndefined()
  // Text that was selected on the way would be what the next press drags; beside a window that stays it can be selected.
  expect(selects).toEqual([false, false, true])
  fireEvent.click(act('cf-max'))
  expect(place()).toEqual(['100px', '1130px'])

  fireEvent.change(screen.getByLabelText('笔记'), { target: { value: '辅助线' } })
  fireEvent.click(act('cf-min'))
  // A minimised window has neither of its Escape handlers switched on.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(close).not.toHaveBeenCalled()
  fireEvent.click(act('cf-restore'))
  expect(all()[0]!.dataset.floatMode).toBe('normal')
  // Asked for once more, it comes out of its pill by itself.
  fireEvent.click(act('cf-min'))
  // Going from 0 to 1 is what reopens it; the same number again would do nothing. The text
  // survives because the pill is shown beside the hidden section, which stays mounted.
  rerender(view(1))
  expect(all()[0]!.dataset.floatMode).toBe('normal')
  expect(screen.getByLabelText<HTMLInputElement>('笔记').value).toBe('辅助线')
})

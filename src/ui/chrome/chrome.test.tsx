/*
 * Tests the window modes, head buttons, pill and confirm dialog by what a user would meet:
 * elements are found by their `data-act` mark, and events are fired at them. Queries go through
 * the whole document because the pill and the dialog are portals into the body, outside the
 * container of `render`.
 */
import { act, cleanup, fireEvent, render, renderHook } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { ConfirmDialog } from './ConfirmDialog'
import { MinimizedPill } from './MinimizedPill'
import { ModalChrome } from './ModalChrome'
import { PanelChromeButtons } from './PanelChromeButtons'
import { useFloatWindowMode, useModalWindowMode } from './windowMode'

// Unmounts after each test; a leftover portal would otherwise be the first match for the next
// `at`.
afterEach(cleanup)

/**
 * Gives the first match only, so marks that repeat, such as `confirm-check`, mean the first row.
 */
const at = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!
/**
 * The tooltip first, then the accessible name; they differ where a button passes its own `title`.
 */
const words = (name: string) => [at(name).title, at(name).getAttribute('aria-label')]

describe('window modes', () => {
  it('of a modal dialog', () => {
    const { result } = renderHook(() => useModalWindowMode('full'))
    const modes = (['toggleMin', 'restore', 'toggleFull', 'toggleMin', 'toggleMin'] as const).map(
      (change) => {
        // Each change gets its own `act`, so the next one is read from a hook that has already
        // rendered again.
        act(() => result.current[change]())
        return result.current.mode
      },
    )
    // From `full`, `restore` goes back to `full` and not to `normal`. After `toggleFull` has led
    // to `normal`, minimising twice ends there again.
    expect(modes).toEqual(['min', 'full', 'normal', 'min', 'normal'])
  })

  it('of a floating panel, which remembers only its normal place', () => {
    const { result } = renderHook(() => useFloatWindowMode())
    const place = { x: 70, y: 64, w: 1100, h: 700 }
    act(() => result.current.leaveNormal(place))
    act(() => result.current.toggleMin())
    // Reported while minimised, so it must not replace the remembered place; the same is tried
    // below while maximised.
    act(() => result.current.leaveNormal({ x: 0, y: 0, w: 1, h: 1 }))
    act(() => result.current.toggleMax())
    expect(result.current.isFull).toBe(true)
    act(() => result.current.leaveNormal({ x: 0, y: 0, w: 1, h: 1 }))
    expect(result.current.normalRect).toEqual(place)
    act(() => result.current.toggleMax())
    expect(result.current.mode).toBe('normal')
  })
})

describe('chrome buttons', () => {
  // Shared by the tests of this group and not reset, so the single call of `onMax` expected below
  // holds only while no other test here clicks that button.
  const calls = { onMin: vi.fn(), onFull: vi.fn(), onMax: vi.fn(), onClose: vi.fn() }

  it('name what they do in each mode', () => {
    const { rerender } = render(<ModalChrome mode="normal" {...calls} />)
    expect([words('modal-min'), words('modal-fs'), words('modal-close')]).toEqual([
      ['最小化', '最小化'],
      ['全屏', '全屏'],
      ['关闭', '关闭'],
    ])
    expect(at('modal-close').textContent).toBe('✕')
    rerender(<ModalChrome mode="full" {...calls} />)
    expect(words('modal-fs')).toEqual(['退出全屏', '退出全屏'])

    rerender(<PanelChromeButtons prefix="cf" mode="normal" {...calls} />)
    expect(words('cf-min')).toEqual(['最小化（收成右下角的小药丸）', '最小化'])
    expect(words('cf-max')).toEqual(['最大化（铺满窗口）', '最大化'])
    rerender(<PanelChromeButtons prefix="cf" mode="full" {...calls} />)
    expect(words('cf-max')).toEqual(['向下还原', '向下还原'])
  })

  it('start no drag of the head around them', () => {
    const drag = vi.fn()
    render(
      <div onPointerDown={drag} onMouseDown={drag} onTouchStart={drag}>
        <PanelChromeButtons prefix="cf" mode="normal" {...calls} />
      </div>,
    )
    for (const press of [fireEvent.pointerDown, fireEvent.mouseDown, fireEvent.touchStart])
      press(at('cf-max'))
    // All three kinds of press count, since a host may start its drag from any of them. The click
    // after them must still get through.
    expect(drag).not.toHaveBeenCalled()
    fireEvent.click(at('cf-max'))
    expect(calls.onMax).toHaveBeenCalledTimes(1)
  })

  it('let the pill close its host without showing it first', () => {
    const restore = vi.fn()
    const close = vi.fn()
    const host = vi.fn()
    render(
      <div onClick={host}>
        <MinimizedPill title="设置" restoreAct="cf-restore" onRestore={restore} onClose={close} />
      </div>,
    )
    fireEvent.click(at('modal-close'))
    expect([restore.mock.calls.length, close.mock.calls.length]).toEqual([0, 1])
    fireEvent.click(at('cf-restore'))
    expect([restore.mock.calls.length, close.mock.calls.length]).toEqual([1, 1])
    // React passes events from a portal on to the parents in the component tree, so the host would
    // hear these clicks if the pill didn't stop them.
    expect(host).not.toHaveBeenCalled()
  })
})

describe('confirm dialog', () => {
  const checks = [
    { key: 'map', label: '思维导图' },
    { key: 'preview', label: '知识清单' },
  ]
  // `extra` is spread last and can replace any default, even the two callbacks that are returned.
  function ask(extra: object = {}) {
    const answer = { onOk: vi.fn(), onCancel: vi.fn() }
    render(<ConfirmDialog title="切换方式" text="确定要切换吗？" {...answer} {...extra} />)
    return answer
  }

  it('answers with an empty list when it offers no choices', () => {
    const { onOk } = ask()
    expect(at('confirm-box').getAttribute('aria-label')).toBe('切换方式')
    fireEvent.click(at('confirm-ok'))
    expect(onOk).toHaveBeenCalledExactlyOnceWith([])
  })

  it('wants at least one choice and names them in the order of the list', () => {
    const { onOk } = ask({ checks })
    const ok = at('confirm-ok') as HTMLButtonElement
    expect(ok.disabled).toBe(true)
    fireEvent.click(at('confirm-check-preview'))
    // The second click takes the tick away again, so the button must go back to disabled.
    fireEvent.click(at('confirm-check-preview'))
    expect(ok.disabled).toBe(true)
    fireEvent.click(at('confirm-check-preview'))
    // Ticked against the order of the list, to show that the answer below follows the list.
    fireEvent.click(at('confirm-check-map'))
    fireEvent.click(ok)
    expect(onOk).toHaveBeenCalledExactlyOnceWith(['map', 'preview'])
  })

  it('cancels by a click beside the box only', () => {
    const { onCancel } = ask({ checks })
    // No press comes before these clicks, so what holds back the cancel is that their target isn't
    // the mask itself.
    for (const inside of ['confirm-text', 'confirm-check', 'confirm-box']) fireEvent.click(at(inside))
    expect(onCancel).not.toHaveBeenCalled()

    // Text is selected in the box and the button let go outside it.
    fireEvent.pointerDown(at('confirm-text'))
    fireEvent.click(at('confirm-mask'))
    expect(onCancel).not.toHaveBeenCalled()

    // The click before has cleared the memory of the press inside; this press begins and ends on
    // the mask and therefore cancels.
    fireEvent.pointerDown(at('confirm-mask'))
    fireEvent.click(at('confirm-mask'))
    expect(onCancel).toHaveBeenCalledTimes(1)
  })

  it('takes Escape before the page, except from an input method', () => {
    const field = vi.fn()
    const page = vi.fn()
    const input = document.body.appendChild(document.createElement('input'))
    input.addEventListener('keydown', field)
    window.addEventListener('keydown', page)
    const { onCancel } = ask()

    // While an input method is composing, Escape belongs to it: the dialog stays, and both field
    // and page hear the key.
    fireEvent.keyDown(input, { key: 'Escape', isComposing: true })
    expect([onCancel, field, page].map((heard) => heard.mock.calls.length)).toEqual([0, 1, 1])
    fireEvent.keyDown(input, { key: 'Escape' })
    // Only the cancel count rises. Field and page stay at 1, so the dialog has to catch the key
    // before it reaches the field.
    expect([onCancel, field, page].map((heard) => heard.mock.calls.length)).toEqual([1, 1, 1])

    // `cleanup` knows only what was rendered; the listener and the field were added by hand and
    // would reach later tests.
    window.removeEventListener('keydown', page)
    input.remove()
  })
})

/** Watches for text that the pupil selects to do something with it. */
import { useCallback, useEffect, useState, type RefObject } from 'react'
import { selectedText, selectParagraph } from './selectedText'

/** Selected text, and the place in the window where its bar belongs. */
export type SelectionTarget = {
  text: string
  x: number
  y: number
  /** What was pressed for it; the next Tab leads from there into the bar. */
  source?: HTMLElement
}

const TOUCH_MS = 140
const SETTLE_MS = 340
/** A press on the bar may move the selection a little; that is no new one. */
const BAR_MS = 1500

/** Whether a press hit the bar above a selection. */
export const onBar = ({ target }: Event): boolean =>
  target instanceof Element && target.closest('[data-act=sel-bar]') !== null

/** A container that isn't there yet holds nothing. */
function selectedIn(container: HTMLElement | null): SelectionTarget | null {
  const selection = getSelection()
  if (!selection || selection.isCollapsed || !selection.toString().trim()) return null
  const range = selection.getRangeAt(0)
  // A triple click selects up to the very start of whatever follows, which may lie outside.
  const node = range.endOffset ? range.commonAncestorContainer : range.startContainer
  const element = node instanceof Element ? node : node.parentElement
  if (element?.closest('input, textarea, select, [contenteditable]:not([contenteditable=false])')) return null
  if (!container?.contains(element)) return null
  const { left, top, width, height } = range.getBoundingClientRect()
  if (!width && !height) return null
  const text = selectedText(selection)
  if (!text) return null
  return { text, x: left + Math.min(width / 2, 240), y: top }
}

/** What is selected inside an element, until the page scrolls or loses the focus. */
export function useTextSelection(container: RefObject<HTMLElement | null>): {
  target: SelectionTarget | null
  clear: () => void
} {
  const [target, setTarget] = useState<SelectionTarget | null>(null)
  const clear = useCallback(() => {
    // Whatever is pressed or let go next would bring the bar back.
    if (selectedIn(container.current)) getSelection()?.removeAllRanges()
    setTarget(null)
  }, [container])

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    let touched = false
    let pressedBar = -Infinity
    const check = () => setTarget(selectedIn(container.current))
    const hide = () => setTarget(null)
    const checkIn = (ms: number) => {
      clearTimeout(timer)
      timer = setTimeout(check, ms)
    }
    const released = (event: MouseEvent | KeyboardEvent) => {
      if (onBar(event)) return
      const selection = getSelection()
      if (event.type === 'mouseup' && event.detail === 3 && selection) selectParagraph(selection)
      check()
    }
    const listeners = new AbortController()
    const { signal } = listeners
    document.addEventListener('mouseup', released, { signal })
    document.addEventListener('keyup', released, { signal })
    document.addEventListener(
      'pointerdown',
      (event) => {
        if (onBar(event)) pressedBar = performance.now()
      },
      { capture: true, signal },
    )
    document.addEventListener(
      'touchend',
      (event) => {
        if (onBar(event)) return
        touched = true
        checkIn(TOUCH_MS)
      },
      { signal },
    )
    document.addEventListener(
      'selectionchange',
      () => {
        // A mouse or a key says when it is done; the handles of a touch screen don't.
        if (touched && performance.now() - pressedBar >= BAR_MS) checkIn(SETTLE_MS)
      },
      { signal },
    )
    window.addEventListener('scroll', hide, { capture: true, signal })
    window.addEventListener('blur', hide, { signal })
    return () => {
      clearTimeout(timer)
      listeners.abort()
    }
  }, [container])

  return { target, clear }
}

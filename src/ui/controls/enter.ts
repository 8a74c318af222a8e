import type { KeyboardEvent, KeyboardEventHandler } from 'react'

type Box = HTMLInputElement | HTMLTextAreaElement

/**
 * Calls `onEnter` with the text when Enter is pressed, but not when that key only confirms what an input method
 * composes. In a text area Shift+Enter still starts a new line.
 */
export function withEnter<T extends Box>(
  onEnter: ((text: string) => void) | undefined,
  onKeyDown: KeyboardEventHandler<T> | undefined,
) {
  if (!onEnter) return onKeyDown
  return (event: KeyboardEvent<T>) => {
    onKeyDown?.(event)
    if (event.defaultPrevented || event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing)
      return
    event.preventDefault()
    // A key held down must not send twice.
    if (!event.repeat) onEnter(event.currentTarget.value)
  }
}

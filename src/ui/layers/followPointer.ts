import type { PointerEvent as Press } from 'react'

/**
 * Reports how far the pointer has travelled since a press, until it is released anywhere. The captured pointer keeps
 * reporting over frames too. The element needs `touch-action: none`, so that the page doesn't scroll under a finger.
 * It selects no text on its way, which the next press would drag instead of what it took hold of.
 */
export function followPointer(
  press: Press<Element>,
  move: (dx: number, dy: number, event: PointerEvent) => void,
  end?: (event: PointerEvent) => void,
) {
  if (press.button !== 0) return
  const { pointerId, clientX, clientY } = press
  press.currentTarget.setPointerCapture?.(pointerId)
  const listeners = new AbortController()
  const on = (type: 'pointermove' | 'pointerup' | 'pointercancel', act: (event: PointerEvent) => void) =>
    window.addEventListener(type, (event) => event.pointerId === pointerId && act(event), {
      capture: true,
      signal: listeners.signal,
    })
  for (const type of ['selectstart', 'dragstart'])
    window.addEventListener(type, (event) => event.preventDefault(), {
      capture: true,
      signal: listeners.signal,
    })
  const stop = (event: PointerEvent) => {
    listeners.abort()
    end?.(event)
  }
  on('pointermove', (event) => move(event.clientX - clientX, event.clientY - clientY, event))
  on('pointerup', stop)
  on('pointercancel', stop)
}

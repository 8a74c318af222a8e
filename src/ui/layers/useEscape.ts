import { useEffectEvent, useLayoutEffect } from 'react'
import { useHere } from './here'

/** Who takes Escape first, from last to first; among equals, the one that opened last. */
const order = ['modal', 'floating', 'confirm', 'update', 'popup'] as const
type Level = (typeof order)[number]

type Layer = { level: Level; close: () => void }
let layers: Layer[] = []

const topmost = () =>
  layers.reduce<Layer | undefined>(
    (top, layer) => (top && order.indexOf(layer.level) < order.indexOf(top.level) ? top : layer),
    undefined,
  )

/** The open list of a select has the focus and closes by itself; an input method drops its candidates. */
const takenElsewhere = (event: KeyboardEvent) =>
  event.isComposing || document.activeElement instanceof HTMLOptionElement

/** Whatever lies above the modal dialogs takes the key before any element of the page sees it. */
function beforePage(event: KeyboardEvent) {
  const top = topmost()
  if (event.key !== 'Escape' || !top || top.level === 'modal' || takenElsewhere(event)) return
  event.stopPropagation()
  // Holding the key down closes one layer, not all of them.
  if (!event.repeat) top.close()
}

/** A modal dialog gets the key only when nothing inside it wanted it. */
function afterPage(event: KeyboardEvent) {
  const top = topmost()
  if (event.key !== 'Escape' || top?.level !== 'modal' || takenElsewhere(event)) return
  if (!event.repeat && !event.defaultPrevented) top.close()
}

/** Calls `close` on Escape while this is the top-most open layer of the page. */
export function useEscape(close: () => void, level: Level, open = true) {
  const run = useEffectEvent(close)
  // What the pupil can't see must not be what the key closes.
  const here = useHere()
  // A layer that is gone from the page must not take the very next press, so this can't wait for the screen.
  useLayoutEffect(() => {
    if (!open || !here) return
    const layer: Layer = { level, close: () => run() }
    if (layers.length === 0) {
      window.addEventListener('keydown', beforePage, true)
      window.addEventListener('keydown', afterPage)
    }
    layers.push(layer)
    return () => {
      layers = layers.filter((one) => one !== layer)
      if (layers.length > 0) return
      window.removeEventListener('keydown', beforePage, true)
      window.removeEventListener('keydown', afterPage)
    }
  }, [level, open, here])
}

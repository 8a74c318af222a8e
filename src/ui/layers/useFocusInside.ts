import { useLayoutEffect, useState, type RefObject } from 'react'

const boxes: HTMLElement[] = []

/**
 * Brings the focus into a box when it opens and back to where it was when it closes. An element marked
 * `data-first-focus` gets it, else one that took the focus itself, else the box.
 */
export function useFocusInside(ref: RefObject<HTMLElement | null>, open = true) {
  // An `autoFocus` inside the box acts before any effect, so this is the last moment to see where the focus was.
  const [opener] = useState(() => document.activeElement)

  useLayoutEffect(() => {
    const box = ref.current
    if (!box || !open) return
    const before = box.contains(document.activeElement) ? opener : document.activeElement
    const first = box.querySelector<HTMLElement>('[data-first-focus]')
    if (first) first.focus()
    else if (!box.contains(document.activeElement)) box.focus()
    boxes.push(box)
    return () => {
      boxes.splice(boxes.indexOf(box), 1)
      const now = document.activeElement
      // Somebody may have moved the focus on purpose.
      if (now && now !== document.body && !box.contains(now)) return
      if (before instanceof HTMLElement && before !== document.body && before.isConnected) before.focus()
      if (document.activeElement === document.body || box.contains(document.activeElement))
        boxes.at(-1)?.focus()
    }
  }, [ref, open, opener])
}

/** What had the focus last, also once it is gone from the page. */
let last: Element | undefined
document.addEventListener('focusin', ({ target }) => void (last = target as Element))

/**
 * The `ref` of what the pupil uses next when a button goes with its own press, as the cover of an answer does: the
 * focus would fall to the page, where no key does anything. Nothing scrolls for it.
 */
export function takeLostFocus(next: HTMLElement | null) {
  const now = document.activeElement
  const lost = now === document.body ? last?.isConnected === false : now?.matches(':disabled')
  if (lost) next?.focus({ preventScroll: true })
}

/** Moves the focus to the first or last element of a box that takes it. */
export function focusEdge(box: HTMLElement | null, edge: 'first' | 'last') {
  const all = [...(box?.querySelectorAll<HTMLElement>('*') ?? [])]
  if (edge === 'last') all.reverse()
  for (const element of all) {
    if (element.getAttribute('tabindex') === '-1') continue
    // Only the browser knows what is hidden, disabled or scrollable: trying is the sure test.
    element.focus()
    if (document.activeElement === element) return
  }
  box?.focus()
}

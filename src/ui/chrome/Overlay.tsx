import { useLayoutEffect, useRef, type ComponentProps, type KeyboardEvent, type SyntheticEvent } from 'react'
import { createPortal } from 'react-dom'
import { cx } from '../controls/cx'
import type { DataAttributes } from '../controls/types'
import { useHere } from '../layers/here'
import { useEscape } from '../layers/useEscape'
import { focusEdge, useFocusInside } from '../layers/useFocusInside'
import { stop } from './presses'
import styles from './Overlay.module.css'

type OverlayProps = ComponentProps<'div'> & {
  level: 'modal' | 'confirm' | 'update'
  /** Escape, while nothing lies above. */
  onEscape: () => void
  /** A click beside the box. */
  onMask: () => void
  mask?: DataAttributes & { className?: string }
  /** Keeps the box in the page with all its state, unseen, and lets every press through to the page below. */
  away?: boolean
  /** The box fills the window. */
  whole?: boolean
}

/** The dialogs of the page, from the lowest to the one that was opened or brought back last. */
const stack = new Set<HTMLElement>()

/** None is moved in the document: the browser crashes when a list of suggestions moves with its field. */
function toFront(mask: HTMLElement): void {
  stack.delete(mask)
  stack.add(mask)
  let place = 0
  for (const one of stack) one.style.setProperty('--place', String(place++))
}

/** A box over a dimmed page: it holds the focus, gives it back, and keeps its presses from the host around it. */
export function Overlay(props: OverlayProps) {
  const { level, onEscape, onMask, mask, away: minimised = false, whole = false, className, ...rest } = props
  const here = useHere()
  const away = minimised || !here
  const box = useRef<HTMLDivElement>(null)
  useEscape(onEscape, level, !away)
  useFocusInside(box, !away)

  // One that comes back belongs above those that were opened meanwhile.
  useLayoutEffect(() => {
    if (!minimised) toFront(box.current!.parentElement!)
  }, [minimised])
  useLayoutEffect(() => {
    const mask = box.current!.parentElement!
    return () => void stack.delete(mask)
  }, [])

  // Selecting text and letting go beside the box also ends in a click on the mask.
  const pressedInside = useRef(false)
  const press = (event: SyntheticEvent) => {
    pressedInside.current = event.target !== event.currentTarget
    event.stopPropagation()
  }
  const click = (event: SyntheticEvent) => {
    event.stopPropagation()
    if (event.target === event.currentTarget && !pressedInside.current) onMask()
    pressedInside.current = false
  }
  const key = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') event.stopPropagation()
  }
  const guard = (edge: 'first' | 'last') =>
    !away && (
      <span tabIndex={0} aria-hidden className={styles.guard} onFocus={() => focusEdge(box.current, edge)} />
    )

  return createPortal(
    <div
      {...mask}
      className={cx(styles.mask, styles[level], away && styles.away, whole && styles.whole, mask?.className)}
      onPointerDown={press}
      onMouseDown={stop}
      onTouchStart={stop}
      onClick={click}
      onKeyDown={key}
    >
      {guard('last')}
      <div
        role="dialog"
        aria-modal={!away}
        tabIndex={-1}
        {...rest}
        ref={box}
        className={cx(styles.box, className)}
      />
      {guard('first')}
    </div>,
    document.body,
  )
}

import {
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useRef,
  type ComponentProps,
  type RefObject,
} from 'react'
import { useEscape } from '../layers/useEscape'
import { useFocusInside } from '../layers/useFocusInside'
import { cx } from './cx'
import styles from './Popover.module.css'

type PopoverProps = ComponentProps<'div'> & {
  /** What it hangs on. */
  anchor: RefObject<HTMLElement | null>
  onClose: () => void
  align?: 'start' | 'end'
}

/** A small surface beside a control, above everything else. A press elsewhere, Escape or Tab out of it closes it. */
export function Popover({ anchor, onClose, align = 'start', className, ...rest }: PopoverProps) {
  const ref = useRef<HTMLDivElement>(null)
  const name = `--anchor${useId().replace(/[^a-zA-Z0-9]/g, '_')}`
  useEscape(onClose, 'popup')

  useLayoutEffect(() => {
    const box = ref.current
    const at = anchor.current
    at?.style.setProperty('anchor-name', name)
    box?.style.setProperty('position-anchor', name)
    if (box && 'showPopover' in box) box.showPopover()
    return () => {
      at?.style.removeProperty('anchor-name')
    }
  }, [anchor, name])
  useFocusInside(ref)

  const leave = useEffectEvent((event: Event) => {
    const to = event.target as Node
    if (!ref.current?.contains(to) && !anchor.current?.contains(to)) onClose()
  })
  useEffect(() => {
    const listener = (event: Event) => leave(event)
    document.addEventListener('pointerdown', listener, true)
    document.addEventListener('focusin', listener)
    return () => {
      document.removeEventListener('pointerdown', listener, true)
      document.removeEventListener('focusin', listener)
    }
  }, [])

  return (
    <div
      tabIndex={-1}
      // In the page it lies inside the card or row that opened it, which must not take its clicks for its own.
      onClick={(event) => event.stopPropagation()}
      {...rest}
      ref={ref}
      popover="manual"
      className={cx(styles.popover, align === 'end' && styles.end, className)}
    />
  )
}

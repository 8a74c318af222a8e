/*
 * Lays out a side column, a grip and a main area, with the column's width and open state held by
 * the caller. Dragging and arrow keys both end in `set`, which keeps the width within its limits
 * before reporting it. Double click, Enter and the expand button ask for opening or closing
 * through `onOpen`.
 */
import { useRef, type ComponentProps, type KeyboardEvent, type ReactNode } from 'react'
import { followPointer } from '../layers/followPointer'
import { cx } from './cx'
import type { DataAttributes } from './types'
import styles from './SplitPane.module.css'

type SplitPaneProps = Omit<ComponentProps<'div'>, 'onChange'> & {
  /** The column at the left; the children fill the rest. */
  side: ReactNode
  /** The width of the column in percent. */
  value: number
  onValue: (percent: number) => void
  min?: number
  max?: number
  open?: boolean
  /** Given where the column can be closed: by a double click on the grip, or Enter. */
  onOpen?: (open: boolean) => void
  grip?: DataAttributes & { title?: string }
  /** The button that brings the closed column back. */
  expand?: DataAttributes & { title: string }
}

/**
 * Percentage points for each key press.
 */
const steps: Record<string, number> = { ArrowLeft: -2, ArrowRight: 2 }

/** Two areas side by side with a grip between them. */
export function SplitPane(props: SplitPaneProps) {
  const { side, value, onValue, min = 18, max = 60, open = true, onOpen, ...others } = props
  const { grip, expand, className, children, ...rest } = others
  const box = useRef<HTMLDivElement>(null)
  const set = (percent: number) => onValue(Math.min(max, Math.max(min, percent)))
  const key = (event: KeyboardEvent) => {
    // Keys pressed on the expand button bubble up to the grip. Without this check, Enter there
    // would toggle here and have its default click prevented.
    if (event.target !== event.currentTarget) return
    // False while the column is closed, so arrows can't change a width that isn't seen.
    const step = open && steps[event.key]
    // A held Enter falls through to `return`; its repeats would otherwise flip the column open and
    // shut.
    if (step) set(value + step)
    else if (event.key === 'Enter' && !event.repeat) onOpen?.(!open)
    else return
    event.preventDefault()
  }
  return (
    <div {...rest} ref={box} className={cx(styles.split, className)}>
      {open && (
        <div className={styles.side} style={{ width: `${value}%` }}>
          {side}
        </div>
      )}
      <div
        role="separator"
        tabIndex={0}
        aria-orientation="vertical"
        aria-label="左栏宽度"
        aria-valuenow={open ? Math.round(value) : 0}
        aria-valuemin={min}
        aria-valuemax={max}
        title={onOpen ? '拖动调整宽度，双击收起/展开' : '拖动调整宽度'}
        {...grip}
        className={cx(styles.grip, !open && styles.closed)}
        onKeyDown={key}
        onDoubleClick={() => onOpen?.(!open)}
        onPointerDown={(press) => {
          if (!open) return
          followPointer(press, (_dx, _dy, event) => {
            // The pointer's place in the whole box becomes the percentage: at x = 340 in a box
            // that starts at 100 and is 800 wide, 240 / 800 gives 30. A box without width is
            // skipped, since it would divide by zero.
            const { left, width } = box.current?.getBoundingClientRect() ?? { left: 0, width: 0 }
            if (width) set(((event.clientX - left) / width) * 100)
          })
        }}
      >
        {!open && expand && (
          <button
            type="button"
            {...expand}
            aria-label={expand.title}
            className={styles.expand}
            onClick={() => onOpen?.(true)}
            onDoubleClick={(event) => event.stopPropagation()}
          >
            ›
          </button>
        )}
      </div>
      <div className={styles.main}>{children}</div>
    </div>
  )
}

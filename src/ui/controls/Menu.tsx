/*
 * Opens a popover with a list of actions from a button that the caller draws. `Menu` holds the
 * open state and hands the button its properties through `children`; the same ref then anchors the
 * popover. Picking an item closes the menu and runs the item's `onPick`.
 */
import { useRef, useState, type ReactElement, type ReactNode, type Ref } from 'react'
import { cx } from './cx'
import { Popover } from './Popover'
import { rove } from './rove'
import { dataAttributesOf, type DataAttributes } from './types'
import styles from './Popover.module.css'

type MenuItem =
  | 'line'
  | (DataAttributes & {
      label: string
      /** A quieter second line that says when to pick it. */
      hint?: string
      icon?: ReactNode
      title?: string
      disabled?: boolean
      danger?: boolean
      onPick: () => void
    })

/**
 * All of these belong on the button: without `ref` the popover has no element to stand at, and
 * without `onClick` nothing opens it.
 */
type Trigger = {
  ref: Ref<HTMLButtonElement>
  'aria-haspopup': 'menu'
  'aria-expanded': boolean
  onClick: () => void
}

type MenuProps = {
  label: string
  items: readonly MenuItem[]
  align?: 'start' | 'end'
  /** The button that opens it: spread the given properties on it. */
  children: (trigger: Trigger) => ReactElement
}

export function Menu({ label, items, align, children }: MenuProps) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  const close = () => setOpen(false)
  // The item marked to take the focus first. Lines and disabled items are passed over: for a line,
  // a disabled item and an enabled one this is 2. If none can be picked it is -1, which matches no
  // item.
  const first = items.findIndex((item) => item !== 'line' && !item.disabled)
  return (
    <>
      {children({
        ref: anchor,
        'aria-haspopup': 'menu',
        'aria-expanded': open,
        onClick: () => setOpen(!open),
      })}
      {open && (
        <Popover
          role="menu"
          aria-label={label}
          anchor={anchor}
          align={align}
          onClose={close}
          onKeyDown={rove}
          className={styles.menu}
        >
          {items.map((item, at) =>
            item === 'line' ? (
              <hr key={at} className={styles.line} />
            ) : (
              <button
                key={at}
                {...dataAttributesOf(item)}
                type="button"
                role="menuitem"
                title={item.title}
                disabled={item.disabled}
                data-first-focus={at === first || undefined}
                className={cx(styles.item, item.danger && styles.danger)}
                onClick={() => {
                  // Closing is asked for first, so the menu goes away even if `onPick` throws.
                  // React applies the change after the handler, so the item is still mounted while
                  // `onPick` runs.
                  close()
                  item.onPick()
                }}
              >
                {item.icon}
                {item.hint ? (
                  <span>
                    {item.label}
                    <small className={styles.hint}>{item.hint}</small>
                  </span>
                ) : (
                  item.label
                )}
              </button>
            ),
          )}
        </Popover>
      )}
    </>
  )
}

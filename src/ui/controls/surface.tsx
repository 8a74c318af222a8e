import { createContext, useContext, type ComponentProps, type MouseEvent } from 'react'
import { cx } from './cx'
import styles from './Card.module.css'

export type Pickable = {
  on?: boolean
  /** Called by a click anywhere on the surface and by its title, which is the button for the keyboard. */
  onPick?: () => void
}

const controls = 'button, a, input, select, textarea, label'

/** What was selected when the last press on a surface began. */
let before = ''

/**
 * The presses of a surface: controls inside keep their own, and selecting text is no click. A click on text that was
 * selected before is one.
 */
export function pickBy(onPick: (() => void) | undefined) {
  if (!onPick) return undefined
  return {
    onPointerDownCapture: () => {
      before = String(getSelection())
    },
    onClick: (event: MouseEvent<Element>) => {
      const control = (event.target as Element).closest<HTMLElement>(controls)
      const own = !control || !event.currentTarget.contains(control) || control.dataset.pick !== undefined
      const selected = String(getSelection())
      if (own && (event.detail === 0 || !selected || selected === before)) onPick()
    },
  }
}

export const Surface = createContext<Pickable>({})

/** The title of a card or row; a button where the surface can be picked, since the surface itself takes the mouse only. */
export function SurfaceTitle({
  className,
  children,
  ...rest
}: Pick<ComponentProps<'button'>, 'className' | 'title' | 'children'>) {
  const { on, onPick } = useContext(Surface)
  return onPick ? (
    <button
      type="button"
      {...rest}
      data-pick=""
      aria-current={on || undefined}
      className={cx(styles.button, className)}
    >
      {children}
    </button>
  ) : (
    <span {...rest} className={className}>
      {children}
    </span>
  )
}

import { createContext, useContext, type ComponentProps, type MouseEvent } from 'react'
import { cx } from './cx'
import styles from './Card.module.css'

export type Pickable = {
  on?: boolean
  /** Called by a click anywhere on the surface and by its title, which is the button for the keyboard. */
  onPick?: () => void
}

const controls = 'button, a, input, select, textarea, label'

function selectedText(surface: Element): boolean {
  const selection = getSelection()
  return Boolean(selection?.toString() && selection.getRangeAt(0).intersectsNode(surface))
}

/** The click handler of a surface: controls inside keep their own presses, and selecting text is no click. */
export function pickBy(onPick: (() => void) | undefined) {
  if (!onPick) return undefined
  return (event: MouseEvent<Element>) => {
    const control = (event.target as Element).closest<HTMLElement>(controls)
    const own = !control || !event.currentTarget.contains(control) || control.dataset.pick !== undefined
    if (own && (event.detail === 0 || !selectedText(event.currentTarget))) onPick()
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

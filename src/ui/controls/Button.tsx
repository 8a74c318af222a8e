import type { ComponentPropsWithRef, MouseEvent, ReactNode } from 'react'
import { cx } from './cx'
import { Spinner } from './Spinner'
import type { Size } from './types'
import styles from './Button.module.css'

type Common = Omit<ComponentPropsWithRef<'button'>, 'children'> & {
  /** `main` for the one main action, `quiet` beside it, `plain` in rows and heads, `danger` for what can't be undone. */
  look?: 'main' | 'quiet' | 'plain' | 'danger'
  size?: Size
  /** Shows a spinner and takes no presses, but keeps the focus. */
  busy?: boolean
}

type ButtonProps = Common & {
  icon?: ReactNode
  /** Behind the words, for a counter. */
  end?: ReactNode
  /** Fills the width of its place. */
  wide?: boolean
  children: ReactNode
}

export function Button({ icon, end, wide, children, className, busy = false, ...rest }: ButtonProps) {
  return (
    <Base {...rest} busy={busy} className={cx(wide && styles.wide, className)}>
      {busy ? <Spinner /> : icon}
      <span className={styles.label}>{children}</span>
      {end}
    </Base>
  )
}

type IconButtonProps = Common & {
  /** Read out, and shown as tooltip unless a `title` says more. */
  label: string
  children: ReactNode
}

export function IconButton({
  label,
  title,
  look = 'plain',
  busy = false,
  className,
  children,
  ...rest
}: IconButtonProps) {
  return (
    <Base
      {...rest}
      look={look}
      busy={busy}
      aria-label={label}
      title={title ?? label}
      className={cx(styles.square, className)}
    >
      {busy ? <Spinner /> : children}
    </Base>
  )
}

function Base({
  look = 'quiet',
  size = 'm',
  busy = false,
  onClick,
  className,
  ...rest
}: Common & { children: ReactNode }) {
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    // A disabled button would drop the focus, so a busy one stays enabled and does nothing.
    if (busy) event.preventDefault()
    else onClick?.(event)
  }
  return (
    <button
      type="button"
      {...rest}
      data-look={look}
      aria-busy={busy || undefined}
      aria-disabled={busy || undefined}
      onClick={press}
      className={cx(styles.button, styles[look], styles[size], className)}
    />
  )
}

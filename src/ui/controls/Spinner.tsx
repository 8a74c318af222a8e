/*
 * Draws a decorative sign hidden from screen readers, and a status line that sets it before the
 * text describing the wait.
 */
import type { ComponentProps } from 'react'
import { cx } from './cx'
import styles from './Spinner.module.css'

export const Spinner = () => <span className={styles.spinner} aria-hidden />

/** A wait that says what is happening. */
export function Busy({ children, className, ...rest }: ComponentProps<'div'>) {
  return (
    <div role="status" {...rest} className={cx(styles.busy, className)}>
      <Spinner />
      <span>{children}</span>
    </div>
  )
}

import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from './cx'
import styles from './Choices.module.css'

type ChipProps = ComponentPropsWithRef<'button'> & {
  /** Given for chips that switch something on; left out for those that only do something. */
  on?: boolean
  icon?: ReactNode
  /** For young pupils. */
  large?: boolean
}

export function Chip({ on, icon, large, className, children, ...rest }: ChipProps) {
  return (
    <button
      type="button"
      {...rest}
      aria-pressed={on}
      className={cx(styles.chip, large && styles.l, className)}
    >
      {icon}
      <span>{children}</span>
    </button>
  )
}

export const Chips = ({ className, ...rest }: ComponentPropsWithRef<'div'>) => (
  <div {...rest} className={cx(styles.chips, className)} />
)

import type { ComponentProps, ReactNode } from 'react'
import { cx } from './cx'
import type { Tone } from './types'
import styles from './Badge.module.css'

type BadgeProps = ComponentProps<'span'> & { tone?: Tone; icon?: ReactNode }

/** A state in one or two words. */
export const Badge = ({ tone = 'neutral', icon, className, children, ...rest }: BadgeProps) => (
  <span {...rest} className={cx(styles.badge, styles[tone], className)}>
    {icon}
    {children}
  </span>
)

type CounterProps = ComponentProps<'span'> & {
  n: number
  /** For plain amounts that ask for nothing. */
  calm?: boolean
}

/** A number on a button or tab: nothing at 0, "99+" above 99. */
export const Counter = ({ n, calm, className, ...rest }: CounterProps) =>
  n > 0 ? (
    <span {...rest} className={cx(styles.counter, calm && styles.calm, className)}>
      {n > 99 ? '99+' : n}
    </span>
  ) : null

import type { ComponentProps, ReactNode } from 'react'
import { cx } from '../ui/controls/cx'
import styles from './Group.module.css'

type GroupProps = Omit<ComponentProps<'section'>, 'title'> & {
  title: ReactNode
  hint?: ReactNode
  /** Beside the title. */
  end?: ReactNode
}

/** One heading of a category with what belongs to it. */
export const Group = ({ title, hint, end, className, children, ...rest }: GroupProps) => (
  <section {...rest} className={cx(styles.group, className)}>
    <header className={styles.head}>
      <h3>{title}</h3>
      {end}
    </header>
    {hint && <p className={styles.hint}>{hint}</p>}
    {children}
  </section>
)

/** Controls side by side that belong together. */
export const Line = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className={cx(styles.line, className)} />
)

/** Fields that are no wider than what is typed into them. */
export const Narrow = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className={cx(styles.narrow, className)} />
)

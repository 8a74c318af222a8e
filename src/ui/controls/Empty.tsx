import type { ComponentProps, ReactNode } from 'react'
import { cx } from './cx'
import { Sprout } from './Sprout'
import styles from './Empty.module.css'

type EmptyProps = Omit<ComponentProps<'div'>, 'title'> & {
  title: ReactNode
  /** What to do, so that something comes here. */
  text?: ReactNode
  /** In place of the notebook with the leaf; `null` for small places. */
  art?: ReactNode
  /** The button that does it. */
  children?: ReactNode
}

export const Empty = ({ title, text, art = <Sprout />, className, children, ...rest }: EmptyProps) => (
  <div {...rest} className={cx(styles.empty, className)}>
    {art && <div className={styles.art}>{art}</div>}
    <div className={styles.title}>{title}</div>
    {text && <div className={styles.text}>{text}</div>}
    {children && <div className={styles.action}>{children}</div>}
  </div>
)

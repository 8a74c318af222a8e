import type { ComponentProps } from 'react'
import { cx } from './cx'
import styles from './Progress.module.css'

/** Grey lines in place of text that is about to come. */
export const Skeleton = ({ lines = 3, className, ...rest }: ComponentProps<'div'> & { lines?: number }) => (
  <div role="status" aria-label="正在加载" {...rest} className={cx(styles.skeleton, className)}>
    {Array.from({ length: lines }, (_, line) => (
      <div key={line} className={styles.bone} />
    ))}
  </div>
)

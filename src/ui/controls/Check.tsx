import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from './cx'
import type { Marks } from './types'
import styles from './Check.module.css'

type CheckProps = Omit<ComponentPropsWithRef<'input'>, 'type' | 'size'> & {
  label: ReactNode
  hint?: ReactNode
  /** Marks for the whole row; the others go on the box itself. */
  row?: Marks
}

const text = (label: ReactNode, hint: ReactNode) => (
  <span>
    {label}
    {hint && <span className={styles.hint}>{hint}</span>}
  </span>
)

export function Checkbox({ label, hint, row, className, title, ...rest }: CheckProps) {
  return (
    <label {...row} title={title} className={cx(styles.row, className)}>
      <input {...rest} type="checkbox" className={styles.box} />
      {text(label, hint)}
    </label>
  )
}

/** For what takes effect at once. The label stands first, so that switches line up at the end of their rows. */
export function Switch({ label, hint, row, className, title, ...rest }: CheckProps) {
  return (
    <label {...row} title={title} className={cx(styles.row, styles.wide, className)}>
      {text(label, hint)}
      <input {...rest} type="checkbox" role="switch" className={styles.switch} />
    </label>
  )
}

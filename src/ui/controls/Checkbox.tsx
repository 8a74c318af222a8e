/*
 * A checkbox inside its own label, so that a click on the words or the hint toggles it too; the
 * new state goes to `onValue` as a plain boolean.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from './cx'
import type { DataAttributes } from './types'
import styles from './Checkbox.module.css'

export type CheckProps = Omit<ComponentPropsWithRef<'input'>, 'type' | 'size' | 'onChange'> & {
  label: ReactNode
  hint?: ReactNode
  onValue?: (checked: boolean) => void
  /** For the whole row; the other attributes go on the box itself. */
  row?: DataAttributes
}

export const CheckLabel = ({ label, hint }: Pick<CheckProps, 'label' | 'hint'>) => (
  <span>
    {label}
    {hint && <span className={styles.hint}>{hint}</span>}
  </span>
)

/**
 * `title` and `className` go to the row. `rest` is spread first on the box, so it can't replace
 * the type or the change handler.
 */
export function Checkbox({ label, hint, row, className, title, onValue, ...rest }: CheckProps) {
  return (
    <label {...row} title={title} className={cx(styles.row, className)}>
      <input
        {...rest}
        type="checkbox"
        onChange={(event) => onValue?.(event.target.checked)}
        className={styles.box}
      />
      <CheckLabel label={label} hint={hint} />
    </label>
  )
}

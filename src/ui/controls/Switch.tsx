import { CheckLabel, type CheckProps } from './Checkbox'
import { cx } from './cx'
import styles from './Checkbox.module.css'

/** For what takes effect at once. The label stands first, so that switches line up at the end of their rows. */
export function Switch({ label, hint, row, className, title, onValue, ...rest }: CheckProps) {
  return (
    <label {...row} title={title} className={cx(styles.row, styles.wide, className)}>
      <CheckLabel label={label} hint={hint} />
      <input
        {...rest}
        type="checkbox"
        role="switch"
        onChange={(event) => onValue?.(event.target.checked)}
        className={styles.switch}
      />
    </label>
  )
}

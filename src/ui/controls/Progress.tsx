import type { ComponentProps, ReactNode } from 'react'
import { cx } from './cx'
import styles from './Progress.module.css'

type ProgressProps = Omit<ComponentProps<'div'>, 'children'> & {
  /** What is going on, also read out. */
  label: string
  /** 0 to 100, or null when the end can't be told. */
  value: number | null
  /** Shows the label and, at the end of the line, this. */
  end?: ReactNode
  bare?: boolean
}

export function Progress({ label, value, end, bare, className, ...rest }: ProgressProps) {
  const percent = value === null ? undefined : Math.min(100, Math.max(0, value))
  return (
    <div {...rest} className={cx(styles.progress, className)}>
      <div
        role="progressbar"
        aria-label={label}
        aria-valuenow={percent === undefined ? undefined : Math.round(percent)}
        className={styles.track}
      >
        <div
          className={cx(styles.fill, percent === undefined && styles.unknown)}
          style={percent === undefined ? undefined : { width: `${percent}%` }}
        />
      </div>
      {!bare && (
        <div className={styles.words}>
          <span>{label}</span>
          {end}
        </div>
      )}
    </div>
  )
}

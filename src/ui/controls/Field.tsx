import { useId, type ReactNode } from 'react'
import { Problem } from './Note'
import type { Size } from './types'
import styles from './Field.module.css'

/** What every control for a value can carry around it. */
export type FieldProps = {
  label?: ReactNode
  hint?: ReactNode
  /** One sentence that says what is wrong; it stands under the control and is read out with it. */
  error?: ReactNode
  size?: Size
}

/** Ties a control to its label, hint and error. */
export function useField(id: string | undefined, { hint, error }: FieldProps) {
  const own = useId()
  const field = id ?? own
  return {
    id: field,
    'aria-invalid': error ? (true as const) : undefined,
    'aria-describedby': error ? `${field}-error` : hint ? `${field}-hint` : undefined,
  }
}

type FrameProps = FieldProps & { id: string; required?: boolean; children: ReactNode }

export function FieldFrame({ id, label, hint, error, required, children }: FrameProps) {
  // A field whose error comes and goes keeps its frame: in another place it would be a new one, without the cursor.
  if (!label && !hint && error === undefined) return children
  return (
    <div className={styles.field}>
      {label && (
        <label className={styles.label} htmlFor={id}>
          {label}
          {required && (
            <span className={styles.needed} aria-hidden>
              *
            </span>
          )}
        </label>
      )}
      {children}
      {error ? (
        <Problem id={`${id}-error`}>{error}</Problem>
      ) : (
        hint && (
          <div id={`${id}-hint`} className={styles.hint}>
            {hint}
          </div>
        )
      )}
    </div>
  )
}

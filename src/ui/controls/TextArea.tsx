import type { ComponentPropsWithRef } from 'react'
import { cx } from './cx'
import { withEnter } from './enter'
import { FieldFrame, useField, type FieldProps } from './Field'
import styles from './Field.module.css'

type TextAreaProps = FieldProps &
  Omit<ComponentPropsWithRef<'textarea'>, 'onChange'> & {
    /** Every edit, also while an input method composes. */
    onValue?: (text: string) => void
    /** For fields that Enter sends: Shift+Enter starts a new line, and confirming a composition does nothing. */
    onEnter?: (text: string) => void
  }

/** Grows with its text. */
export function TextArea(props: TextAreaProps) {
  const { label, hint, error, size = 'm', id, className, onValue, onEnter, ...rest } = props
  const field = useField(id, { hint, error })
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error} required={rest.required}>
      <textarea
        {...rest}
        {...field}
        onChange={(event) => onValue?.(event.target.value)}
        onKeyDown={withEnter(onEnter, rest.onKeyDown)}
        className={cx(styles.box, styles[size], styles.area, className)}
      />
    </FieldFrame>
  )
}

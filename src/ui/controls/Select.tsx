/*
 * Puts a native select into the frame that the text fields and the slider use too. `useField`
 * makes the control's attributes from id, hint and error, and the frame gets the same id.
 */
import type { ComponentPropsWithRef } from 'react'
import { cx } from './cx'
import { FieldFrame, useField, type FieldProps } from './Field'
import styles from './Field.module.css'

type SelectProps = FieldProps &
  Omit<ComponentPropsWithRef<'select'>, 'size' | 'multiple' | 'onChange'> & {
    onValue?: (value: string) => void
  }

/** The browser's own select with our look; its children are ordinary `option` elements. */
export function Select({ label, hint, error, size = 'm', id, className, onValue, ...rest }: SelectProps) {
  // Spread after `rest`, so these attributes win over the caller's of the same name.
  const field = useField(id, { hint, error })
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error} required={rest.required}>
      <select
        {...rest}
        {...field}
        onChange={(event) => onValue?.(event.target.value)}
        className={cx(styles.box, styles[size], styles.select, className)}
      />
    </FieldFrame>
  )
}

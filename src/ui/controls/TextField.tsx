/*
 * Wraps a one-line input in the shared field frame, with an optional icon before it. The input is
 * built once and then placed either directly in the frame or in a group beside the icon. The
 * caller's `onKeyDown` is handed to `withEnter` along with `onEnter`, because the handler set here
 * replaces the one in `rest`.
 */
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from './cx'
import { withEnter } from './enter'
import { FieldFrame, useField, type FieldProps } from './Field'
import styles from './Field.module.css'

type TextFieldProps = FieldProps &
  Omit<ComponentPropsWithRef<'input'>, 'size' | 'onChange'> & {
    icon?: ReactNode
    /** Every edit, also while an input method composes. */
    onValue?: (text: string) => void
    /** Enter, except the one that confirms what an input method composes. */
    onEnter?: (text: string) => void
  }

export function TextField(props: TextFieldProps) {
  const { label, hint, error, size = 'm', icon, id, className, onValue, onEnter, ...rest } = props
  const field = useField(id, { hint, error })
  // The box look goes on the outermost element: the group when there is an icon, otherwise the
  // input itself.
  const box = cx(styles.box, styles[size], className)
  const input = (
    <input
      type="text"
      {...rest}
      {...field}
      onChange={(event) => onValue?.(event.target.value)}
      onKeyDown={withEnter(onEnter, rest.onKeyDown)}
      className={icon ? undefined : box}
    />
  )
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error} required={rest.required}>
      {icon ? (
        <span className={cx(box, styles.group)}>
          {icon}
          {input}
        </span>
      ) : (
        input
      )}
    </FieldFrame>
  )
}

import { Search, X } from 'lucide-react'
import type { ComponentPropsWithRef, ReactNode } from 'react'
import { cx } from './cx'
import { FieldFrame, useField, type FieldProps } from './Field'
import styles from './Field.module.css'

type TextFieldProps = FieldProps & Omit<ComponentPropsWithRef<'input'>, 'size'> & { icon?: ReactNode }

export function TextField({ label, hint, error, size = 'm', icon, id, className, ...rest }: TextFieldProps) {
  const field = useField(id, { hint, error })
  const box = cx(styles.box, styles[size], className)
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error} required={rest.required}>
      {icon ? (
        <span className={cx(box, styles.group)}>
          {icon}
          <input type="text" {...rest} {...field} />
        </span>
      ) : (
        <input type="text" {...rest} {...field} className={box} />
      )}
    </FieldFrame>
  )
}

type SearchFieldProps = Omit<ComponentPropsWithRef<'input'>, 'size' | 'value' | 'onChange'> & {
  value: string
  /** Every edit, and an empty text from the clear button. */
  onText: (text: string) => void
  size?: FieldProps['size']
  clearAct?: string
}

export function SearchField({ value, onText, size = 'm', clearAct, className, ...rest }: SearchFieldProps) {
  return (
    <span className={cx(styles.box, styles.group, styles[size], className)}>
      <Search />
      <input
        type="search"
        aria-label={rest.placeholder}
        {...rest}
        value={value}
        onChange={(event) => onText(event.target.value)}
      />
      {value && !rest.disabled && (
        <button
          type="button"
          className={styles.clear}
          aria-label="清空"
          title="清空"
          data-act={clearAct}
          // The press would take the focus out of the text before the button goes.
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => onText('')}
        >
          <X size={14} />
        </button>
      )}
    </span>
  )
}

type TextAreaProps = FieldProps & ComponentPropsWithRef<'textarea'>

/** Grows with its text. */
export function TextArea({ label, hint, error, size = 'm', id, className, ...rest }: TextAreaProps) {
  const field = useField(id, { hint, error })
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error} required={rest.required}>
      <textarea {...rest} {...field} className={cx(styles.box, styles[size], styles.area, className)} />
    </FieldFrame>
  )
}

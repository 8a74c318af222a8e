/*
 * A number input with a minus and a plus button and an optional unit. The caller holds the number,
 * while the text being typed lives here as a draft that covers it. Typing reports only what is
 * within the limits; leaving the field and the buttons go through `change`, which clamps, and all
 * of them end the draft except typing.
 */
import { Minus, Plus } from 'lucide-react'
import { useState, type ComponentPropsWithRef, type ReactNode } from 'react'
import { cx } from './cx'
import { FieldFrame, useField, type FieldProps } from './Field'
import styles from './Field.module.css'

type NumberFieldProps = FieldProps &
  Omit<ComponentPropsWithRef<'input'>, 'size' | 'value' | 'onChange' | 'min' | 'max' | 'step'> & {
    value: number
    /** Only ever called with a number within the limits, or with `empty`. */
    onValue: (value: number) => void
    min?: number
    max?: number
    step?: number
    /** Stands for an emptied field; without it the last good number comes back. */
    empty?: number
    unit?: ReactNode
  }

export function NumberField(props: NumberFieldProps) {
  const { label, hint, error, size = 'm', id, className, value, onValue, empty, unit, ...rest } = props
  // Read from `rest` without being taken out, so that the input still gets them as attributes.
  const { min = -Infinity, max = Infinity, step = 1, disabled } = rest
  const field = useField(id, { hint, error })
  // While typing, the text may be empty or out of range; leaving the field returns to the last good number.
  const [draft, setDraft] = useState<string | null>(null)

  // With limits 10 to 50, typing 25 reports nothing at "2" and then 25. The blank check comes
  // first because `Number('')` is 0, which could pass as a real entry.
  const type = (text: string) => {
    setDraft(text)
    const number = Number(text)
    if (!text.trim()) {
      if (empty !== undefined) onValue(empty)
    } else if (number >= min && number <= max) onValue(number)
  }
  // A draft of 99 with a maximum of 50 becomes 50 here. An untouched or blank draft must be caught
  // by `trim`, since `Number(null)` is 0 as well.
  const leave = () => {
    const number = Number(draft)
    if (draft?.trim() && Number.isFinite(number)) change(number)
    setDraft(null)
  }
  // Reports only a real change, so leaving the field after a valid entry doesn't report it twice.
  // At 9 with a step of 5 and a maximum of 10, plus gives 10.
  const change = (next: number) => {
    const number = Math.min(max, Math.max(min, next))
    setDraft(null)
    if (number !== value) onValue(number)
  }
  const stepper = (by: number, name: string, icon: ReactNode, end: boolean) => (
    <button
      type="button"
      tabIndex={-1}
      aria-label={name}
      disabled={disabled || end}
      onClick={() => change(value + by)}
    >
      {icon}
    </button>
  )

  const box = (
    <span className={cx(styles.box, styles[size], styles.group, styles.number, className)}>
      {stepper(-step, '减少', <Minus size={16} />, value <= min)}
      <input
        type="number"
        {...rest}
        {...field}
        value={draft ?? (value === empty ? '' : value)}
        onChange={(event) => type(event.target.value)}
        onBlur={leave}
      />
      {stepper(step, '增加', <Plus size={16} />, value >= max)}
    </span>
  )
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error}>
      {unit ? (
        <span className={styles.unit}>
          {box}
          {unit}
        </span>
      ) : (
        box
      )}
    </FieldFrame>
  )
}

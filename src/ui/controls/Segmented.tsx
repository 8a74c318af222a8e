/*
 * Renders short choices as one radio group whose state lives with the caller: a click only reports
 * through `onValue`, and the mark moves once a new `value` comes in. Whatever `rove` returns for a
 * key press is clicked at once, so moving by keyboard also chooses.
 */
import type { ComponentProps } from 'react'
import { cx } from './cx'
import { rove } from './rove'
import { dataAttributesOf, type Choice, type Size } from './types'
import { Word } from './Word'
import styles from './Choices.module.css'

type SegmentedProps<T extends string> = Omit<ComponentProps<'div'>, 'onSelect' | 'onChange'> & {
  /** Read out as the name of the group. */
  label: string
  choices: readonly Choice<T>[]
  value: T
  onValue: (value: T) => void
  size?: Size
}

/** One of two to five short choices. */
export function Segmented<T extends string>(props: SegmentedProps<T>) {
  const { label, choices, value, onValue, size = 'm', className, ...rest } = props
  // Decides which button Tab reaches. When `value` matches no choice, the first one gets
  // `tabIndex` 0 although nothing is checked; otherwise the whole group would stand at -1.
  const chosen = choices.some((choice) => choice.value === value) ? value : choices[0]?.value
  return (
    <div
      {...rest}
      role="radiogroup"
      aria-label={label}
      className={cx(styles.segmented, styles[size], className)}
      onKeyDown={(event) => rove(event)?.click()}
    >
      {choices.map((choice) => (
        <button
          key={choice.value}
          {...dataAttributesOf(choice)}
          type="button"
          role="radio"
          aria-checked={choice.value === value}
          tabIndex={choice.value === chosen ? 0 : -1}
          aria-label={choice.name}
          title={choice.title}
          disabled={choice.disabled}
          className={styles.segment}
          onClick={() => onValue(choice.value)}
        >
          <Word>{choice.label}</Word>
        </button>
      ))}
    </div>
  )
}

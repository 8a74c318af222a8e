/*
 * Shows a few options as cards that act as one radio group. The caller holds the chosen value; a
 * click reports a card's value through `onValue`, and keys take the same path, since the element
 * that `rove` returns is clicked.
 */
import type { ComponentProps, ReactNode } from 'react'
import { cx } from './cx'
import { rove } from './rove'
import { dataAttributesOf, type Choice } from './types'
import styles from './Choices.module.css'

type ChoiceCardsProps<T extends string> = Omit<ComponentProps<'div'>, 'onSelect' | 'onChange'> & {
  /** Read out as the name of the group. */
  label: string
  /** `more` stands below the name. */
  choices: readonly (Choice<T> & { more: ReactNode })[]
  value: string | undefined
  onValue: (value: T) => void
}

/** One of a few ways that need a word of explanation. */
export function ChoiceCards<T extends string>(props: ChoiceCardsProps<T>) {
  const { label, choices, value, onValue, className, ...rest } = props
  // Decides only which card is in the Tab order. With `value` undefined or unknown that is the
  // first card, yet no card reads as checked, because `aria-checked` compares with `value` itself.
  const chosen = choices.find((choice) => choice.value === value) ?? choices[0]
  return (
    <div
      {...rest}
      role="radiogroup"
      aria-label={label}
      className={cx(styles.cards, className)}
      onKeyDown={(event) => rove(event)?.click()}
    >
      {choices.map((choice) => (
        <button
          key={choice.value}
          {...dataAttributesOf(choice)}
          type="button"
          role="radio"
          aria-checked={choice.value === value}
          tabIndex={choice === chosen ? 0 : -1}
          title={choice.title}
          disabled={choice.disabled}
          className={styles.card}
          onClick={() => onValue(choice.value)}
        >
          <b>{choice.label}</b>
          {choice.more}
        </button>
      ))}
    </div>
  )
}

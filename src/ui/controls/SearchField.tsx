import { Search, X } from 'lucide-react'
import { useState, type ComponentPropsWithRef, type KeyboardEvent } from 'react'
import { cx } from './cx'
import { withEnter } from './enter'
import type { Size } from './types'
import styles from './Field.module.css'

type SearchFieldProps = Omit<ComponentPropsWithRef<'input'>, 'size' | 'value' | 'onChange'> & {
  value: string
  /** Every edit, but what an input method composes only once it is confirmed; an empty text from the clear button. */
  onValue: (text: string) => void
  onEnter?: (text: string) => void
  size?: Size
  clearAct?: string
  clearTitle?: string
}

export function SearchField(props: SearchFieldProps) {
  const { value, onValue, onEnter, size = 'm', clearAct, clearTitle = '清空', className, ...rest } = props
  // What is being composed stays here, so that a list doesn't look for "shu" on the way to 数学.
  const [composed, setComposed] = useState<string | null>(null)
  const text = composed ?? value
  const escape = (event: KeyboardEvent<HTMLInputElement>) => {
    rest.onKeyDown?.(event)
    if (event.key !== 'Escape' || !text || event.nativeEvent.isComposing) return
    // The key empties the field first; only then does it close what the field stands in.
    event.preventDefault()
    onValue('')
  }
  return (
    <span className={cx(styles.box, styles.group, styles[size], className)}>
      <Search />
      <input
        type="search"
        aria-label={rest.placeholder}
        {...rest}
        value={text}
        onChange={(event) => {
          if ((event.nativeEvent as InputEvent).isComposing) setComposed(event.target.value)
          else onValue(event.target.value)
        }}
        onCompositionEnd={(event) => {
          setComposed(null)
          if (event.currentTarget.value !== value) onValue(event.currentTarget.value)
        }}
        onKeyDown={withEnter(onEnter, escape)}
      />
      {text && !rest.disabled && (
        <button
          type="button"
          className={styles.clear}
          aria-label={clearTitle}
          title={clearTitle}
          data-act={clearAct}
          // The press would take the focus out of the text before the button goes.
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => {
            setComposed(null)
            onValue('')
          }}
        >
          <X size={14} />
        </button>
      )}
    </span>
  )
}

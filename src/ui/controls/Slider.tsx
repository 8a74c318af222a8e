/*
 * Wraps a native range input in the shared field frame and reports its position as a number. The
 * caller holds the value; each render also turns it into the fraction `--part` for the stylesheet.
 */
import type { ComponentPropsWithRef, CSSProperties, ReactNode } from 'react'
import { cx } from './cx'
import { FieldFrame, useField, type FieldProps } from './Field'
import styles from './Slider.module.css'

type SliderProps = Omit<FieldProps, 'size'> &
  Omit<ComponentPropsWithRef<'input'>, 'value' | 'onChange' | 'min' | 'max'> & {
    value: number
    onValue: (value: number) => void
    min?: number
    max?: number
    /** The value in words, at the end of the line. */
    shown?: ReactNode
  }

export function Slider(props: SliderProps) {
  // `--part` is the share of the way from `min` to `max`: 30 between 20 and 60 gives 10 / 40 =
  // 0.25. With equal limits the `|| 1` divides by 1 instead of 0.
  const { label, hint, error, id, className, value, onValue, min = 0, max = 100, shown, ...rest } = props
  const field = useField(id, { hint, error })
  return (
    <FieldFrame id={field.id} label={label} hint={hint} error={error}>
      <span className={cx(styles.slider, className)}>
        <input
          {...rest}
          {...field}
          type="range"
          min={min}
          max={max}
          value={value}
          aria-valuetext={typeof shown === 'string' ? shown : undefined}
          style={{ '--part': (value - min) / (max - min || 1) } as CSSProperties}
          onChange={(event) => onValue(event.target.valueAsNumber)}
        />
        {shown !== undefined && <span className={styles.value}>{shown}</span>}
      </span>
    </FieldFrame>
  )
}

import { CalendarDays } from 'lucide-react'
import { useRef, useState, type ComponentPropsWithRef } from 'react'
import { readDay } from '../../../common/time/days'
import { Calendar, type DayMark } from './Calendar'
import { cx } from './cx'
import { FieldFrame, useField, type FieldProps } from './Field'
import { Popover } from './Popover'
import field from './Field.module.css'
import styles from './Calendar.module.css'

type DateFieldProps = FieldProps &
  Omit<ComponentPropsWithRef<'input'>, 'size' | 'value' | 'onChange' | 'type'> & {
    value: string
    /** A day as `YYYY-MM-DD`, or an empty text once the date is cleared. */
    onValue: (day: string) => void
    marks?: readonly DayMark[]
  }

/** A date that can be typed or picked. The browser's own field would write it in the system's language. */
export function DateField({
  label,
  hint,
  error,
  size = 'm',
  id,
  className,
  value,
  onValue,
  marks,
  ...rest
}: DateFieldProps) {
  const ties = useField(id, { hint, error })
  const anchor = useRef<HTMLSpanElement>(null)
  const [open, setOpen] = useState(false)
  // What is typed counts as soon as it is a whole date; leaving the field reads looser forms, else it returns.
  const [draft, setDraft] = useState<string | null>(null)

  const type = (text: string) => {
    setDraft(text)
    if (text === '' || (text.length === 10 && readDay(text) === text)) onValue(text)
  }
  const leave = () => {
    const day = draft && readDay(draft)
    if (day && day !== value) onValue(day)
    setDraft(null)
  }
  const pick = (day: string) => {
    setDraft(null)
    setOpen(false)
    onValue(day)
  }
  return (
    <FieldFrame id={ties.id} label={label} hint={hint} error={error}>
      <span ref={anchor} className={cx(styles.date, className)}>
        <input
          placeholder="年-月-日"
          autoComplete="off"
          {...rest}
          {...ties}
          type="text"
          value={draft ?? value}
          onChange={(event) => type(event.target.value)}
          onBlur={leave}
          className={cx(field.box, field[size])}
        />
        <button
          type="button"
          aria-label="打开日历"
          title="打开日历"
          aria-expanded={open}
          disabled={rest.disabled}
          onClick={() => setOpen(!open)}
        >
          <CalendarDays />
        </button>
        {open && (
          <Popover anchor={anchor} onClose={() => setOpen(false)} className={styles.pop}>
            <Calendar value={value} marks={marks} firstFocus onValue={pick} />
          </Popover>
        )}
      </span>
    </FieldFrame>
  )
}

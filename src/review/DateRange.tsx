import { DateField } from '../ui/controls/DateField'
import styles from './tables.module.css'

type DateRangeProps = {
  prefix: string
  label?: string
  /** What the rows are chosen by, when it isn't the day on which something happened. */
  which?: string
  from: string
  to: string
  onValue: (from: string, to: string) => void
}

/** Both days count as inside. */
export const DateRange = ({ prefix, label = '日期', which = '', from, to, onValue }: DateRangeProps) => (
  <span className={styles.range}>
    {label}
    <DateField
      size="s"
      aria-label="开始日期"
      data-act={`${prefix}-date-from`}
      title={`只看这个日期之后（含当天）${which}`}
      value={from}
      onValue={(day) => onValue(day, to)}
    />
    →
    <DateField
      size="s"
      aria-label="结束日期"
      data-act={`${prefix}-date-to`}
      title={`只看这个日期之前（含当天）${which}`}
      value={to}
      onValue={(day) => onValue(from, day)}
    />
  </span>
)

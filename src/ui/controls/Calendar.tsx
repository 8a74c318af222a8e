/*
 * Draws a month page of day buttons, with paging by month or year. The caller holds the selected
 * day: a click on a day only reports it through `onValue`, while the page on show and the day the
 * keyboard has reached are state kept here. Arrow keys and paging buttons touch that state alone,
 * and a changed `value` from outside turns the page to its own month.
 */
import { useLayoutEffect, useRef, useState, type ComponentProps, type KeyboardEvent } from 'react'
import { todayStr } from '../../../common/time/date'
import { addDays, monthGrid, parseYearMonth, shiftMonth } from '../../../common/time/days'
import { weekdayLabel } from '../../../common/time/labels'
import { cx } from './cx'
import styles from './Calendar.module.css'

export type DayMark = { date: string; allDone: boolean }

type CalendarProps = Omit<ComponentProps<'div'>, 'onSelect' | 'onChange'> & {
  /** The selected day as `YYYY-MM-DD`, or an empty text. */
  value: string
  onValue: (day: string) => void
  /** Days with assignments: a full dot when all are done, else an open one. */
  marks?: readonly DayMark[]
  /** In a popover: its day takes the focus when that opens. */
  firstFocus?: boolean
}

/**
 * `by` counts months, so a year is 12. The order matters: the first two entries are drawn before
 * the month's name, the rest behind it.
 */
const turns = [
  { act: 'dp-prev-year', title: '上一年', sign: '«', by: -12 },
  { act: 'dp-prev-month', title: '上个月', sign: '‹', by: -1 },
  { act: 'dp-next-month', title: '下个月', sign: '›', by: 1 },
  { act: 'dp-next-year', title: '下一年', sign: '»', by: 12 },
] as const

/**
 * In days; up and down move by a whole week, which is one row of the grid.
 */
const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }

/** A month page with a mark on each day that has assignments. Paging never changes the selected day. */
export function Calendar({ value, onValue, marks = [], firstFocus, className, ...rest }: CalendarProps) {
  const [shown, setShown] = useState(() => parseYearMonth(value))
  const [followed, setFollowed] = useState(value)
  // Setting state while rendering makes React render again at once, so the old month never reaches
  // the screen. The comparison ends the loop and leaves a paged month alone as long as `value`
  // stays the same.
  if (followed !== value) {
    setFollowed(value)
    setShown(parseYearMonth(value))
  }

  // The one day that Tab reaches; arrow keys move it, over the edge of the page as well.
  const [cursor, setCursor] = useState<string | null>(null)
  const grid = useRef<HTMLDivElement>(null)
  // Focus can move only once the target's button exists. `move` sets page and cursor together, so
  // after a step over the edge the new page is already in the DOM when this runs.
  useLayoutEffect(() => {
    if (cursor) grid.current?.querySelector<HTMLElement>(`[data-date="${cursor}"]`)?.focus()
  }, [cursor])

  const today = todayStr()
  const days = monthGrid(shown)
  // Comparing the month without the year is enough: at most 42 days are drawn, too few to hold the
  // same month of two years.
  const inMonth = (day: string) => parseYearMonth(day).m === shown.m
  // The first of cursor, selected day and today that is on this page, else the first day of its
  // month, so that Tab finds a day on whatever page is shown.
  const reachable = [cursor, value, today].find((day) => day && days.includes(day)) ?? days.find(inMonth)
  // A day without a mark gives `undefined`, which the cells keep apart from `false` for unfinished
  // work. If a date comes twice, the last mark counts.
  const state = new Map(marks.map((mark) => [mark.date, mark.allDone]))

  // A page key moves 28 days, not a calendar month, and so keeps the weekday: PageDown on
  // 2024-01-31 goes to 2024-02-28, both Wednesdays. Other keys give a step of 0 and keep their
  // normal effect.
  const move = (event: KeyboardEvent) => {
    const from = (event.target as HTMLElement).dataset.date
    const page = event.key === 'PageUp' ? -1 : event.key === 'PageDown' ? 1 : 0
    const step = steps[event.key] ?? page * 28
    if (!from || !step) return
    event.preventDefault()
    const to = addDays(from, step)
    setShown(parseYearMonth(to))
    setCursor(to)
  }
  const turn = ({ act, title, sign, by }: (typeof turns)[number]) => (
    <button
      key={act}
      type="button"
      data-act={act}
      title={title}
      aria-label={title}
      className={styles.turn}
      onClick={() => {
        // Forgets the keyboard's day, so that the focus stays on the paging button and a later
        // arrow key to that same day still counts as a change for the focus effect.
        setCursor(null)
        setShown(shiftMonth(shown, by))
      }}
    >
      {sign}
    </button>
  )

  return (
    <div
      role="dialog"
      aria-label="选择日期"
      data-act="datepicker"
      {...rest}
      className={cx(styles.calendar, className)}
    >
      <div className={styles.head}>
        {turns.slice(0, 2).map(turn)}
        <div className={styles.month} aria-live="polite">
          {shown.y} 年 {shown.m} 月
        </div>
        {turns.slice(2).map(turn)}
      </div>
      <div
        ref={grid}
        role="grid"
        aria-label={`${shown.y} 年 ${shown.m} 月`}
        className={styles.grid}
        onKeyDown={move}
      >
        <div role="row" className={styles.week}>
          {[...'一二三四五六日'].map((name) => (
            <span key={name} role="columnheader" aria-label={`周${name}`} className={styles.heading}>
              {name}
            </span>
          ))}
        </div>
        {[0, 7, 14, 21, 28, 35].map((from) => (
          <div key={from} role="row" className={styles.week}>
            {days.slice(from, from + 7).map((day) => {
              const done = state.get(day)
              const mark = done === undefined ? '' : done ? ' · 作业全部完成' : ' · 有未完成作业'
              return (
                <button
                  key={day}
                  type="button"
                  role="gridcell"
                  data-act="dp-day"
                  data-date={day}
                  title={`${day}（${weekdayLabel(day)}）${mark}`}
                  aria-selected={day === value}
                  aria-current={day === today ? 'date' : undefined}
                  tabIndex={day === reachable ? 0 : -1}
                  data-first-focus={(firstFocus && day === reachable) || undefined}
                  className={cx(
                    styles.day,
                    !inMonth(day) && styles.out,
                    day === today && styles.today,
                    done !== undefined && (done ? 'has done' : 'has todo'),
                  )}
                  onClick={() => onValue(day)}
                >
                  {Number(day.slice(8))}
                </button>
              )
            })}
          </div>
        ))}
      </div>
    </div>
  )
}

/*
 * Lets the user pick a day and hands it to the parent, which holds the day in force; an empty
 * string stands for all days. The date in the field is a draft of its own, so changing it narrows
 * nothing until the query button is pressed.
 */
import { useState } from 'react'
import { Button } from '../ui/controls/Button'
import { DateField } from '../ui/controls/DateField'
import { useSettings } from '../window/settings'
import styles from './ParentFilesView.module.css'

export const ALL_DAYS = '全部'
const QUERY = '查询'

type DayQueryProps = { day: string; onDay: (day: string) => void; onMissing: (text: string) => void }

/** Narrows both lists to a day. */
export function DayQuery({ day, onDay, onMissing }: DayQueryProps) {
  const [typed, setTyped] = useState(day)
  const name = useSettings((settings) => settings?.nickname?.trim())
  // Both must be set: the field takes its value from the day only on the first render and wouldn't
  // empty itself.
  const choose = (next: string) => {
    setTyped(next)
    onDay(next)
  }
  return (
    <div className={styles.query}>
      <h1 className={styles.title}>{name ? `${name}的文件` : '文件记录'}</h1>
      {day && <span data-act="fs-query-cur">{`只看 ${day}`}</span>}
      <DateField
        size="s"
        aria-label="按日期查询"
        data-act="fs-date"
        className={styles.date}
        value={typed}
        onValue={setTyped}
      />
      <Button
        size="s"
        data-act="fs-query-go"
        onClick={() => (typed ? onDay(typed) : onMissing(`先选一个日期，再点「${QUERY}」`))}
      >
        {QUERY}
      </Button>
      <Button size="s" look="plain" data-act="fs-query-all" onClick={() => choose('')}>
        {ALL_DAYS}
      </Button>
    </div>
  )
}

/*
 * The left column of the home room: a button to register homework, the calendar, and the cards of
 * the day. Folded, it shrinks to a rail with the date, and the calendar and cards are unmounted.
 * Each part reads what it needs from the day store, and changes go back through the functions of
 * homeState.
 */
import { ChevronLeft, ChevronRight, Plus } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { dayHeading } from '../../common/time/labels'
import { Button, IconButton } from '../ui/controls/Button'
import { Calendar } from '../ui/controls/Calendar'
import { Card } from '../ui/controls/Card'
import { Problem } from '../ui/controls/Note'
import { AssignmentCard } from './AssignmentCard'
import { useDay } from '../assignment/day'
import { pickDay, startRegistering, toggleDayColumn, useHome } from './homeState'
import styles from './DayColumn.module.css'

export function DayColumn() {
  const date = useDay((state) => state.date)
  const folded = useHome((state) => state.folded)
  // Stays below both hooks, since React needs the same hooks in the same order on every draw.
  if (folded) {
    return (
      <div data-collapsed="1" className={styles.rail}>
        <button
          type="button"
          data-act="home-expand-subj"
          title="展开作业登记"
          aria-label={`展开作业登记，${dayHeading(date)}`}
          className={styles.unfold}
          onClick={toggleDayColumn}
        >
          <ChevronRight aria-hidden />
          <span data-act="home-date-rail">{dayHeading(date)}</span>
        </button>
      </div>
    )
  }
  return (
    <div data-collapsed="0" className={styles.column}>
      <div className={styles.head}>
        <Button
          look="main"
          size="l"
          wide
          icon={<Plus />}
          data-act="home-add"
          title="登记作业"
          onClick={startRegistering}
        >
          登记作业
        </Button>
        <IconButton
          data-act="home-collapse-subj"
          label="收起这一栏（放大其余区域）"
          onClick={toggleDayColumn}
        >
          <ChevronLeft />
        </IconButton>
      </div>
      <DayPicker />
      <CardList />
    </div>
  )
}

function DayPicker() {
  const date = useDay((state) => state.date)
  const marks = useDay((state) => state.marks)
  return (
    <Card lifted className={styles.calendar}>
      <Calendar data-inline="1" value={date} onValue={pickDay} marks={marks} />
    </Card>
  )
}

function CardList() {
  const assignments = useDay((state) => state.assignments)
  const selectedId = useDay((state) => state.selectedId)
  // A problem before the first load is shown by the desk in HomeView, so here it counts only once
  // a list is there.
  const stale = useDay(({ loaded, problem }) => (loaded ? problem : ''))
  const list = useRef<HTMLDivElement>(null)
  // A ref, because remembering the ids must not cause another draw.
  const known = useRef<readonly string[]>([])
  // New cards come last, where a full day hides them.
  useEffect(() => {
    const ids = assignments.map(({ id }) => id)
    // With a and b known and a, b, c now listed, this gives 2 and the third card is scrolled to.
    // Without a new id it gives -1, no child is found and nothing moves. After a change of day or
    // an unfolding, the first unknown card is usually the top one.
    const first = ids.findIndex((id) => !known.current.includes(id))
    known.current = ids
    // The index fits only while the list element holds nothing but the cards, in the order of
    // assignments.
    list.current?.children[first]?.scrollIntoView({ block: 'nearest' })
  }, [assignments])
  return (
    <>
      {stale && <Problem data-act="day-stale">{stale}</Problem>}
      <div ref={list} className={styles.cards}>
        {assignments.map((assignment) => (
          <AssignmentCard key={assignment.id} assignment={assignment} on={assignment.id === selectedId} />
        ))}
      </div>
    </>
  )
}

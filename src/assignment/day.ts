import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { todayStr } from '../../common/time/date'
import { inOrder } from '../window/inOrder'
import { datesWithDoneFlag, sortByCreated, type DayMark } from './display'
import { wholeRecord } from './records'
import { bridge } from '../bridge'

type Day = {
  date: string
  assignments: Assignment[]
  selectedId: string | null
  /** Every day that has assignments, and whether all of them are done. */
  marks: DayMark[]
  /** False until the first list has come, so that no screen calls a day empty that is still on its way. */
  loaded: boolean
}

export const useDay = create<Day>(() => ({
  date: todayStr(),
  assignments: [],
  selectedId: null,
  marks: [],
  loaded: false,
}))

export const currentDay = (): string => useDay.getState().date

const ask = inOrder()

const unread = (error: unknown) => console.warn('作业列表读取失败：', error)

/**
 * Reads a day's assignments and the marks of all days, each for itself: where one can't be read, the other still
 * shows. A list that comes after the pupil moved on is dropped.
 */
export async function reloadDay(date = currentDay()): Promise<void> {
  const isNews = ask()
  const showDay = (list: Assignment[]) => {
    if (isNews() && date === currentDay()) show(sortByCreated(list.map(wholeRecord)))
  }
  const day = bridge.listAssignments(date).then(showDay, (error: unknown) => {
    unread(error)
    showDay([])
  })
  const marks = bridge.listAssignmentHeads().then((all) => {
    if (isNews()) useDay.setState({ marks: datesWithDoneFlag(all) })
  }, unread)
  await Promise.all([day, marks])
}

function show(assignments: Assignment[]) {
  const { selectedId } = useDay.getState()
  const stays = assignments.some(({ id }) => id === selectedId)
  useDay.setState({
    assignments,
    selectedId: stays ? selectedId : (assignments[0]?.id ?? null),
    loaded: true,
  })
}

export function selectDay(date: string): void {
  if (date === currentDay()) return
  useDay.setState({ date })
  void reloadDay(date)
}

let today = currentDay()
/** The hour until which an evening may last. */
export const NIGHT_ENDS = 4

/**
 * A window left open overnight shows the new day when the pupil comes back to it, unless another day was chosen.
 * Whoever still works after midnight keeps his evening.
 */
export function followToday(): void {
  const day = todayStr()
  if (day === today || new Date().getHours() < NIGHT_ENDS) return
  if (currentDay() === today) selectDay(day)
  today = day
}

/** A computer that slept over night may wake up with the window as it was, so that nobody comes back to it. */
export function watchToday(): () => void {
  const timer = setInterval(followToday, 60_000)
  return () => clearInterval(timer)
}

export const selectAssignment = (selectedId: string): void => useDay.setState({ selectedId })

export const useSelectedAssignment = (): Assignment | undefined =>
  useDay(({ assignments, selectedId }) => assignments.find(({ id }) => id === selectedId))

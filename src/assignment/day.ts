import { create } from 'zustand'
import type { Assignment, AssignmentHead } from '../../common/records/assignment'
import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { keepReading } from '../window/keepReading'
import { datesWithDoneFlag, sortByCreated, type DayMark } from './display'
import { wholeRecord } from './records'
import { bridge } from '../bridge'

type Day = {
  date: string
  assignments: Assignment[]
  selectedId: string | null
  /** Those of all days; undefined until they were read. */
  heads: readonly AssignmentHead[] | undefined
  /** Every day that has assignments, and whether all of them are done. */
  marks: DayMark[]
  /** False until the list of the day has come, so that no screen calls a day empty that is still on its way. */
  loaded: boolean
  /** Why the list can't be read at the moment. */
  problem: string
}

export const useDay = create<Day>(() => ({
  date: todayStr(),
  assignments: [],
  selectedId: null,
  heads: undefined,
  marks: [],
  loaded: false,
  problem: '',
}))

export const currentDay = (): string => useDay.getState().date

/** The day whose list is shown. */
let shownDay = ''

const list = keepReading({
  what: '作业',
  read: async () => {
    const date = currentDay()
    return { date, assignments: await bridge.listAssignments(date) }
  },
  take: ({ date, assignments }) => {
    // The pupil may have moved on.
    if (date === currentDay()) show(date, sortByCreated(assignments.map(wholeRecord)))
  },
  tell: (problem) => useDay.setState({ problem }),
})

const marks = keepReading({
  what: '日历上的作业',
  read: () => bridge.listAssignmentHeads(),
  take: (heads) => useDay.setState({ heads, marks: datesWithDoneFlag(heads) }),
})

export const reloadHeads = async (): Promise<void> => void (await marks.refresh())

/** Reads the day's assignments and the marks of all days, each for itself: where one can't be read, the other still shows. */
export async function reloadDay(): Promise<void> {
  await Promise.all([list.refresh(), marks.refresh()])
}

function show(date: string, assignments: Assignment[]) {
  const { selectedId } = useDay.getState()
  const stays = assignments.some(({ id }) => id === selectedId)
  shownDay = date
  useDay.setState({
    assignments,
    selectedId: stays ? selectedId : (assignments[0]?.id ?? null),
    loaded: true,
  })
}

const SOON_MS = 400

/** Shows another day, ending with its first try to read it. */
export function turnTo(date: string): Promise<void> {
  useDay.setState({ date })
  // Mostly it comes at once. While its file is held, the homework of the day before must not pass for this one's.
  setTimeout(() => {
    if (shownDay !== currentDay()) useDay.setState({ assignments: [], loaded: false })
  }, SOON_MS)
  return reloadDay()
}

export function selectDay(date: string): void {
  if (date !== currentDay()) void turnTo(date)
}

/** Registered since the window opened. */
const fresh = new Set<string>()
export const noteRegistered = (id: string): void => void fresh.add(id)

/** No day comes before the last one, and nobody leaves a window open for half a year. */
const isClockSet = (before: string, now: string): boolean => now < before || now > addDays(before, 183)

/** Homework that was registered by a wrong clock would lie years away, and its stars would count for nothing. */
async function bringAlong(from: string, to: string): Promise<void> {
  const heads = await bridge.listAssignmentHeads()
  for (const { id, date } of heads)
    if (date === from && fresh.has(id)) await bridge.patchAssignment(id, { date: to, createdAt: Date.now() })
}

let today = currentDay()
/** The hour until which an evening may last. */
export const NIGHT_ENDS = 4

/**
 * A window left open overnight shows the new day when the pupil comes back to it, also from an older one: he would
 * register today's homework there. Whoever still works after midnight keeps his evening.
 */
export function followToday(): void {
  const day = todayStr()
  const lastsOn = new Date().getHours() < NIGHT_ENDS && today === addDays(day, -1)
  if (day === today || lastsOn) return
  const before = today
  today = day
  selectDay(day)
  if (fresh.size > 0 && isClockSet(before, day)) void bringAlong(before, day).then(reloadDay, () => {})
}

/** A computer that slept over night may wake up with the window as it was, so that nobody comes back to it. */
export function watchToday(): () => void {
  const timer = setInterval(followToday, 60_000)
  return () => clearInterval(timer)
}

export const selectAssignment = (selectedId: string): void => useDay.setState({ selectedId })

export const useSelectedAssignment = (): Assignment | undefined =>
  useDay(({ assignments, selectedId }) => assignments.find(({ id }) => id === selectedId))

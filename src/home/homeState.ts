/** What only the home room remembers of itself. */
import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { companion } from '../companion/watch'
import { openRegistration } from '../register/openRegistration'
import { currentDay, selectAssignment, selectDay, useDay } from '../assignment/day'
import { hasTab } from '../assignment/features'
import { noteTab } from '../pane/noteTab'
import { useRoomTab } from '../pane/roomTab'
import { currentSettings } from '../window/settings'

export const useHome = create<{
  /** The start page is shown over the board. */
  registering: boolean
  /** The day column is folded to a rail. */
  folded: boolean
}>(() => ({ registering: false, folded: false }))

const stopRegistering = () => useHome.setState({ registering: false })
useDay.subscribe(({ selectedId }, before) => {
  // The list of the day may come when the pupil has begun already.
  if (before.loaded && selectedId !== before.selectedId) stopRegistering()
})

export const toggleDayColumn = (): void => useHome.setState(({ folded }) => ({ folded: !folded }))

export function startRegistering(): void {
  useHome.setState({ registering: true })
  openRegistration()
}

export function pickAssignment(assignment: Assignment): void {
  const { id, type } = assignment
  stopRegistering()
  companion.turnTo(id)
  selectAssignment(id)
  // The board stays on its tab, so that the pupil sees there at once what he would otherwise have to open.
  const { tab } = useRoomTab.getState()
  if ((tab === 'map' || tab === 'lesson') && hasTab(currentSettings()?.typeFeatures, type, tab))
    noteTab(assignment, tab)
}

export function pickDay(day: string): void {
  stopRegistering()
  const { running } = companion
  if (running && running.date !== day && day !== currentDay()) companion.stop()
  selectDay(day)
}

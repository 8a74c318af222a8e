/** What only the home room remembers of itself. */
import { create } from 'zustand'
import { companion } from '../companion/watch'
import { openRegistration } from '../register/openRegistration'
import { selectAssignment, selectDay, useDay } from '../assignment/day'

export const useHome = create<{
  /** The start page is shown over the board. */
  registering: boolean
  /** The day column is folded to a rail. */
  folded: boolean
}>(() => ({ registering: false, folded: false }))

const stopRegistering = () => useHome.setState({ registering: false })
useDay.subscribe(({ selectedId }, before) => {
  if (selectedId !== before.selectedId) stopRegistering()
})

export const toggleDayColumn = (): void => useHome.setState(({ folded }) => ({ folded: !folded }))

export function startRegistering(): void {
  useHome.setState({ registering: true })
  openRegistration()
}

export function pickAssignment(id: string): void {
  stopRegistering()
  companion.turnTo(id)
  selectAssignment(id)
}

export function pickDay(day: string): void {
  stopRegistering()
  selectDay(day)
}

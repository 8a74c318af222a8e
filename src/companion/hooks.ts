import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { useDay } from '../assignment/day'
import { companionRecords } from './records'
import { useCompanionSession } from './session'
import { companion } from './watch'

/** The assignment that the companion sits at, as it is by now. */
export function useRunningAssignment(): Assignment | undefined {
  useCompanionSession()
  useStore(companionRecords.state)
  useDay((state) => state.assignments)
  return companion.running
}

/** The clock of the session, moving on every second. */
export const useCompanionNow = (): number => useStore(companion.state, ({ now }) => now)

import { create } from 'zustand'
import type { CompanionMode } from '../../common/records/assignment'

/** The one companion session of the window, if any: who else shows it needs no more than this. */
export const useCompanionSession = create<{ assignmentId: string; mode: CompanionMode }>(() => ({
  assignmentId: '',
  mode: 'off',
}))

export const useCompanionRuns = (assignmentId: string): boolean =>
  useCompanionSession((session) => session.assignmentId === assignmentId)

import { create } from 'zustand'
import type { CompanionMode } from '../../common/records/assignment'

/** The one companion session of the window, if any: who else shows it needs no more than this. */
export const useCompanionSession = create<{
  assignmentId: string
  mode: CompanionMode
  /** The coach's workspace covers the window. */
  stage: boolean
}>(() => ({ assignmentId: '', mode: 'off', stage: false }))

export const useCompanionRuns = (assignmentId: string): boolean =>
  useCompanionSession((session) => session.assignmentId === assignmentId)

export const showStage = (stage: boolean): void => useCompanionSession.setState({ stage })

/** The recitation workbench, for the pane that starts it and stores what it reports. */
import { late } from '../ui/late'
import type { Assignment, ReciteLog, ReciteScript } from '../../common/records/assignment'
import { openOverlay } from '../window/overlays'

/** How the key of its overlay begins, before the id of the homework; while one is open, no other begins. */
export const RECITE_OVERLAY = 'recite:'

export interface Workbench {
  assignment: Assignment
  /** Gets every new or changed script. */
  onScript: (script: ReciteScript) => void
  /** Gets the running log and the final one, which have the same `at`. */
  onLog: (log: ReciteLog) => void
  onAsk: (text: string) => void
}

const ReciteWorkbench = late(async () => (await import('./ReciteWorkbench')).ReciteWorkbench)

export const openReciteWorkbench = (workbench: Workbench): void =>
  void openOverlay(ReciteWorkbench, workbench, RECITE_OVERLAY + workbench.assignment.id)

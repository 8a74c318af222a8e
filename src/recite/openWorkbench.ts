/** The recitation workbench, for the pane that starts it and stores what it reports. */
import type { Assignment, ReciteLog, ReciteScript } from '../../common/records/assignment'

/** The key of its overlay; while one is open, no other begins. */
export const RECITE_OVERLAY = 'recite'

interface Workbench {
  assignment: Assignment
  /** Gets every new or changed script. */
  onScript: (script: ReciteScript) => void
  /** Gets the running log and the final one, which have the same `at`. */
  onLog: (log: ReciteLog) => void
  onAsk: (text: string) => void
}

/** While there is none, no screen offers it. */
export const openReciteWorkbench: ((workbench: Workbench) => void) | undefined = undefined

/** The recitation workbench, for the pane that starts it and stores what it reports. */
import type { Assignment, ReciteLog, ReciteScript } from '../../common/records/assignment'
import { showToast } from '../app/toast'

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

export const openReciteWorkbench = (_: Workbench): void => showToast('背诵工作台还在准备，做好后就能用。')

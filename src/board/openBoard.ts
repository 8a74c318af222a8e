/** Opens the board of an assignment over whatever room the pupil is in. */
import { late } from '../ui/late'
import { openOverlay } from '../window/overlays'
import { showToast } from '../window/toast'
import { GONE } from '../assignment/actions'
import { readAssignment } from '../assignment/stored'
import { requestErrorText } from '../window/requestError'
import type { AskSeed, TabKey } from '../pane/boardHost'
import { noteTab } from '../pane/noteTab'

const BoardDialog = late(async () => (await import('./BoardDialog')).BoardDialog)

export const BOARD_OVERLAY = 'board'

const SLOW_MS = 1500

async function open(id: string, tab?: TabKey, seed?: AskSeed): Promise<void> {
  const slow = setTimeout(() => showToast('正在打开这份作业，请稍等…'), SLOW_MS)
  try {
    const assignment = await readAssignment(id)
    if (!assignment) return showToast(GONE)
    openOverlay(BoardDialog, { assignment, tab, seed }, BOARD_OVERLAY)
    if (tab) noteTab(assignment, tab)
  } catch (error) {
    showToast(requestErrorText(error))
  } finally {
    clearTimeout(slow)
  }
}

export const openBoard = (assignmentId: string, tab?: TabKey): Promise<void> => open(assignmentId, tab)

/** Opens the board with a question in the field, which the pupil can still change. */
export const openBoardToAsk = (id: string, tab: TabKey, text: string, focus: string): Promise<void> =>
  open(id, tab, { tab, text, focus, unsent: true })

/** Opens the board and asks at once, such as about the summary that the pupil wrote of a wrong item. */
export const openBoardWithAsk = (assignmentId: string, text: string, focus: string): Promise<void> =>
  open(assignmentId, undefined, { tab: 'weak', text, focus })

/** Changes of one assignment that every screen may ask for. */
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import { oneByOne } from '../app/oneByOne'
import { showToast } from '../app/toast'
import { bridge } from '../bridge'
import { requestErrorText } from '../app/requestError'
import { currentDay, reloadDay, useDay } from '../home/day'
import { settleStars } from '../reward/stars'

export const GONE = '这份作业已经不在了（可能已被删除）。'

/** Stores the named fields; the view follows an assignment that moves to another day. Answers whether it is stored, and never throws. */
export async function applyAssignmentPatch(id: string, patch: AssignmentPatch): Promise<boolean> {
  try {
    const stored = await bridge.patchAssignment(id, { ...patch, updatedAt: Date.now() })
    if (!stored) {
      showToast(GONE)
      return false
    }
    if (patch.date && patch.date !== currentDay()) useDay.setState({ date: patch.date })
    await reloadDay()
    settleStars({ animate: true }).catch(() => {})
    return true
  } catch (error) {
    showToast(`保存失败：${requestErrorText(error)}`)
    return false
  }
}

const inTurn = oneByOne()

/**
 * Changes a list of an assignment. It is always written whole, so each change waits for the one before and starts from
 * what is stored by then. Answers the record as it was, or nothing when the list stays; fails when it can't be read.
 * `store` writes it and tells the pupil when that fails.
 */
export const changeStored = (
  id: string,
  change: (now: Assignment) => AssignmentPatch | undefined,
  store = applyAssignmentPatch,
): Promise<Assignment | undefined> =>
  inTurn(async () => {
    const now = await bridge.getAssignment(id)
    if (!now) throw new Error(GONE)
    const patch = change(now)
    return patch && (await store(id, patch)) ? now : undefined
  })

export async function revertDone({ id, studyStatus }: Assignment): Promise<void> {
  if (studyStatus !== 'todo') await applyAssignmentPatch(id, { studyStatus: 'todo' })
}

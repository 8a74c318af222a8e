/** Changes of one assignment that every screen may ask for. */
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import { oneByOne } from '../../common/order/oneByOne'
import { showToast } from '../window/toast'
import { bridge, plainMessage } from '../bridge'
import { readAssignment } from './stored'
import { requestErrorText } from '../window/requestError'
import { currentDay, reloadDay, turnTo } from './day'
import { recognizeForType } from './requests'
import { settleStars } from './stars'

export const GONE = '这份作业已经不在了（可能已被删除）。'

/** Whether an assignment was deleted. One that can't be read may still be there. */
export const isDeleted = async (id: string): Promise<boolean> =>
  (await bridge.getAssignment(id).catch(() => undefined)) === null

function toastFailure(error: unknown): void {
  showToast(plainMessage(error) === GONE ? GONE : `保存失败：${requestErrorText(error)}`)
}

/**
 * Stores the named fields; others may have grown meanwhile and stay as they are. The view follows an assignment that
 * moves to another day. Answers whether it is stored, and never throws: `fail` tells the pupil.
 */
export async function applyAssignmentPatch(
  id: string,
  patch: AssignmentPatch,
  fail: (error: unknown) => void = toastFailure,
): Promise<boolean> {
  try {
    if (!(await bridge.patchAssignment(id, { ...patch, updatedAt: Date.now() }))) throw new Error(GONE)
  } catch (error) {
    fail(error)
    return false
  }
  await (patch.date && patch.date !== currentDay() ? turnTo(patch.date) : reloadDay())
  void settleStars({ animate: true })
  if (patch.type) void recognizeForType(id)
  return true
}

const inTurn = oneByOne()

/**
 * Changes a list of an assignment. It is always written whole, so each change waits for the one before and starts from
 * what is stored by then. Answers the record as it was, or nothing when the list stays; fails when it can't be read.
 * `fail` tells the pupil when it can't be written. `along` asks for what follows the change: by the time that a slow disk
 * has it the application may have ended, and nobody would ask later.
 */
export const changeStored = (
  id: string,
  change: (now: Assignment) => AssignmentPatch | undefined,
  fail?: (error: unknown) => void,
  along?: (now: Assignment, stored: Promise<boolean>) => void,
): Promise<Assignment | undefined> =>
  inTurn(async () => {
    const now = await readAssignment(id)
    if (!now) throw new Error(GONE)
    const patch = change(now)
    if (!patch) return undefined
    const stored = applyAssignmentPatch(id, patch, fail)
    along?.(now, stored)
    return (await stored) ? now : undefined
  })

export async function revertDone({ id, studyStatus }: Assignment): Promise<void> {
  if (studyStatus !== 'todo') await applyAssignmentPatch(id, { studyStatus: 'todo' })
}

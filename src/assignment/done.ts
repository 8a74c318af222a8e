/** Marking an assignment as done, and deleting it. */
import type { Assignment } from '../../common/records/assignment'
import { todayStr } from '../../common/time/date'
import { currentJobs, reloadJobs } from '../window/jobs'
import { noteOperation } from '../window/operationLog'
import { askConfirm, showProblem } from '../window/overlays'
import { showToast } from '../window/toast'
import { bridge, plainMessage } from '../bridge'
import { requestErrorText } from '../window/requestError'
import { reloadDay } from './day'
import { createdDayOf } from './starRules'
import { settleStars } from './stars'
import { applyAssignmentPatch, GONE, revertDone } from './actions'
import { isGradeBusy, isJobActive } from './display'
import { afterMirrorsBefore } from './photos'
import { isAssignmentDone } from './records'
import { gradeAfterNewPhotos, gradeByItself } from './requests'

/** `gate` is the completion step that was passed on the way. */
export async function markAssignmentDone(
  assignment: Assignment,
  gate?: 'quiz' | 'summary',
): Promise<boolean> {
  if (isAssignmentDone(assignment)) return true
  const { id, images, board } = assignment
  const passed = gate && { expression: { ...assignment.expression, [`${gate}At`]: Date.now() } }
  if (!(await applyAssignmentPatch(id, { studyStatus: 'submitted', ...passed }))) return false

  // Today's stars were counted with the change itself.
  const created = createdDayOf(assignment)
  if (created !== todayStr()) void settleStars({ days: [created], animate: true })
  noteOperation({ action: 'assign.done', assignment })
  const graded = board?.lectureReport?.trim() || isGradeBusy(currentJobs(), id)
  if (images.after.length > 0 && !graded) await gradeAfterNewPhotos(assignment, images.after.length)
  return true
}

/** Whether the homework had been done before it was registered; its photos then show the answers too. */
export async function setDoneBeforeRegistration(assignment: Assignment, on: boolean): Promise<void> {
  const { id, images } = assignment
  if (!on) {
    const mirrored = images.after.length > 0 && afterMirrorsBefore(assignment)
    await revertDone(assignment)
    await applyAssignmentPatch(id, {
      directDone: false,
      ...(mirrored && { images: { ...images, after: [] } }),
    })
    return
  }
  if (isAssignmentDone(assignment)) return
  if (!(await applyAssignmentPatch(id, { directDone: true }))) return
  if (!(await markAssignmentDone(assignment))) return
  if (images.after.length > 0 || images.before.length === 0) return
  try {
    const stored = await bridge.patchAssignment(id, {
      images: { ...images, after: [...images.before] },
      updatedAt: Date.now(),
    })
    if (!stored) throw new Error(GONE)
    await reloadDay()
    await gradeByItself(assignment, images.before.length)
    await reloadJobs()
  } catch (error) {
    showToast(`排批改失败：${requestErrorText(error)}`)
    await reloadDay()
  }
}

export async function deleteAssignment({ id, title, subject }: Assignment): Promise<void> {
  const name = title || subject || '这份作业'
  const sure = await askConfirm({
    title: '删除作业',
    text: `删除「${name}」？与它关联的错题也会一并清掉，不可恢复。`,
    okText: '删除',
    danger: true,
  })
  if (!sure) return
  const works = currentJobs().filter((job) => job.targetId === id && isJobActive(job))
  try {
    await bridge.removeAssignment(id)
  } catch (error) {
    void showProblem(`删除失败：${plainMessage(error)}`)
    return
  }
  // Only now: homework that stays keeps its work and what was said about it.
  for (const job of works) await bridge.cancelJob(job.id).catch(() => false)
  await bridge
    .removeKbSessions(id)
    .catch((error: unknown) => console.warn('[kb] 清理追问会话失败（不阻断删作业）：', error))
  await reloadDay()
  await reloadJobs()
}

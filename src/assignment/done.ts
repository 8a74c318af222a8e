/** Marking an assignment as done, and deleting it. */
import { isWholeReport } from '../../common/assignment/checked'
import type { Assignment } from '../../common/records/assignment'
import { todayStr } from '../../common/time/date'
import { currentJobs, reloadJobs } from '../window/jobs'
import { noteOperation } from '../window/operationLog'
import { askConfirm, showProblem } from '../window/overlays'
import { bridge, plainMessage } from '../bridge'
import { reloadDay } from './day'
import { createdDayOf } from './starRules'
import { settleStars } from './stars'
import { applyAssignmentPatch } from './actions'
import { isJobActive, titleOrHeading } from './display'
import { workOn } from './products'
import { isAssignmentDone } from '../../common/assignment/done'
import { gradeAfterNewPhotos } from './requests'

/** `gate` is the completion step that was passed on the way. */
export async function markAssignmentDone(
  assignment: Assignment,
  gate?: 'quiz' | 'summary',
): Promise<boolean> {
  if (isAssignmentDone(assignment)) return true
  const { id, images } = assignment
  const passed = gate && { expression: { ...assignment.expression, [`${gate}At`]: Date.now() } }
  // A check that runs takes up what came since it began. Begun later, it would take back the stars for flawless work.
  const graded = isWholeReport(assignment) || workOn(currentJobs(), assignment, 'report')
  if (images.after.length > 0 && !graded) await gradeAfterNewPhotos(assignment, images.after.length)
  if (!(await applyAssignmentPatch(id, { studyStatus: 'submitted', ...passed }))) return false

  // Today's stars were counted with the change itself.
  const created = createdDayOf(assignment)
  if (created !== todayStr()) void settleStars({ days: [created], animate: true })
  noteOperation({ action: 'assign.done', assignment })
  return true
}

export async function deleteAssignment(assignment: Assignment): Promise<void> {
  const { id } = assignment
  const sure = await askConfirm({
    title: '删除作业',
    text: `删除「${titleOrHeading(assignment)}」？与它关联的错题也会一并清掉，不可恢复。`,
    okText: '删除',
    danger: true,
  })
  if (!sure) return
  const works = currentJobs().filter((job) => job.targetId === id && isJobActive(job))
  try {
    await bridge.removeAssignment(id)
  } catch (error) {
    // A failure may have come after the record itself was gone.
    if (await bridge.getAssignment(id).catch(() => assignment)) {
      void showProblem(`删除失败：${plainMessage(error)}`)
      return
    }
  }
  // Only now: homework that stays keeps its work and what was said about it.
  for (const job of works) await bridge.cancelJob(job.id).catch(() => false)
  await bridge
    .removeKbSessions(id)
    .catch((error: unknown) => console.warn('[kb] 清理追问会话失败（不阻断删作业）：', error))
  await reloadDay()
  await reloadJobs()
}

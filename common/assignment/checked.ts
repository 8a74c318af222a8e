import { isCopyFlawless } from '../lecture/copyErrors'
import type { Assignment, AssignmentBoard } from '../records/assignment'

type Checked = Pick<Assignment, 'images' | 'board'>

export const hasReport = (board: AssignmentBoard | undefined): board is AssignmentBoard =>
  !!board?.lectureReport?.trim()

/** Whether the report can't tell of any question that it names whether it is right. */
export const isUnjudged = ({ lectureNav = [] }: AssignmentBoard): boolean =>
  lectureNav.length > 0 && lectureNav.every(({ verdict }) => verdict === 'unknown')

/** Whether the answers were looked through, and be it a part of them only. */
export const wasChecked = ({ board, homeworkMark }: Pick<Assignment, 'board' | 'homeworkMark'>): boolean =>
  hasReport(board) || !!homeworkMark?.questions?.length

/** The answers that the report doesn't cover, or not to their end. Older reports don't tell, and count as whole. */
export function uncheckedPhotos({ images, board }: Checked): string[] {
  const covered = hasReport(board) ? board.lecturePhotos : []
  return covered ? images.after.filter((name) => !covered.includes(name)) : []
}

/** Whether all answers were looked through: only then is what the report doesn't name not there. */
export const isWholeReport = ({ images, board }: Checked): boolean =>
  hasReport(board) && board.lecturePhotos?.length !== 0 && uncheckedPhotos({ images, board }).length === 0

/** Whether it is known of some answers what is right there, but not of all. */
export const isPartialReport = (assignment: Checked): boolean =>
  hasReport(assignment.board) && !isWholeReport(assignment)

/** Whether the check of copied text has found every page that it covers without an error. */
export function isCopiedFlawlessly({ images, board }: Checked): boolean {
  const pages = board?.lecturePhotos ?? images.after
  return isCopyFlawless(board?.lectureReport ?? '', pages.length)
}

/** Why the report doesn't tell of all the answers that stand beside it. */
export function reportGap(assignment: Checked): { key: 'outdated' | 'partial'; text: string } | undefined {
  const { images, board } = assignment
  if (!hasReport(board)) return undefined
  if (board.lecturePhotos?.some((name) => !images.after.includes(name)))
    return { key: 'outdated', text: '照片换过了，这是换之前的检查' }
  if (isWholeReport(assignment)) return undefined
  const places = uncheckedPhotos(assignment).map((name) => images.after.indexOf(name) + 1)
  return {
    key: 'partial',
    text: board.lecturePhotos?.length
      ? `第 ${places.join('、')} 张照片还没有检查完，下面只有一部分`
      : '这次检查没有做完，下面只有一部分',
  }
}

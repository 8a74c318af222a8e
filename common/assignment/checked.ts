import type { Assignment, AssignmentBoard } from '../records/assignment'

type Checked = Pick<Assignment, 'images' | 'board'>

export const hasReport = (board: AssignmentBoard | undefined): board is AssignmentBoard =>
  !!board?.lectureReport?.trim()

/** The answers that the report doesn't cover, or not to their end. Older reports don't tell, and count as whole. */
export function uncheckedPhotos({ images, board }: Checked): string[] {
  const covered = hasReport(board) ? board.lecturePhotos : []
  return covered ? images.after.filter((name) => !covered.includes(name)) : []
}

/** Whether all answers were looked through: only then is what the report doesn't name not there. */
export const isWholeReport = ({ images, board }: Checked): boolean =>
  hasReport(board) && board.lecturePhotos?.length !== 0 && uncheckedPhotos({ images, board }).length === 0

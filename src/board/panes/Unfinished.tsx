import { BUTTONS } from '../../../common/names'
import type { AssignmentBoard } from '../../../common/records/assignment'
import { Note } from '../../ui/controls/Note'

type UnfinishedProps = {
  board: AssignmentBoard | undefined
  /** The member of the board, and what the pupil calls it. */
  block: string
  name: string
}

/** Says so where a block ends half-way, or should have been made anew and is still the earlier one. */
export function Unfinished({ board, block, name }: UnfinishedProps) {
  const again = `点「${BUTTONS.generate}」可以再写一次。`
  const told = board?.halfBlocks?.includes(block)
    ? `这份${name}没有写完，后面还缺一部分。${again}`
    : board?.keptBlocks?.includes(block) && `上次重写${name}没有成功，这里还是原来的。${again}`
  return told ? <Note data-act="unfinished">{told}</Note> : null
}

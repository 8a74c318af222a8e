import type { Assignment } from '../../common/records/assignment'
import { assignmentHeading } from '../assignment/display'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { BoardPanel } from './BoardPanel'
import type { AskSeed, TabKey } from './boardHost'

type BoardDialogProps = { assignment: Assignment; tab?: TabKey; seed?: AskSeed; onClose: () => void }

export const BoardDialog = ({ assignment, onClose }: BoardDialogProps) => (
  <ModalDialog title={assignmentHeading(assignment)} width="xl" onClose={onClose}>
    <BoardPanel assignment={assignment} />
  </ModalDialog>
)

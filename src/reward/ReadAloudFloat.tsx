import { DockPanel } from '../ask/DockPanel'
import type { ReadAloudPane } from './readAloud'

export type ReadAloudFloatProps = {
  act: string
  assignmentId: string
  pane: ReadAloudPane
  sourceText: string
  initialText: string
  initialChars: number
  /** What was recognised since the last report, and whether the pane passes now. */
  onCommit: (pane: ReadAloudPane, chars: number, passed: boolean, text: string) => void
  onClose: () => void
}

export const ReadAloudFloat = ({ act, onClose }: ReadAloudFloatProps) => (
  <DockPanel act={act} title="开口朗读" onClose={onClose}>
    朗读窗口还在准备。
  </DockPanel>
)

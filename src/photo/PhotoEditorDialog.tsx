import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Empty } from '../ui/controls/Empty'

export type PhotoEditorDialogProps = {
  /** A data URL, or the address or name of a stored picture. */
  imgSrc: string
  /** The picture's number as the pupil counts. */
  shotNo: number
  /** The beginning of its `data-act` names. */
  actPrefix: string
  /** Gets the edited picture as JPEG data URL; storing it is the caller's business. */
  onConfirm: (dataUrl: string) => void
  onCancel: () => void
}

/** Cuts a photo, covers parts of it or paints over marks. */
export const PhotoEditorDialog = ({ shotNo, onCancel }: PhotoEditorDialogProps) => (
  <ModalDialog title={`编辑照片 · 第 ${shotNo} 张`} onClose={onCancel}>
    <Empty title="编辑还在准备" />
  </ModalDialog>
)

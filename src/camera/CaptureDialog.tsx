import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Empty } from '../ui/controls/Empty'

export type CaptureDialogProps = {
  /** Gets the pictures in their order: names of stored files, or data URLs in the mode `data`. */
  onDone: (pictures: string[]) => void
  /** The pupil leaves without handing anything in. */
  onCancel: () => void
  /** `data` stores nothing. */
  mode?: 'save' | 'data'
  ratio?: 'a4' | 'free'
  startFull?: boolean
  /** The most pictures; none means no limit. */
  max?: number
  /** The beginning of its `data-act` names. */
  actPrefix?: string
  extraClass?: string
  title?: string
}

/** Takes pictures with the camera or from the disk, and hands them over as one pile. */
export const CaptureDialog = ({ title = '拍照上传', onCancel }: CaptureDialogProps) => (
  <ModalDialog title={title} onClose={onCancel}>
    <Empty title="拍照还在准备" text="先从电脑里选照片。" />
  </ModalDialog>
)

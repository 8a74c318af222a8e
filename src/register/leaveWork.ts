import { askConfirm } from '../window/overlays'

/**
 * A click beside the dialog or Escape slips easily, so photos and text are only given up when the pupil says so.
 * What is being saved can't be taken back, and whoever left then would register it again.
 */
export async function leaveWork(hasWork: boolean, close: () => void, saving = false): Promise<void> {
  if (saving) return
  const question = {
    title: '不保存就离开吗？',
    text: '这里的照片和内容还没有保存，离开后要重新来过。',
    okText: '离开',
    cancelText: '继续填写',
    danger: true,
  }
  if (!hasWork || (await askConfirm(question))) close()
}

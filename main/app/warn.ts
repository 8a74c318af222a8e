import { BrowserWindow, dialog, type MessageBoxOptions } from 'electron'

/** Tells the user what happened to his data, over the window if there is one; ends when he has taken note. */
export async function warn(texts: Pick<MessageBoxOptions, 'title' | 'message' | 'detail'>): Promise<void> {
  const options: MessageBoxOptions = { type: 'warning', buttons: ['知道了'], ...texts }
  const owner = BrowserWindow.getAllWindows()[0]
  await (owner ? dialog.showMessageBox(owner, options) : dialog.showMessageBox(options))
}

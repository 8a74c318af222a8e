import { BrowserWindow, dialog, type OpenDialogOptions, type SaveDialogOptions } from 'electron'
import { present, type Asker } from './windows'

/** A dialog stands over the window that asked for it, so that it can't get lost behind another one. */
function ownerOf(from: Asker): BrowserWindow | undefined {
  return present(from.window) ?? BrowserWindow.getAllWindows()[0]
}

/** Asks for a place to save to; null when the user cancelled. */
export async function askSavePath(from: Asker, options: SaveDialogOptions): Promise<string | null> {
  const owner = ownerOf(from)
  const answer = await (owner ? dialog.showSaveDialog(owner, options) : dialog.showSaveDialog(options))
  return answer.canceled || !answer.filePath ? null : answer.filePath
}

/** Asks for existing files or folders; empty when the user cancelled. */
export async function askOpenPaths(from: Asker, options: OpenDialogOptions): Promise<string[]> {
  const owner = ownerOf(from)
  const answer = await (owner ? dialog.showOpenDialog(owner, options) : dialog.showOpenDialog(options))
  return answer.canceled ? [] : answer.filePaths
}

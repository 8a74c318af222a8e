import { BrowserWindow, dialog, type OpenDialogOptions, type SaveDialogOptions } from 'electron'
import { present, type Asker } from './windows'

/** Windows over which the system asks already. */
const asking = new Set<BrowserWindow | undefined>()

/**
 * A dialog stands over the window that asked for it, so that it can't get lost behind another one. On a slow computer it
 * comes after the second half of a double click, which would bring one more: that one counts as cancelled.
 */
async function ask<T>(
  from: Asker,
  cancelled: T,
  show: (owner: BrowserWindow | undefined) => Promise<T>,
): Promise<T> {
  const owner = present(from.window) ?? BrowserWindow.getAllWindows()[0]
  if (asking.has(owner)) return cancelled
  asking.add(owner)
  try {
    return await show(owner)
  } finally {
    asking.delete(owner)
  }
}

/** Asks for a place to save to; null when the user cancelled. */
export const askSavePath = (from: Asker, options: SaveDialogOptions): Promise<string | null> =>
  ask<string | null>(from, null, async (owner) => {
    const answer = await (owner ? dialog.showSaveDialog(owner, options) : dialog.showSaveDialog(options))
    return answer.canceled || !answer.filePath ? null : answer.filePath
  })

/** Asks for existing files or folders, first where the last ones were; empty when the user cancelled. */
export const askOpenPaths = (from: Asker, options: OpenDialogOptions): Promise<string[]> =>
  ask<string[]>(from, [], async (owner) => {
    // Without any path Electron begins in the downloads each time; with a relative one Windows remembers the last folder.
    const asked = { defaultPath: './', ...options }
    const answer = await (owner ? dialog.showOpenDialog(owner, asked) : dialog.showOpenDialog(asked))
    return answer.canceled ? [] : answer.filePaths
  })

import { BrowserWindow, type WebContents } from 'electron'
import { present, type Asker } from './windows'

const stale = new WeakSet<WebContents>()

/**
 * Marks every open page as loaded before the data under it was replaced. What such a page still saves from
 * its memory (chats and settings, also while it unloads) would overwrite the new data and must be ignored,
 * until the page has loaded anew.
 */
export function markPagesStale(): void {
  for (const { webContents } of BrowserWindow.getAllWindows()) {
    if (stale.has(webContents)) continue
    stale.add(webContents)
    // Not when the reload begins: the old page saves once more after that, while it goes.
    webContents.once('did-navigate', () => stale.delete(webContents))
  }
}

export function isStale(asker: Asker): boolean {
  const window = present(asker.window)
  return window !== null && stale.has(window.webContents)
}

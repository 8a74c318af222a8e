import { BrowserWindow } from 'electron'
import type { WindowReply } from '../../common/records/shell'
import { logLine } from '../base/log'
import { claimWindow, present, sendTo } from '../base/windows'
import { pagePreferences } from './page'
import { openPage } from './secondary'

let current: BrowserWindow | null = null

export const hasHistoryWindow = (): boolean => present(current) !== null

/** Shows one past day's conversation in a window that can change nothing; at most one is open. */
export function openHistoryWindow(date: string): WindowReply {
  if (!date) return { ok: false, message: '缺少日期' }
  const open = present(current)
  if (open) {
    sendTo(open, 'history:goto', date)
    if (open.isMinimized()) open.restore()
    open.show()
    open.focus()
    logLine('history', `复用只读窗口 date=${date}`)
    return { ok: true, reused: true }
  }

  const window = new BrowserWindow({
    width: 1020,
    height: 780,
    minWidth: 860,
    minHeight: 600,
    autoHideMenuBar: true,
    title: `回看 · ${date}（只读）`,
    webPreferences: pagePreferences('history'),
  })
  current = window
  claimWindow(window, 'history')
  window.on('closed', () => {
    if (current === window) current = null
  })
  openPage(window, { readonly: '1', history: date }, { tag: 'history', name: '只读窗口' })
  logLine('history', `打开只读窗口 date=${date}`)
  return { ok: true }
}

/** Closes the window that asked, and only if it is the history window. */
export function closeHistoryWindow(asking: BrowserWindow | null): boolean {
  if (!asking || asking !== current || asking.isDestroyed()) return false
  asking.close()
  return true
}

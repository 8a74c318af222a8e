import { dialog, type BrowserWindow } from 'electron'
import { errorText, logLine } from '../base/log'
import { isQuitting, quitApp } from '../operations/quitting'
import { loadPage } from './page'

/** More crashes than this within the time have a cause that loading again doesn't cure. */
const MAX_RELOADS = 3
const WITHIN_MS = 5 * 60_000

/** Loads the page again when its process has ended: what is left would be a window that answers nothing. */
export function reviveCrashedPage(window: BrowserWindow): void {
  let crashes: number[] = []

  const load = () => {
    if (isQuitting() || window.isDestroyed()) return
    loadPage(window).catch((error: unknown) => logLine('app', `页面没能重新打开：${errorText(error)}`))
  }
  const giveUp = async () => {
    logLine('app', `⚠️ 页面接连崩溃 ${crashes.length} 次，不再自动重新打开`)
    window.show()
    const { response } = await dialog.showMessageBox(window, {
      type: 'error',
      title: '页面打不开了',
      message: '页面接连出了几次错，暂时打不开。作业和记录都还在。',
      detail: '可以再打开一次；还是不行的话，请退出后重新启动电脑，再打开 Pelomi。',
      buttons: ['再打开一次', '退出'],
      cancelId: 1,
    })
    if (response !== 0) return quitApp()
    crashes = []
    load()
  }

  window.webContents.on('render-process-gone', (_event, { reason }) => {
    if (isQuitting() || window.isDestroyed() || reason === 'clean-exit') return
    const now = performance.now()
    crashes = [...crashes.filter((at) => now - at < WITHIN_MS), now]
    if (crashes.length > MAX_RELOADS) {
      giveUp().catch((error: unknown) => logLine('app', `没能提示页面崩溃：${errorText(error)}`))
      return
    }
    logLine('app', '页面进程结束，自动重新打开')
    // The host is still clearing away the old process while it tells of its end.
    setImmediate(load)
  })
}

import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { BrowserWindow } from 'electron'
import { errorText, logLine } from '../base/log'
import { devServerUrl } from './page'

/** A loaded machine has taken 68 seconds to deliver the page. */
const WATCHDOG_MS = 120_000

/** Whether an address is the application's page, as opposed to the start page shown while its server wakes. */
export function isAppPage(url: string): boolean {
  const server = devServerUrl()
  return server ? url.startsWith(server) : !url.includes('loading.html')
}

/** Shows a local start page at once and changes to the development page server when that one answers. */
export async function loadFromDevServer(
  window: BrowserWindow,
  elapsed: () => number,
  committed: () => boolean,
): Promise<void> {
  const server = devServerUrl()
  const watchdog = setTimeout(() => {
    if (committed() || window.isDestroyed()) return
    logLine('boot', `⚠️ 开发服务器 120s 未就绪，启动页切到超时提示（${elapsed()} ms）`)
    window.webContents
      .executeJavaScript(`window.__bootFail?.(${JSON.stringify(server)})`)
      .catch(() => undefined)
  }, WATCHDOG_MS)
  window.on('closed', () => clearTimeout(watchdog))

  const startPage = path.join(__dirname, '..', 'loading.html')
  if (!fs.existsSync(startPage)) {
    logLine('boot', `⚠️ 找不到启动页 ${startPage}，直连开发服务器`)
    return window.loadURL(server)
  }
  try {
    await window.loadFile(startPage)
    if (window.isDestroyed()) return
    logLine('boot', `本地启动页已就绪 ${elapsed()} ms，开始加载开发服务器`)
    await serverAnswers(server, window)
  } catch (error) {
    if (window.isDestroyed()) return
    logLine('boot', `启动页加载失败，退回直连开发服务器：${errorText(error)}`)
  }
  if (!window.isDestroyed()) return window.loadURL(server)
}

/** While nobody listens there, going to the address would put the browser's error page over the start page. */
async function serverAnswers(server: string, window: BrowserWindow): Promise<void> {
  while (!window.isDestroyed()) {
    try {
      await fetch(server, { method: 'HEAD' })
      return
    } catch {
      await wait(500)
    }
  }
}

/*
 * Listens to the main window's page and writes its console output, navigation, load failures and
 * crashes to the console, the log or both. Listeners must be attached before loading starts, or
 * early stages go unrecorded. The navigation events also set a flag, which the caller reads
 * through the returned function to tell the real page from the start page.
 */
import type { BrowserWindow } from 'electron'
import { errorText, logLine } from '../base/log'
import { isAppPage } from './devServer'
import { rootLength } from './page'

const LEVELS = { debug: 0, info: 1, warning: 2, error: 3 }

/** Writes down every stage and failure of the main window's page, so that a blank window can be explained. */
export function watchMainWindow(window: BrowserWindow, elapsed: () => number): { committed: () => boolean } {
  const page = window.webContents
  let appPageCommitted = false

  page.on('console-message', ({ level, message, sourceId, lineNumber }) => {
    console.log(`[渲染 L${LEVELS[level]}] ${message} (${sourceId}:${lineNumber})`)
    // Lower levels reach the console only; warnings and errors also go to the log, cut to 2000
    // characters.
    if (level !== 'warning' && level !== 'error') return
    const tag = level === 'error' ? 'console·error' : 'console·warn'
    const file = sourceId.split('/').pop() ?? ''
    logLine('ui', `[${tag}] ${message.slice(0, 2000)} (${file}:${lineNumber})`)
  })

  page.on('render-process-gone', (_event, { reason, exitCode }) => {
    console.log(`[渲染进程崩溃] ${reason} ${exitCode}`)
    logLine(
      'app',
      `⚠️ 渲染进程结束 reason=${reason ?? '?'} exitCode=${exitCode ?? '?'}` +
        '——如果有人说页面白了，就是这一条：整个页面进程都没了',
    )
  })

  window.on('unresponsive', () => {
    logLine('app', '⚠️ 窗口无响应（unresponsive）——主线程可能卡在某个同步循环里')
  })

  page.on('did-navigate', (_event, url) => {
    // The local start page navigates too and must not count as the application.
    if (!isAppPage(url)) return
    appPageCommitted = true
    logLine('boot', `应用页面已提交 ${elapsed()} ms（启动页至此让位）`)
  })

  page.on('did-fail-load', (_event, code, description, url) => {
    console.log(`[页面加载失败] ${code} ${description} ${url}`)
  })

  page.on('did-finish-load', () => {
    if (!isAppPage(page.getURL())) {
      logLine('boot', `本地启动页已显示（应用页面尚未提交）${elapsed()} ms`)
      return
    }
    appPageCommitted = true
    // The check may wait about five seconds inside the page for content, and elapsed() is read
    // only after it, so the time printed includes that wait.
    rootLength(window).then(
      (length) =>
        console.log(
          `[页面加载完成] 建窗起 ${elapsed()} ms · #root 内容长度 = ${length}` +
            (length > 0 ? ' ✓' : ' ⚠️ 页面是空白的'),
        ),
      (error: unknown) => console.log(`[页面加载完成但检查失败] ${errorText(error)}`),
    )
  })

  // A function and not the value, since the flag is still false when this returns.
  return { committed: () => appPageCommitted }
}

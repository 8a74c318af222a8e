import { BrowserWindow, screen } from 'electron'
import { errorText, logLine } from '../base/log'
import { claimWindow, present, sendTo } from '../base/windows'
import { isQuitting } from '../operations/quitting'
import { attachContextMenu } from './contextMenu'
import { reviveCrashedPage } from './crashedPage'
import { attachDevTools } from './devTools'
import { loadIcon } from './icons'
import { loadFromDevServer } from './devServer'
import { watchMainWindow } from './mainWindowLog'
import { keepToOwnPage } from './ownPage'
import { devServerUrl, loadPage, pagePreferences } from './page'

const FALLBACK_SHOW_MS = 20_000

/** The one reference to the main window; the host's own list may name another window first. */
let mainWindow: BrowserWindow | null = null

export function getMainWindow(): BrowserWindow | null {
  return present(mainWindow)
}

export function showMainWindow(): void {
  const window = getMainWindow()
  window?.show()
  window?.focus()
}

/** A second start brings the first one's window forward, from the taskbar as well as from the tray. */
export function restoreMainWindow(): void {
  const window = getMainWindow()
  if (window?.isMinimized()) window.restore()
  showMainWindow()
}

export function createWindow(): BrowserWindow {
  const icon = loadIcon('png')
  const screenSize = screen.getPrimaryDisplay().workArea
  const window = new BrowserWindow({
    width: 1280,
    height: 820,
    // A laptop's enlarged screen may have less, and the window's foot or side would lie outside of it.
    minWidth: Math.min(1080, screenSize.width),
    minHeight: Math.min(700, screenSize.height),
    autoHideMenuBar: true,
    title: 'Pelomi',
    // An empty image would replace the host's default icon by nothing.
    ...(icon.isEmpty() ? {} : { icon }),
    show: false,
    backgroundColor: '#eefaf6',
    webPreferences: pagePreferences('main'),
  })
  const t0 = Date.now()
  const elapsed = () => Date.now() - t0
  mainWindow = window
  claimWindow(window, 'main')
  attachContextMenu(window)
  attachDevTools(window)
  keepToOwnPage(window)
  showWhenPainted(window, elapsed)
  const log = watchMainWindow(window, elapsed)
  reviveCrashedPage(window)

  window.on('close', (event) => {
    if (isQuitting()) return
    event.preventDefault()
    window.hide()
    // Nobody may be seen or heard by a window that he believes to be closed.
    sendTo(window, 'window:away')
  })
  // A page that stays through a reload keeps nobody from quitting.
  window.webContents.on('will-prevent-unload', (event) => {
    if (isQuitting()) event.preventDefault()
  })
  window.on('closed', () => {
    if (mainWindow === window) mainWindow = null
  })

  const loading = devServerUrl() ? loadFromDevServer(window, elapsed, log.committed) : loadPage(window)
  // The failure itself is reported by the window's own event.
  loading.catch((error: unknown) => console.warn(`[页面加载失败] ${errorText(error)}`))
  return window
}

function showWhenPainted(window: BrowserWindow, elapsed: () => number): void {
  // Not visibility: a window that was shown and then hidden to the tray must stay there.
  let everShown = false
  const fallback = setTimeout(() => {
    if (everShown || window.isDestroyed()) return
    everShown = true
    logLine('boot', `⚠️ ready-to-show 20s 未触发，强制显示（${elapsed()} ms）—— 页面可能没加载出来`)
    window.show()
    window.focus()
  }, FALLBACK_SHOW_MS)
  window.on('closed', () => clearTimeout(fallback))
  window.once('ready-to-show', () => {
    if (everShown) return
    everShown = true
    logLine('boot', `首帧就绪 ${elapsed()} ms（此后窗口才显示）`)
    // Before showing, so that no small window flashes first.
    window.maximize()
    window.show()
    // A start at login or from another program would otherwise leave the window without keystrokes.
    window.focus()
  })
}

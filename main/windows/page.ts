import path from 'node:path'
import { app, type BrowserWindow } from 'electron'
import type { WindowRole } from '../base/windows'

/** Address of the development page server; an installed application must not follow another tool's variable. */
export const devServerUrl = (): string => (!app.isPackaged && process.env.DEV_SERVER_URL) || ''

/** The bridge scripts lie beside the main process's own file. */
const bridgeScript = (name: WindowRole): string => path.join(__dirname, `bridge-${name}.cjs`)

/** Web preferences of every window that shows our page: isolated, and with nothing but its bridge. */
export const pagePreferences = (bridge: WindowRole) => ({
  preload: bridgeScript(bridge),
  contextIsolation: true,
  nodeIntegration: false,
  sandbox: true,
})

/** Loads the page bundle into a window; the query tells the page which window it is. */
export function loadPage(window: BrowserWindow, query: Record<string, string> = {}): Promise<void> {
  const server = devServerUrl()
  if (server) {
    const url = new URL(server)
    for (const [key, value] of Object.entries(query)) url.searchParams.set(key, value)
    return window.loadURL(url.href)
  }
  return window.loadFile(path.join(app.getAppPath(), 'dist', 'index.html'), { query })
}

/** Runs in the page, whose screen arrives a moment after its first frame; a blank page ends the wait. */
const ROOT_LENGTH = `new Promise((resolve) => {
  const until = Date.now() + 5000
  const look = () => {
    const length = document.getElementById('root')?.innerHTML.length ?? -1
    if (length > 0 || Date.now() > until) resolve(length)
    else setTimeout(look, 50)
  }
  look()
})`

/** Length of what the page put into its root element; -1 when there is no such element. */
export function rootLength(window: BrowserWindow): Promise<number> {
  return window.webContents.executeJavaScript(ROOT_LENGTH) as Promise<number>
}

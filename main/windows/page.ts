import path from 'node:path'
import { app, type BrowserWindow } from 'electron'

/** Address of the development page server; only development runs set it. */
export const devServerUrl = (): string => process.env.DEV_SERVER_URL ?? ''

/** The bridge scripts lie beside the main process's own file. */
export const bridgeScript = (name: 'main' | 'camera' | 'history'): string =>
  path.join(__dirname, `bridge-${name}.cjs`)

/** Web preferences of every window that shows our page: isolated, and with nothing but its bridge. */
export const pagePreferences = (bridge: 'main' | 'camera' | 'history') => ({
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

/** Length of what the page put into its root element; -1 when there is no such element. */
export function rootLength(window: BrowserWindow): Promise<number> {
  const script = `document.getElementById('root')?.innerHTML.length ?? -1`
  return window.webContents.executeJavaScript(script) as Promise<number>
}

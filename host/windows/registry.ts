// The open windows, and the browser that shows them.
import { EventEmitter } from 'node:events'
import { Browser } from '../browser/browser'
import type { Page } from '../browser/page'
import type { Rectangle } from '../screen'
import type { BrowserWindow } from './window'

type Events = {
  /** A window has gone. */
  closed: []
  /** A window was asked to close and stays. */
  kept: []
  /** The browser ended by itself, or never started, and no window can be shown. */
  lost: [reason: string]
}

export const windowEvents = new EventEmitter<Events>()
export const windows = new Set<BrowserWindow>()

let browser: Promise<Browser> | undefined
let debuggable = false

export const isDebuggable = (): boolean => debuggable
export function allowDebugging(): void {
  debuggable = true
}

const windowOf = (page: Page) => [...windows].find((window) => window.shows(page))

function start(spawned = () => {}): Promise<Browser> {
  const starting = Browser.start({
    spawned,
    debuggable,
    accept(address) {
      const [token, document = ''] = address.split('.')
      const window = [...windows].find(({ webContents }) => webContents.token === token)
      return window && ((socket) => window.webContents.connect(document, socket))
    },
    wantsWindow: (opener, url) => windowOf(opener)?.webContents.askToOpen(url),
    closed: (page) => windowOf(page)?.gone(),
    crashed: (page, reason, exitCode) => windowOf(page)?.webContents.crashed(reason, exitCode),
    lost: () => void windowEvents.emit('lost', 'Chromium has ended, and the application with it'),
  })
  starting.catch(spawned)
  return starting
}

/** Starts the browser early, while the application still gets its data in order; resolves once it is under way. */
export function prepareBrowser(): Promise<void> {
  if (browser) return Promise.resolve()
  return new Promise((resolve) => {
    browser = start(resolve)
  })
}

export async function openPage(area: Rectangle, prepare: (page: Page) => Promise<unknown>): Promise<Page> {
  const current = await (browser ??= start())
  if (!current.isEmpty) return current.open(area, prepare)
  // It ends with its last window.
  browser = start()
  await current.close()
  return (await browser).open(area, prepare)
}

export const currentBrowser = (): Promise<Browser> | undefined => browser

export async function closeBrowser(): Promise<void> {
  await (await browser?.catch(() => undefined))?.close()
}

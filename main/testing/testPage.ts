// Electron as far as a page's requests need it. It stands alone, so that a test can mock the module with it.
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'

type Handler = (event: unknown, ...args: unknown[]) => unknown

const handlers = new Map<string, Handler>()
const frame = {}

export const page = {
  /** Everything sent to the page, each event with its values. */
  events: [] as unknown[][],
  open: true,
  window: {
    isDestroyed: () => !page.open,
    webContents: Object.assign(new EventEmitter(), {
      mainFrame: frame,
      send: (...event: unknown[]) => void page.events.push(event),
    }),
  },
  /** What each event of that name brought, after the id of its request. */
  eventsOf: (name: string): unknown[][] =>
    page.events.filter(([event]) => event === name).map(([, , ...values]) => values),
  ask: async (channel: string, ...args: unknown[]): Promise<unknown> =>
    handlers.get(channel)!({ sender: page.window.webContents, senderFrame: frame }, ...args),
}

const bind = (channel: string, handler: Handler) => void handlers.set(channel, handler)

/** For `vi.mock('electron', withPage)`. */
export async function withPage(original: () => Promise<unknown>): Promise<object> {
  return {
    ...((await original()) as typeof Electron),
    ipcMain: { handle: bind, on: bind },
    BrowserWindow: { getAllWindows: () => [page.window], fromWebContents: () => page.window },
  }
}

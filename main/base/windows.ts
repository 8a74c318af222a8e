import { BrowserWindow, type WebContents } from 'electron'
import type { EventChannel, Events } from '../../common/bridge/contract'
import type { DataKind } from '../../common/records/study'

export type WindowRole = 'main' | 'camera' | 'history'

const roles = new WeakMap<WebContents, WindowRole>()

/** Notes which of our windows this is; only such windows are served, and only on the channels of their own. */
export function claimWindow(window: BrowserWindow, role: WindowRole): void {
  roles.set(window.webContents, role)
}

export function roleOf(contents: WebContents): WindowRole | undefined {
  return roles.get(contents)
}

/** The window while it is open, else null: a closed one raises at almost every call. */
export const present = (window: BrowserWindow | null | undefined): BrowserWindow | null =>
  window && !window.isDestroyed() ? window : null

/** Sends an event to one window; a window that has gone is no failure. */
export function sendTo<E extends EventChannel>(
  window: BrowserWindow | null | undefined,
  event: E,
  ...values: Events[E]
): boolean {
  if (!window || window.isDestroyed()) return false
  try {
    window.webContents.send(event, ...values)
    return true
  } catch {
    // The page can go between the test and the sending.
    return false
  }
}

/** Sends an event to every open window. */
export function broadcast<E extends EventChannel>(event: E, ...values: Events[E]): void {
  for (const window of BrowserWindow.getAllWindows()) sendTo(window, event, ...values)
}

/** Tells every window which kinds of records changed, so that it counts them again. */
export function broadcastDataChanged(kinds: DataKind[]): void {
  if (Array.isArray(kinds) && kinds.length > 0) broadcast('data:changed', { kinds })
}

/** The window whose page asked for something; long work reports its progress through it. */
export interface Asker {
  readonly window: BrowserWindow | null
  /** Dropped without a word when the window has closed meanwhile. */
  send<E extends EventChannel>(event: E, ...values: Events[E]): void
}

export function askerOf(contents: WebContents): Asker {
  const window = BrowserWindow.fromWebContents(contents)
  return { window, send: (event, ...values) => void sendTo(window, event, ...values) }
}

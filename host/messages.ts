// `ipcMain`: hands what pages send to the application's handlers.
import { EventEmitter } from 'node:events'
import type { Link } from './bridge/link'
import type { Head } from './bridge/wire'
import type { WebContents } from './pages/contents'

/**
 * Parameters of type `never` let a function with arguments of whatever types count as a handler;
 * the price is the casts to `never` where `answer` calls it.
 */
type Handler = (event: never, ...args: never[]) => unknown

/**
 * One table for all senders: a channel has at most one handler, whichever page asks.
 */
const handlers = new Map<string, Handler>()

class IpcMain extends EventEmitter {
  handle(channel: string, handler: Handler): void {
    if (handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`)
    }
    handlers.set(channel, handler)
  }

  /**
   * The wrapper takes itself out before it calls the handler, so a second request finds no handler
   * even while the first is still awaited or after it threw.
   */
  handleOnce(channel: string, handler: Handler): void {
    this.handle(channel, (...args) => {
      handlers.delete(channel)
      return handler(...args)
    })
  }

  removeHandler(channel: string): void {
    handlers.delete(channel)
  }
}

export const ipcMain = new IpcMain()

const eventOf = (sender: WebContents, link: Link) => ({
  type: 'frame' as const,
  sender,
  // A document that has been replaced is no frame of the window any more.
  senderFrame: link.current ? sender.mainFrame : null,
  frameId: sender.mainFrame.routingId,
  processId: sender.mainFrame.processId,
  preventDefault: () => {},
  defaultPrevented: false,
  ports: [],
  reply: (channel: string, ...args: unknown[]) => link.send({ kind: 'event', name: channel }, args),
})

async function answer(
  sender: WebContents,
  link: Link,
  { id, name = '' }: Head,
  args: unknown[],
): Promise<void> {
  // A missing handler, a throw and a rejected promise all end in the `catch`, so the page gets a
  // `fail` under the `id` it asked with.
  try {
    const handler = handlers.get(name)
    if (!handler) throw new Error(`No handler registered for '${name}'`)
    link.send({ kind: 'reply', id }, await handler(eventOf(sender, link) as never, ...(args as never[])))
  } catch (error) {
    link.send({ kind: 'fail', id }, `Error invoking remote method '${name}': ${String(error)}`)
  }
}

export function take(sender: WebContents, link: Link, head: Head, args: unknown[]): void {
  if (head.kind === 'invoke') void answer(sender, link, head, args)
  else ipcMain.emit(head.name ?? '', { ...eventOf(sender, link), returnValue: undefined }, ...args)
}

/** A synchronous request: the answer is whatever a listener sets as `returnValue`, at once or later. */
export function takeSync(
  sender: WebContents,
  link: Link,
  channel: string,
  args: unknown[],
): Promise<unknown> {
  return new Promise((resolve) => {
    // The setter is the promise's own `resolve`: the first assignment answers, and later ones
    // change nothing.
    const event = Object.defineProperty(eventOf(sender, link), 'returnValue', {
      set: resolve,
      get: () => undefined,
    })
    // `emit` gives false when nobody listens; without this the promise would never settle.
    if (!ipcMain.emit(channel, event, ...args)) resolve(undefined)
  })
}

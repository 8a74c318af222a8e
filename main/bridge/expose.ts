import { contextBridge, ipcRenderer, type IpcRendererEvent } from 'electron'
import type { Member, Table } from '../../common/bridge/member'

type Callback = (...values: unknown[]) => void
type Shape = (...args: unknown[]) => unknown[]

/**
 * Registers a listener of its own for every call, so that ending one subscription leaves the others. The page's callback
 * often holds what ends it, and that would hold the callback: neither world's collector sees such a ring.
 */
function subscribe(channel: string, callback: Callback, pick?: Shape): () => void {
  let heard: Callback | undefined = callback
  const listener = (_event: IpcRendererEvent, ...values: unknown[]) =>
    heard?.(...(pick ? pick(...values) : values))
  ipcRenderer.on(channel, listener)
  return () => {
    heard = undefined
    ipcRenderer.removeListener(channel, listener)
  }
}

function makeMember(member: Member): (...args: unknown[]) => unknown {
  const { channel } = member
  switch (member.kind) {
    case 'request': {
      const shape = member.shape as unknown as Shape | undefined
      return (...args) => ipcRenderer.invoke(channel, ...(shape ? shape(...args) : args))
    }
    case 'message':
      return (...args) => ipcRenderer.send(channel, ...args)
    case 'sync':
      return (...args) => {
        ipcRenderer.sendSync(channel, ...args)
      }
    case 'event': {
      const pick = member.pick as unknown as Shape | undefined
      return (callback) => subscribe(channel, callback as Callback, pick)
    }
    case 'progress':
      return async (onProgress) => {
        const end = onProgress ? subscribe(member.event, onProgress as Callback) : undefined
        try {
          return (await ipcRenderer.invoke(channel)) as unknown
        } finally {
          end?.()
        }
      }
  }
}

/** Puts one object into the page's global scope, with exactly the members of the table. */
export function expose(name: string, table: Table): void {
  const members = Object.entries(table).map(([key, member]) => [key, makeMember(member)] as const)
  contextBridge.exposeInMainWorld(name, Object.fromEntries(members))
}

// What `import … from 'electron'` gives in a bridge script. Runs in the isolated world of a window's top frame.
import { onMessage, ask, send } from './page/socket'
import { notePlace, startNotes, watchKeys } from './page/notes'
import { settings } from './page/settings'
import { joinWorlds, type Shape, type Told } from './page/worlds'
import { showMenu, type MenuRequest } from './page/menu'

type Listener = (event: unknown, ...args: unknown[]) => void

/**
 * Each list is in the order of adding, and emit calls it in that order. The same listener may
 * stand in it more than once.
 */
const listeners = new Map<string, { listener: Listener; once: boolean }[]>()
/**
 * Resolve and reject of each invoke that still waits, by its id.
 */
const requests = new Map<number, [(value: unknown) => void, (error: Error) => void]>()
let lastRequest = 0

onMessage((head, value) => {
  switch (head.kind) {
    case 'reply':
    case 'fail': {
      // Ids begin at 1, so a message without one looks up 0 and finds nothing. A second answer to
      // the same id is dropped as well, because the first one removed the entry.
      const request = requests.get(head.id ?? 0)
      requests.delete(head.id ?? 0)
      if (head.kind === 'reply') request?.[0](value)
      else request?.[1](new Error(value as string))
      return
    }
    case 'event':
      return emit(head.name ?? '', value)
    case 'menu':
      return showMenu(value as MenuRequest)
    case 'keys':
      return watchKeys()
    case 'ping':
      return send({ kind: 'note', name: 'pong' }, null)
    default:
  }
})

function emit(channel: string, args: unknown): void {
  for (const entry of [...(listeners.get(channel) ?? [])]) {
    // Taken off before it is called, so a listener that throws, or that sets off the same channel
    // again, is already gone.
    if (entry.once) ipcRenderer.removeListener(channel, entry.listener)
    try {
      entry.listener({ sender: ipcRenderer, ports: [] }, ...(args as unknown[]))
    } catch (error) {
      // One listener's failure is its own; the others still hear the event.
      reportError(error)
    }
  }
}

function add(channel: string, listener: Listener, once: boolean) {
  listeners.set(channel, [...(listeners.get(channel) ?? []), { listener, once }])
  return ipcRenderer
}

export const ipcRenderer = {
  on: (channel: string, listener: Listener) => add(channel, listener, false),
  addListener: (channel: string, listener: Listener) => add(channel, listener, false),
  once: (channel: string, listener: Listener) => add(channel, listener, true),
  off: (channel: string, listener: Listener) => ipcRenderer.removeListener(channel, listener),
  removeListener(channel: string, listener: Listener) {
    const entries = listeners.get(channel) ?? []
    // Of equal listeners the one added last goes: taking `a` from [a, b, a] leaves [a, b]. An
    // unknown listener gives -1 and changes nothing.
    const at = entries.findLastIndex((entry) => entry.listener === listener)
    if (at >= 0) listeners.set(channel, entries.toSpliced(at, 1))
    return ipcRenderer
  },
  removeAllListeners(channel?: string) {
    if (channel === undefined) listeners.clear()
    else listeners.delete(channel)
    return ipcRenderer
  },
  send(channel: string, ...args: unknown[]): void {
    notePlace()
    send({ kind: 'send', name: channel }, args)
  },
  invoke(channel: string, ...args: unknown[]): Promise<unknown> {
    notePlace()
    const id = ++lastRequest
    return new Promise((resolve, reject) => {
      // Stored before the message leaves, so that the answer finds it. Nothing here sets a time
      // limit: the promise waits until a reply or a failure with this id comes.
      requests.set(id, [resolve, reject])
      send({ kind: 'invoke', id, name: channel }, args)
    })
  },
  sendSync: (channel: string, ...args: unknown[]): unknown => ask(channel, args),
}

const { mark, schemes, schemeAddress } = settings()
const exposed: { key: string; shape: Shape }[] = []
/**
 * Reads `worlds` when called, which is set only further down, so nothing may call this before
 * joinWorlds has returned.
 */
const tell = (told: Told) => worlds.tell(told)

// Which of the two worlds starts first is not fixed, so the page's own asks for what it missed.
function offer(): void {
  // The schemes go first, then the exposed objects in the order in which they were exposed.
  tell({ schemes, schemeAddress })
  exposed.forEach(tell)
}
const worlds = joinWorlds(`${mark}-bridge`, `${mark}-main`, offer)

export const contextBridge = {
  /** Functions, promises and plain data cross, also within nested objects of `api`; arguments are copied. */
  exposeInMainWorld(key: string, api: unknown): void {
    const entry = { key, shape: worlds.describe(api) }
    // Kept as well as told, since a later offer has to repeat it to a world that wasn't listening
    // yet.
    exposed.push(entry)
    tell(entry)
  },
}

startNotes()
// Serves a page's world that started first. No bridge script has exposed anything by now, so this
// tells the schemes alone.
offer()

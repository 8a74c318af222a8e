/** Brings what arrives for a request of the main chat to whoever made it. */
import { bridge } from '../bridge'

interface Listeners {
  onDelta: (text: string) => void
  onPhase?: (phase: string, info?: string) => void
  onFinish?: (reason: string) => void
}

const running = new Map<string, Listeners>()
let made = 0

export function watchChatEvents(): () => void {
  const ends = [
    bridge.onChatDelta((id, text) => running.get(id)?.onDelta(text)),
    bridge.onChatPhase((id, phase, info) => running.get(id)?.onPhase?.(phase, info)),
    bridge.onChatFinish((id, reason) => running.get(id)?.onFinish?.(reason)),
  ]
  return () => ends.forEach((end) => end())
}

/** Makes a request whose pieces reach the listeners until it ends; the letter tells its kind. */
export async function streamed<T>(
  kind: 's' | 'd' | 'c',
  listeners: Listeners,
  send: (requestId: string) => Promise<T>,
): Promise<T> {
  const id = `${kind}${Date.now()}_${++made}`
  running.set(id, listeners)
  try {
    return await send(id)
  } finally {
    running.delete(id)
  }
}

const stop = (ids: string[]) => void bridge.stopChat(ids).catch(() => {})

/** Ends the main chat's own requests and nobody else's. */
export function stopRequests(): void {
  // Without any name the main process would end the requests of every conversation.
  if (running.size) stop([...running.keys()])
}

/** Ends the running turn, also while it has only a recording that is being recognised. */
export const stopTurn = (): void => stop([...running.keys()])

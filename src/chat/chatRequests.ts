/** The running requests of the main chat, so that its stop button ends them and nobody else's. */
import { bridge } from '../bridge'
import { StreamedReply } from '../conversation/StreamedReply'

const running = new Set<string>()

/** Makes a request of the main chat; the letter tells its kind. */
export async function streamed<T>(
  kind: 's' | 'd' | 'c',
  listeners: Pick<
    NonNullable<ConstructorParameters<typeof StreamedReply>[1]>,
    'text' | 'onPiece' | 'onText' | 'onPhase'
  >,
  send: (requestId: string) => Promise<T>,
): Promise<{ answer: T; reason: string }> {
  const reply = new StreamedReply('chat', { kind, ...listeners })
  running.add(reply.id)
  try {
    return { answer: await reply.follow(send), reason: reply.reason }
  } finally {
    running.delete(reply.id)
  }
}

const stop = (ids: string[]) => void bridge.stopChat(ids).catch(() => {})

export function stopRequests(): void {
  // Without any name the main process would end the requests of every conversation.
  if (running.size) stop([...running])
}

/** Ends the running turn, also while it has only a recording that is being recognised. */
export const stopTurn = (): void => stop([...running])

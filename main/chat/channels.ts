/*
 * Connects the page's three chat channels to their handlers; sending and deepening gather
 * positional arguments into one request object, so their order here must match the caller's.
 */
import { handle } from '../ipc/handle'
import { continueReply } from './continue'
import { deepenReply } from './deepen'
import { sendChat } from './send'

export function registerChatChannels(): void {
  handle('chat:send', (from, text, history, images, reqId, preferFast, imageFresh, sessionDate) =>
    sendChat(from, { text, history, images, reqId, preferFast, imageFresh, sessionDate }),
  )
  // Passed on as it is, so the parameters of continueReply are themselves the channel's argument
  // order.
  handle('chat:continue', continueReply)
  handle('chat:deepen', (from, text, history, images, reqId, imageFresh, sessionDate) =>
    deepenReply(from, { text, history, images, reqId, imageFresh, sessionDate }),
  )
}

/*
 * Routes the companion's two requests from the page, packing the positional arguments of a
 * question into one object in the sender's order.
 */
import { handle } from '../ipc/handle'
import { askCompanion, companionProgress } from './companion'

export function registerCompanionChannels(): void {
  handle('companion:ask', (from, reqId, question, context, history, images, auto, imageFresh, subject) =>
    askCompanion(from, { reqId, question, context, history, images, auto, imageFresh, subject }),
  )
  handle('companion:progress', (_from, image) => companionProgress(image))
}

/*
 * Turns the positional arguments of two request channels into one named object each; their order
 * must match what the page sends.
 */
import { handle } from '../ipc/handle'
import { askBoard, askReport } from './questions'

export function registerAskChannels(): void {
  handle('kb:ask', (from, reqId, question, material, history, images, subject, explained, imageFresh) =>
    askBoard(from, { reqId, question, material, history, images, subject, explained, imageFresh }),
  )
  handle('report:ask', (from, reqId, question, material, history, partial) =>
    askReport(from, { reqId, question, material, history, partial }),
  )
}

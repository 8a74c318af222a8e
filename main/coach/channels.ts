/*
 * Connects the page's requests for companion, quiz and recitation to their functions.
 */
import { handle } from '../ipc/handle'
import { askCompanion, companionProgress } from './companion'
import { quizTurn } from './quiz'
import { reciteAiEdit, reciteCores } from './recite'

export function registerCoachChannels(): void {
  // The page sends positional arguments; they are packed into one object here, so their order must
  // match the sender's. A swap of two texts would go unnoticed.
  handle('companion:ask', (from, reqId, question, context, history, images, auto, imageFresh, subject) =>
    askCompanion(from, { reqId, question, context, history, images, auto, imageFresh, subject }),
  )
  handle('companion:progress', (_from, image) => companionProgress(image))
  handle('quiz:turn', (_from, request) => quizTurn(request))
  handle('recite:cores', (_from, paragraphs) => reciteCores(paragraphs))
  handle('recite:aiEdit', (_from, request) => reciteAiEdit(request))
}

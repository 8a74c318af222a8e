import { handle } from '../ipc/handle'
import { quizTurn } from './quiz'
import { reciteAiEdit, reciteCores } from './recite'

export function registerCoachChannels(): void {
  handle('quiz:turn', (_from, request) => quizTurn(request))
  handle('recite:cores', (_from, paragraphs) => reciteCores(paragraphs))
  handle('recite:aiEdit', (_from, request) => reciteAiEdit(request))
}

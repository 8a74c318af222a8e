import { handle } from '../ipc/handle'
import { reciteAiEdit, reciteCores } from './recite'

export function registerReciteChannels(): void {
  handle('recite:cores', (_from, paragraphs) => reciteCores(paragraphs))
  handle('recite:aiEdit', (_from, request) => reciteAiEdit(request))
}

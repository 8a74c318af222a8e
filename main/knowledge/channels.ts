import { handle } from '../ipc/handle'
import { mergeKnowledge } from './merge'

export function registerKnowledgeChannels(): void {
  handle('kb:merge', (from, reqId, options) => mergeKnowledge(from, reqId, options))
}

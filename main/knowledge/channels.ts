/*
 * Lets a page ask for a merge under its own request id.
 */
import { handleRecords } from '../ipc/handle'
import { mergeKnowledge } from './merge'

export function registerKnowledgeChannels(): void {
  handleRecords('kb:merge', (from, reqId, options) => mergeKnowledge(from, reqId, options))
}

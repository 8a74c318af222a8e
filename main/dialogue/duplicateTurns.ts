import type { ModelMessage } from '../../common/records/settings'
import { logLine } from '../base/log'
import { collapseDuplicateUserTurns } from './payload'

/** The last look at a whole message list before it is sent; `where` is the asking channel's name. */
export function guardDuplicateUserTurns(messages: ModelMessage[], where: string): ModelMessage[] {
  const { messages: kept, maxRun, dropped, sample } = collapseDuplicateUserTurns(messages)
  if (dropped > 0) {
    const what = `连续 ${maxRun} 条相同提问，已折叠为 1 条（丢 ${dropped} 条）`
    logLine('chat', `⚠️上下文污染防护（${where}）：${what}"${sample}"`)
  } else if (maxRun === 2) {
    logLine('chat', `上下文提示（${where}）：2 条相同提问，未改动（可能是学生连问两次）"${sample}"`)
  }
  return kept
}

import type { ModelMessage, ThinkEffort } from '../../common/records/settings'
import type { Asker } from '../base/windows'
import { answered, runStreamed, seconds, withFilterNote } from '../dialogue/streamed'
import type { StreamOpHandle } from '../operations/ops'
import type { SiliconFlowClient } from '../services/llmClient'

/** The sentences name no feature: another request that is aborted at the same time may read them. */
const LIMITS = {
  idleMs: 90_000,
  idleMsg: '等待回复超过 90 秒仍无新内容，已自动终止；请重试',
  hardMs: 600_000,
  hardMsg: '这次回复超过 10 分钟仍未结束，已自动终止',
}

interface MaterialAsk {
  /** The page that asked; it gets the pieces as long as it exists. */
  sender: Asker
  /** The page's own id for this request: its events and its stop button carry it. */
  reqId: string
  client: SiliconFlowClient
  messages: ModelMessage[]
  model: string
  maxTokens: number
  thinking?: { type: 'enabled' | 'disabled' }
  reasoningEffort?: ThinkEffort
  logTag: string
  logExtra?: string
  /** When the caller began, for the times in the log. */
  started: number
}

/** Answers a question about some material, piece by piece; every such question stops and times out alike. */
export function streamMaterialAsk(ask: MaterialAsk): Promise<string> {
  const { sender, reqId, client, messages, model, maxTokens, logTag, logExtra, started } = ask
  const { thinking = { type: 'disabled' }, reasoningEffort = 'low' } = ask
  let characters = 0
  let finish = ''
  const answer = async ({ ac, touch }: StreamOpHandle) => {
    const reply = await client.chat(messages, {
      model,
      maxTokens,
      thinking,
      ...(thinking.type === 'enabled' && { reasoningEffort }),
      signal: ac.signal,
      onDelta: (piece) => {
        touch()
        characters += piece.length
        sender.send('kb:delta', reqId, piece)
      },
      // A model may think for minutes before its first word.
      onReasoning: touch,
      onFinish: (reason) => {
        finish = reason
        sender.send('kb:finish', reqId, reason)
      },
    })
    return answered(withFilterNote(reply, finish, (piece) => sender.send('kb:delta', reqId, piece)))
  }
  return runStreamed({ reqId, ...LIMITS }, answer, {
    tag: logTag,
    failed: (message) => `失败 ${Date.now() - started}ms 字数=${characters} err=${message}`,
    ended: () => {
      const took = seconds(Date.now() - started)
      const extra = logExtra ? ` ${logExtra}` : ''
      return `结束 总耗时=${took}s 字数=${characters} finish=${finish || 'unknown'}${extra}`
    },
  })
}

import type { ModelMessage } from '../../common/records/settings'
import { isCutOff } from '../../common/replies/finish'
import { wholeSentences } from '../../common/text/cut'
import { answered } from './streamed'
import type { ChatOptions, SiliconFlowClient } from '../services/llmClient'
import { limitRequest } from '../services/limitRequest'
import { withRetry } from '../services/retry'

const ATTEMPT_MS = 180_000

/**
 * A short question that nobody can stop: two attempts, each with a time limit of its own. Where nothing was written, it
 * is asked once more.
 */
export async function askBriefly(
  client: SiliconFlowClient,
  messages: ModelMessage[],
  options: ChatOptions,
): Promise<string> {
  const attempt = async () => {
    let finish = ''
    const onFinish = (reason: string) => (finish = reason)
    const { signal, release } = limitRequest(ATTEMPT_MS)
    const reply = await client.chat(messages, { ...options, onFinish, signal }).finally(release)
    return isCutOff(finish) ? wholeSentences(reply) : reply
  }
  const ask = () => withRetry(attempt, { attempts: 2 })
  const reply = await ask()
  return reply.trim() ? reply : answered(await ask())
}

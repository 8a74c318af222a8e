import type { AppSettings } from '../../common/records/settings'
import { isCutOff } from '../../common/replies/finish'
import { runAnalysisOp, type AnalysisOpOptions } from '../operations/ops'
import type { PromptId } from '../prompts/catalog'
import { resolvePrompt } from '../settings/resolvePrompt'
import { createLLMClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { analysisModel, analysisThinkingParam, NO_THINKING } from '../services/slots'
import { logRetry } from '../jobs/reporting'

interface BackgroundAsk {
  /** Names the call in the usage ledger. */
  capability: string
  prompt: PromptId
  input: string
  maxTokens: number
  json?: boolean
  /** Whoever waits for a few words shouldn't wait for thoughts, whatever the settings say. */
  unthinking?: boolean
  limit: AnalysisOpOptions
  /** Names the step in the log of a second attempt, which is silent without it. */
  step?: string
}

/** Asks the everyday model one short question beside the pupil's work, in up to two attempts. */
export function askInBackground(settings: AppSettings, ask: BackgroundAsk): Promise<string> {
  const { capability, prompt, input, maxTokens, json, unthinking, limit, step } = ask
  const client = createLLMClient(settings, capability)
  return runAnalysisOp(limit, (signal) => {
    const attempt = async () => {
      let finish = ''
      const reply = await client.chat(
        [
          { role: 'system', content: resolvePrompt(prompt) },
          { role: 'user', content: input },
        ],
        {
          model: analysisModel(settings),
          maxTokens,
          ...(unthinking ? NO_THINKING : analysisThinkingParam(settings)),
          json,
          signal,
          onFinish: (reason) => (finish = reason),
        },
      )
      // JSON shows by itself whether it is whole.
      return json || !isCutOff(finish) ? reply : ''
    }
    return withRetry(attempt, { attempts: 2, signal, onRetry: step ? logRetry(step) : undefined })
  })
}

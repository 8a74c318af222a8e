import type { TokenInput } from '../../common/records/ledger'
import type { AppSettings, MessagePart, ModelMessage, ThinkEffort } from '../../common/records/settings'
import { isRecord } from '../../common/settings/normalize'
import { ThinkingFilter, withoutThinking } from '../../common/replies/thinking'
import { errorText } from '../base/log'
import { DEFAULT_LLM_BASE_URL } from '../settings/defaults'
import { EventStreamReader } from './eventStream'
import { dismiss, fetchHere, WrongPage } from './fetchHere'
import { hideKey, withoutKey } from './hideKey'
import { reportUsage } from './usage'

export type { ModelMessage } from '../../common/records/settings'

const DEFAULT_MAX_TOKENS = 4096
/** From these on, a model sees 2 megapixels of a photo unless asked for more: too few for the small print of a paper. */
const SEES_MORE = /^doubao-seed-[2-9]/
/** Models that have refused to be asked for more. */
const refusing = new Set<string | undefined>()

export interface ChatOptions {
  model?: string
  /** A ceiling, not a target length: the prompt decides how long an answer is. */
  maxTokens?: number | null
  temperature?: number
  thinking?: { type: 'enabled' | 'disabled' }
  /** Only beside an enabled thinking switch; the provider refuses it otherwise. */
  reasoningEffort?: ThinkEffort
  signal?: AbortSignal
  /** Asks for a JSON object; such a call is never streamed. */
  json?: boolean
  /** Makes the call a streamed one and receives each piece of the answer. */
  onDelta?: (text: string) => void
  /** Receives the model's thoughts, which are no part of the answer. */
  onReasoning?: (text: string) => void
  onFinish?: (reason: string) => void
  /** Keeps the call out of the usage ledger. */
  silent?: boolean
}

/** One row of the provider's catalogue; the status "active" marks a model that the account has opened. */
export interface ModelEntry {
  id: string
  name: string
  status: string
}

interface Usage {
  prompt_tokens?: number
  completion_tokens?: number
  total_tokens?: number
}

interface Choice {
  message?: { content?: string | null }
  delta?: { content?: string | null; reasoning_content?: string | null }
  finish_reason?: string | null
}

interface Reply {
  choices?: Choice[]
  usage?: Usage | null
  error?: unknown
}

export class SiliconFlowClient {
  readonly baseUrl: string

  constructor(
    baseUrl: string,
    readonly apiKey: string,
    readonly capability = '其他',
  ) {
    this.baseUrl = baseUrl.replace(/(?<!\/)\/+$/, '')
  }

  headers(json = true): Record<string, string> {
    return {
      Authorization: `Bearer ${this.apiKey}`,
      ...(json && { 'Content-Type': 'application/json' }),
    }
  }

  async listModelEntries(signal?: AbortSignal): Promise<ModelEntry[]> {
    const headers = this.headers(false)
    const response = await fetchHere(`${this.baseUrl}/models`, { headers, signal }).catch(
      (error: unknown) => {
        throw withoutKey(error, this.apiKey)
      },
    )
    if (!response.ok) {
      dismiss(response)
      const hint =
        response.status === 401 ? '（Key 无效或站点不匹配：国内站 .cn / 国际站 .com 的 Key 不通用）' : ''
      throw new Error(`HTTP ${response.status}${hint}`)
    }
    const { data } = (await jsonOf(response)) as { data?: unknown }
    const text = (value: unknown) => String(value ?? '').trim()
    return (Array.isArray(data) ? data.filter(isRecord) : [])
      .map((item) => ({
        id: text(item.id),
        name: text(item.name),
        status: text(item.status).toLowerCase(),
      }))
      .filter((entry) => entry.id)
  }

  async listModels(signal?: AbortSignal): Promise<string[]> {
    return (await this.listModelEntries(signal)).map((entry) => entry.id)
  }

  /** Answers the whole answer text. Failures keep the wording of their cause; each caller words its own. */
  async chat(messages: ModelMessage[], opts: ChatOptions = {}): Promise<string> {
    const call = { usage: undefined as Usage | undefined }
    const ts = Date.now()
    const begun = performance.now()
    const report = (outcome: Pick<TokenInput, 'success' | 'error'>) => {
      if (opts.silent) return
      reportUsage({
        ts,
        kind: hasImage(messages) ? 'vision' : 'text',
        capability: this.capability,
        provider: 'ark',
        model: opts.model ?? '(默认模型)',
        ...(opts.thinking && { thinking: opts.thinking.type }),
        ...(opts.thinking?.type === 'enabled' &&
          opts.reasoningEffort && { reasoningEffort: opts.reasoningEffort }),
        promptTokens: call.usage?.prompt_tokens ?? null,
        completionTokens: call.usage?.completion_tokens ?? null,
        totalTokens: call.usage?.total_tokens ?? null,
        latencyMs: Math.round(performance.now() - begun),
        ...outcome,
      })
    }
    try {
      const text = await this.request(messages, opts, (usage) => (call.usage = usage))
      report({ success: true })
      return text
    } catch (cause) {
      const error = withoutKey(cause, this.apiKey)
      report({ success: false, error: errorText(error).slice(0, 200) })
      throw error
    }
  }

  /** One turn of a prompt and its images, each introduced by its number so that answers can name it. */
  chatWithImages(prompt: string, imageDataUrls: string[], opts: ChatOptions = {}): Promise<string> {
    const content: MessagePart[] = [{ type: 'text', text: prompt }]
    imageDataUrls.forEach((url, i) => {
      content.push({ type: 'text', text: `【第 ${i} 张图】` }, { type: 'image_url', image_url: { url } })
    })
    return this.chat([{ role: 'user', content }], opts)
  }

  chatWithImage(prompt: string, imageDataUrl: string, opts: ChatOptions = {}): Promise<string> {
    return this.chatWithImages(prompt, [imageDataUrl], opts)
  }

  private async request(
    messages: ModelMessage[],
    opts: ChatOptions,
    onUsage: (usage: Usage) => void,
    closely = SEES_MORE.test(opts.model ?? '') && !refusing.has(opts.model) && hasImage(messages),
  ): Promise<string> {
    const streamed = Boolean(opts.onDelta) && !opts.json
    const response = await fetchHere(`${this.baseUrl}/chat/completions`, {
      method: 'POST',
      headers: this.headers(),
      signal: opts.signal,
      body: JSON.stringify(
        {
          model: opts.model,
          messages,
          ...(opts.json && { response_format: { type: 'json_object' } }),
          ...(opts.thinking && { thinking: opts.thinking }),
          ...(opts.reasoningEffort && { reasoning_effort: opts.reasoningEffort }),
          max_tokens: opts.maxTokens ?? DEFAULT_MAX_TOKENS,
          ...(opts.temperature != null && { temperature: opts.temperature }),
          stream: streamed,
          // Without this a streamed call reports no usage at all.
          ...(streamed && { stream_options: { include_usage: true } }),
        },
        (key, value: object) => (closely && key === 'image_url' ? { ...value, detail: 'xhigh' } : value),
      ),
    })
    if (closely && response.status === 400) {
      // The model may not know that wish, and no photo may fail for it.
      dismiss(response)
      const text = await this.request(messages, opts, onUsage, false)
      refusing.add(opts.model)
      return text
    }
    if (!response.ok) {
      const body = await response.text().catch(() => '')
      throw new Error(`HTTP ${response.status} ${hideKey(body, this.apiKey).slice(0, 200)}`)
    }
    if (streamed) return readStream(response, opts, onUsage)

    const reply = (await jsonOf(response)) as Reply
    if (reply.usage) onUsage(reply.usage)
    const choice = firstChoice(reply)
    if (choice?.finish_reason) opts.onFinish?.(choice.finish_reason)
    return withoutThinking(choice?.message?.content ?? '', opts.onReasoning)
  }
}

/** What is no JSON didn't come from the service. */
async function jsonOf(response: Response): Promise<unknown> {
  const text = await response.text()
  try {
    return JSON.parse(text)
  } catch {
    throw new WrongPage()
  }
}

async function readStream(
  response: Response,
  opts: ChatOptions,
  onUsage: (usage: Usage) => void,
): Promise<string> {
  const events = new EventStreamReader()
  let text = ''
  let isWhole = false
  const finish = (reason: string) => {
    isWhole = true
    opts.onFinish?.(reason)
  }
  const answer = new ThinkingFilter((piece) => {
    text += piece
    opts.onDelta?.(piece)
  }, opts.onReasoning)
  for await (const chunk of response.body ?? []) {
    for (const event of events.read(chunk as Uint8Array)) {
      const reply = event as Reply | null
      if (reply?.usage) onUsage(reply.usage)
      const choice = firstChoice(reply)
      if (!choice) continue
      const { reasoning_content: reasoning, content } = choice.delta ?? {}
      if (reasoning) opts.onReasoning?.(reasoning)
      if (content) answer.add(content)
      if (choice.finish_reason) {
        answer.finish()
        finish(choice.finish_reason)
      }
      // A callback may have aborted the call while more of this chunk, or nothing at all, was left to read.
      opts.signal?.throwIfAborted()
    }
  }
  answer.finish()
  const last = firstChoice(events.unended as Reply | null)
  if (last?.finish_reason && !last.delta?.content) finish(last.finish_reason)
  // A connection that just ends is no end of an answer.
  if (!isWhole && !events.closed) finish('length')
  return withoutThinking(text)
}

/** The provider may report a failure inside a reply of status 200; that is no empty answer. */
function firstChoice(reply: Reply | null): Choice | undefined {
  const choice = reply?.choices?.[0]
  if (!choice && reply?.error != null) throw new Error(failureText(reply.error))
  return choice
}

function failureText(error: unknown): string {
  if (typeof error === 'string') return error
  const message = (error as { message?: unknown }).message
  return typeof message === 'string' && message ? message : JSON.stringify(error)
}

function hasImage(messages: ModelMessage[]): boolean {
  return messages.some(
    ({ content }) => Array.isArray(content) && content.some((part) => part.type === 'image_url'),
  )
}

/** Makes the client of one call; `capability` is the feature's name in the usage ledger. */
export function createLLMClient(
  settings: Pick<AppSettings, 'llmBaseUrl' | 'llmApiKey'>,
  capability?: string,
): SiliconFlowClient {
  return new SiliconFlowClient(
    settings.llmBaseUrl || DEFAULT_LLM_BASE_URL,
    settings.llmApiKey || '',
    capability,
  )
}

// Stands in for the chat provider: its model catalogue and its chat completions, plain and streamed.
import type { ServerResponse } from 'node:http'
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises'
import type { ModelMessage } from '../../common/records/settings'
import { naturalReply } from './chatReplies'
import { sendJson, startService, type Received, type Service } from './service'

/** What a chat request asks, read once for the scripts and the assertions. */
export interface ChatAsk {
  model?: string
  messages: ModelMessage[]
  stream?: boolean
  thinking?: { type: string }
  reasoning_effort?: string
  response_format?: unknown
  max_tokens?: number
  /** All system texts, and the text of the last user turn. */
  system: string
  user: string
  images: string[]
  /** All texts of all messages, in order. */
  prompt: string
}

export interface ChatReply {
  text?: string
  reasoning?: string
  finish?: 'stop' | 'length' | 'content_filter'
  /** Refuses with this status; `error` gives the body's message. */
  status?: number
  /** Without a status: a failure reported inside the reply, after the text. */
  error?: string
  /**
   * What comes after the text. `stall` says nothing more and keeps the connection, `cut` breaks it, `loop`
   * repeats the text until the client leaves, `open` ends a stream without its closing mark.
   */
  ending?: 'done' | 'open' | 'stall' | 'cut' | 'loop'
  /** Characters in one piece of the stream. */
  piece?: number
  /** Pause between two pieces. */
  everyMs?: number
  /** Sends the stream in blocks of so many bytes, wherever that cuts a line or a character. */
  blockBytes?: number
}

type Match = string | RegExp | ((ask: ChatAsk) => boolean)
type Answer = ChatReply | string
type Script = Answer | ((ask: ChatAsk) => Answer | Promise<Answer>)

export interface ChatService extends Service {
  /** Scripts the reply to every request whose prompt matches; the latest script that matches answers. */
  when(match: Match, reply: Script): void
  /** The chat requests received so far. */
  asks: ChatAsk[]
  /** The catalogue; a model without `status` counts as opened. */
  models: { id?: string; name?: string; status?: string }[]
  /** When set, every other key is refused. */
  key?: string
}

export interface ChatServiceOptions {
  /** Pause between two pieces of a reply that sets none: 0 for tests, some 20 ms reads like a real model. */
  everyMs?: number
}

const REFUSALS: Record<number, [code: string, message: string]> = {
  400: ['InvalidParameter', 'The request contains an invalid parameter.'],
  401: ['AuthenticationError', 'The API key in the request is missing or invalid.'],
  404: ['ModelNotOpen', 'Your account has not activated the model. Please activate it in the console.'],
  429: ['RateLimitExceeded', 'Too many requests. Please slow down and try again.'],
  503: ['ServiceUnavailable', 'The service is temporarily unavailable.'],
}

export async function startChatService(options: ChatServiceOptions = {}): Promise<ChatService> {
  const scripts: { match: Match; reply: Script }[] = []
  const asks: ChatAsk[] = []
  const service = await startService(async (request, response) => {
    if (chat.key && request.headers.authorization !== `Bearer ${chat.key}`) return refuse(response, 401)
    if (request.path.endsWith('/models')) {
      return sendJson(response, { object: 'list', data: chat.models })
    }
    if (!request.path.endsWith('/chat/completions')) return refuse(response, 404)

    const ask = readAsk(request)
    asks.push(ask)
    const script = scripts.findLast(({ match }) => matches(match, ask))?.reply ?? naturalReply
    const found = typeof script === 'function' ? await script(ask) : script
    const reply = { everyMs: options.everyMs ?? 0, ...(typeof found === 'string' ? { text: found } : found) }
    if (reply.status) return refuse(response, reply.status, reply.error)
    await (ask.stream ? sendStream : sendPlain)(ask, reply, request, response)
  })

  const chat: ChatService = Object.assign(service, {
    when: (match: Match, reply: Script) => void scripts.push({ match, reply }),
    asks,
    models: [
      { id: 'doubao-seed-2-1-lite-260915', name: 'doubao-seed-2-1-lite', status: 'Active' },
      { id: 'doubao-seed-2-1-pro-260915', name: 'doubao-seed-2-1-pro', status: 'Active' },
      { id: 'doubao-seed-1-0-old-250101', name: 'doubao-seed-1-0-old', status: 'Retiring' },
    ],
  })
  return chat
}

function readAsk(request: Received): ChatAsk {
  const body = request.json as Omit<ChatAsk, 'system' | 'user' | 'images' | 'prompt'>
  const texts = (role: string) => body.messages.filter((m) => m.role === role).map(textOf)
  return {
    ...body,
    system: texts('system').join('\n\n'),
    user: texts('user').at(-1) ?? '',
    prompt: body.messages.map(textOf).join('\n\n'),
    images: body.messages.flatMap(({ content }) =>
      typeof content === 'string'
        ? []
        : content.flatMap((part) => (part.type === 'image_url' ? [part.image_url.url] : [])),
    ),
  }
}

function textOf({ content }: ModelMessage): string {
  if (typeof content === 'string') return content
  return content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n')
}

function matches(match: Match, ask: ChatAsk): boolean {
  if (typeof match === 'function') return match(ask)
  return typeof match === 'string' ? ask.prompt.includes(match) : match.test(ask.prompt)
}

function refuse(response: ServerResponse, status: number, message?: string): void {
  const [code, usual] = REFUSALS[status] ?? ['InternalServiceError', 'The service failed.']
  sendJson(response, { error: { code, message: message ?? usual, type: code } }, status)
}

function usageOf(ask: ChatAsk, reply: ChatReply) {
  const prompt = ask.prompt.length
  const completion = (reply.text ?? '').length + (reply.reasoning ?? '').length
  return { prompt_tokens: prompt, completion_tokens: completion, total_tokens: prompt + completion }
}

async function sendPlain(ask: ChatAsk, reply: ChatReply, _: Received, response: ServerResponse) {
  if (reply.ending === 'stall' || reply.ending === 'loop') return
  if (reply.ending === 'cut') return void response.destroy()
  if (reply.error) return sendJson(response, { error: { message: reply.error } })
  const message = { role: 'assistant', content: reply.text ?? '', reasoning_content: reply.reasoning }
  sendJson(response, {
    model: ask.model,
    choices: [{ index: 0, message, finish_reason: reply.finish ?? 'stop' }],
    usage: usageOf(ask, reply),
  })
}

async function sendStream(ask: ChatAsk, reply: ChatReply, request: Received, response: ServerResponse) {
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8' })
  response.flushHeaders()
  let held = Buffer.alloc(0)
  const send = async (event: unknown) => {
    const line = typeof event === 'string' ? event : JSON.stringify(event)
    held = Buffer.concat([held, Buffer.from(`data: ${line}\n\n`)])
    const size = reply.blockBytes ?? held.length
    while (held.length >= size && size > 0 && !request.gone) {
      response.write(held.subarray(0, size))
      held = held.subarray(size)
      // Each block leaves by itself, so that the client really reads it cut there.
      await nextTurn()
    }
    if (reply.everyMs) await wait(reply.everyMs)
  }
  const choice = (delta: object, finish_reason: string | null = null) =>
    send({ model: ask.model, choices: [{ index: 0, delta, finish_reason }] })

  const size = reply.piece ?? 3
  for (const piece of cut(reply.reasoning ?? '', size)) {
    if (request.gone) return
    await choice({ reasoning_content: piece })
  }
  do {
    for (const piece of cut(reply.text ?? '', size)) {
      if (request.gone) return
      await choice({ content: piece })
    }
  } while (reply.ending === 'loop' && !request.gone)

  if (request.gone || reply.ending === 'stall') return
  if (reply.ending === 'cut') return void response.destroy()
  if (reply.error) await send({ error: { message: reply.error } })
  else await choice({}, reply.finish ?? 'stop')
  await send({ choices: [], usage: usageOf(ask, reply) })
  if (reply.ending !== 'open') await send('[DONE]')
  response.end(held)
}

/** Pieces of whole characters. */
function cut(text: string, size: number): string[] {
  const characters = [...text]
  const pieces: string[] = []
  for (let i = 0; i < characters.length; i += size) pieces.push(characters.slice(i, i + size).join(''))
  return pieces
}

/*
 * Drives the model client over real HTTP against a chat service started on this computer, and
 * checks three things: the request the service received, the text and callbacks the caller got,
 * and the entries reported to the usage ledger. A test sets with `service.when` how a prompt is
 * answered, then calls `ask`, which builds a client and runs `chat`. Replies that the chat service
 * doesn't give, such as odd lines or a login page, come from a bare `startService`. Service and
 * ledger are new for each test, but the client module stays loaded, so a model it has noted as
 * refusing stays noted for later tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TokenInput } from '../../common/records/ledger'
import { startChatService, type ChatService } from '../../test/services/chat'
import { startRedirect } from '../../test/services/redirect'
import { startService } from '../../test/services/service'
import { createLLMClient, SiliconFlowClient, type ChatOptions } from './llmClient'
import { onUsage } from './usage'

let service: ChatService
let ledger: TokenInput[]
beforeEach(async () => {
  service = await startChatService()
  ledger = []
  // The callback reads the variable, not one array, so entries land in the list of the current
  // test.
  onUsage((entry) => ledger.push(entry))
})
afterEach(() => service.close())

/**
 * The two slashes at the end are on purpose: the constructor strips them, or the path would become
 * /api/v3///chat/completions.
 */
const client = () => createLLMClient({ llmBaseUrl: `${service.url}/api/v3//`, llmApiKey: 'k-1' }, '聊一聊')
const ask = (text: string, opts?: ChatOptions) => client().chat([{ role: 'user', content: text }], opts)
const lastBody = () => service.requests.at(-1)!.json as Record<string, unknown>

test('a plain call sends its options in the form the provider reads', async () => {
  const onDelta = vi.fn()
  const onFinish = vi.fn()
  service.when('总结', { text: '{"a":1}', finish: 'length' })
  // Each option is an edge case: a temperature of 0 must be sent although it is falsy, `maxTokens:
  // null` must fall back to 4096, and `json` must win over `onDelta`, so that nothing is streamed.
  expect(await ask('总结', { json: true, temperature: 0, maxTokens: null, onDelta, onFinish })).toBe(
    '{"a":1}',
  )
  expect(service.requests[0]).toMatchObject({
    path: '/api/v3/chat/completions',
    headers: { authorization: 'Bearer k-1', 'content-type': 'application/json' },
  })
  // `toEqual` compares the whole body, so a field sent by mistake fails here. The model was left
  // undefined, and JSON.stringify drops it.
  expect(lastBody()).toEqual({
    messages: [{ role: 'user', content: '总结' }],
    response_format: { type: 'json_object' },
    max_tokens: 4096,
    temperature: 0,
    stream: false,
  })
  expect(onDelta).not.toHaveBeenCalled()
  expect(onFinish.mock.calls).toEqual([['length']])
})

// One byte at a time cuts every Chinese character (three bytes in UTF-8) and the emoji (four) in
// the middle, so bytes must be joined before they are decoded.
test.each([1, 7, 64])('a stream cut every %i bytes gives the same text', async (blockBytes) => {
  const text = '勾股定理：$a^2+b^2=c^2$ 📐，斜边是 c。'
  const heard: string[] = []
  service.when('勾股', { text, reasoning: '先想斜边', blockBytes })
  const answer = await ask('勾股', {
    model: 'm',
    thinking: { type: 'enabled' },
    reasoningEffort: 'high',
    onReasoning: (piece) => heard.push(`想:${piece}`),
    onDelta: (piece) => heard.push(piece),
    onFinish: (reason) => heard.push(`完:${reason}`),
  })
  expect(answer).toBe(text)
  // The four characters of thought come as two pieces, 先想斜 and 边, hence the mark 想: twice. The
  // pieces are the same for each block size.
  expect(heard.join('')).toBe(`想:先想斜想:边${text}完:stop`)
  // Without `include_usage` a streamed call reports no usage, and `promptTokens` below would be
  // null.
  expect(lastBody()).toMatchObject({ stream: true, stream_options: { include_usage: true } })
  expect(ledger).toEqual([
    expect.objectContaining({
      kind: 'text',
      capability: '聊一聊',
      provider: 'ark',
      model: 'm',
      thinking: 'enabled',
      reasoningEffort: 'high',
      promptTokens: 2,
      success: true,
    }),
  ])
})

// With pieces of three characters the opening tag arrives as "<th", "ink", ">先找", so the filter
// must hold text back until it knows whether a tag begins. Other tags such as <b> belong to the
// answer.
test('thoughts that a model writes into its answer are no part of it', async () => {
  service.when('想', { text: '<think>先找\n斜边</think>\n\n答案是 <b>5</b>', piece: 3 })
  // The two ways take different code: a stream passes through ThinkingFilter, a plain reply
  // through `withoutThinking` at the end.
  for (const isStreamed of [true, false]) {
    let thoughts = ''
    let answer = ''
    const reply = await ask('想', {
      // `onReasoning` alone doesn't make a call a streamed one; only `onDelta` does.
      onReasoning: (piece) => (thoughts += piece),
      ...(isStreamed && { onDelta: (piece: string) => (answer += piece) }),
    })
    expect([reply, thoughts]).toEqual(['答案是 <b>5</b>', '先找\n斜边'])
    expect(answer).toBe(isStreamed ? reply : '')
  }
})

// The comment, the event name, the broken JSON and the null must be passed over, and "data:"
// counts without a space after it. The last line has no line end, so it may be cut short and its
// text is left out.
test('odd lines of a stream lose nothing, and text after the closing mark still counts', async () => {
  const lines = [
    ': keep-alive',
    'event: message',
    'data: no json',
    'data:{"choices":[{"delta":{"reasoning_content":"想","content":"一"}}]}',
    'data: null',
    'data: [DONE]',
    'data: {"choices":[{"delta":{"content":"二"}}]}',
    'data: {"choices":[{"delta":{"content":"没有行尾"}}]}',
  ]
  const odd = await startService((_, response) => response.end(lines.join('\r\n')) as unknown as void)
  const heard: string[] = []
  const answer = await new SiliconFlowClient(odd.url, 'k').chat([], {
    // Both callbacks fill one list, which shows that the thought of a delta is told before its
    // content.
    onReasoning: (piece) => heard.push(piece),
    onDelta: (piece) => heard.push(piece),
  })
  await odd.close()
  expect(answer).toBe('一二')
  expect(heard).toEqual(['想', '一', '二'])
})

// Each row holds a title, what follows the first piece, and the reasons that `onFinish` must hear.
// A stream that merely stops counts as cut off and gives "length"; one closed by [DONE] without a
// reason gives none. A reason counts even on a last line without a line end, since no text can be
// lost with it.
test.each([
  ['breaks off', '', ['length']],
  ['breaks off in a line', 'data: {"choices":[{"delta":{"cont', ['length']],
  ['tells why it ends', 'data: {"choices":[{"delta":{},"finish_reason":"stop"}]}\n\n', ['stop']],
  ['tells it without a line end', 'data: {"choices":[{"delta":{},"finish_reason":"stop"}]}', ['stop']],
  ['is closed', 'data: [DONE]\n\n', []],
  ['is closed without a line end', 'data: [DONE]', []],
])('a stream that %s', async (_, ending, reasons) => {
  const start = 'data: {"choices":[{"delta":{"content":"一、"}}]}\n\n'
  const odd = await startService((_, response) => response.end(start + ending) as unknown as void)
  const finished: string[] = []
  const answer = await new SiliconFlowClient(odd.url, 'k').chat([], {
    onDelta: () => {},
    onFinish: (reason) => finished.push(reason),
  })
  await odd.close()
  expect([answer, finished]).toEqual(['一、', reasons])
})

// Status 200 passes the `response.ok` check, so only `firstChoice` can notice the failure. It is
// tried streamed and plain, and both must reach the ledger as failed.
test('a failure reported inside a reply of status 200 fails the call', async () => {
  service.when('欠费', { text: '讲到一', error: '账户已欠费' })
  await expect(ask('欠费', { onDelta: () => {} })).rejects.toThrow('账户已欠费')
  await expect(ask('欠费')).rejects.toThrow('账户已欠费')
  expect(ledger).toMatchObject([
    { success: false, error: '账户已欠费' },
    { success: false, error: '账户已欠费' },
  ])
})

test('refusals and broken connections keep the wording of their cause', async () => {
  service.when('长', { status: 400, error: 'x'.repeat(500) })
  service.when('断', { text: '说到一半', ending: 'cut' })
  const long = await ask('长').catch((error: Error) => error.message)
  expect(long).toMatch(/^HTTP 400 \{"error"/)
  // The limit of 200 applies to the body alone, so the message has 9 + 200 = 209 characters. The
  // ledger cuts the whole message, prefix included, to 200.
  expect(long).toHaveLength('HTTP 400 '.length + 200)
  // `isRetryableError` goes by these wordings, "terminated" and "fetch failed", so rewording them
  // in the client would end the retries.
  await expect(ask('断', { onDelta: () => {} })).rejects.toThrow('terminated')
  await expect(ask('断', { silent: true })).rejects.toThrow('fetch failed')
  // Three calls but two entries, because the last one was silent.
  expect(ledger.map((entry) => entry.success)).toEqual([false, false])
  expect(ledger[0]!.error).toHaveLength(200)
})

test('a cancel ends a silent stream, and one from a callback ends a stream that is already complete', async () => {
  service.when('沉默', { text: '嗯', ending: 'stall' })
  const silent = new AbortController()
  await expect(ask('沉默', { signal: silent.signal, onDelta: () => silent.abort() })).rejects.toMatchObject({
    name: 'AbortError',
  })

  // The block is large enough to bring all three pieces at once. Aborting the connection can't
  // take back what has already been read, so `readStream` has to check the signal after each
  // event; otherwise 乙 and 丙 would still be heard.
  service.when('一次到齐', { text: '甲乙丙', piece: 1, blockBytes: 100_000 })
  const heard: string[] = []
  const looping = new AbortController()
  const onDelta = (piece: string) => {
    heard.push(piece)
    looping.abort()
  }
  await expect(ask('一次到齐', { signal: looping.signal, onDelta })).rejects.toMatchObject({
    name: 'AbortError',
  })
  expect(heard).toEqual(['甲'])
  // Both calls ended before any usage was read, so the count is null, not 0.
  expect(ledger).toMatchObject([
    { success: false, totalTokens: null },
    { success: false, totalTokens: null },
  ])
})

test('a caller that has heard enough ends a reply that goes round in circles', async () => {
  service.when('绕圈', { text: '再想想。', ending: 'loop' })
  const enough = new AbortController()
  let heard = ''
  const onDelta = (piece: string) => {
    heard += piece
    if (heard.length >= 40) enough.abort()
  }
  await expect(ask('绕圈', { signal: enough.signal, onDelta })).rejects.toMatchObject({ name: 'AbortError' })
  // Four characters ten times make 40; the slice is there because the last piece may go beyond
  // that.
  expect(heard.slice(0, 40)).toBe('再想想。'.repeat(10))
  // The service learns of the closed connection a little later, hence the wait. It shows that the
  // abort reaches the service and doesn't just stop the reading.
  await vi.waitFor(() => expect(service.requests[0]!.gone).toBe(true))
})

// Numbers start at 0, and each label stands directly before its image.
test('each image follows its number', async () => {
  await client().chatWithImages('看图', ['data:a', 'data:b'])
  const label = (i: number) => ({ type: 'text', text: `【第 ${i} 张图】` })
  const image = (url: string) => ({ type: 'image_url', image_url: { url } })
  expect(service.asks[0]!.messages).toEqual([
    {
      role: 'user',
      content: [{ type: 'text', text: '看图' }, label(0), image('data:a'), label(1), image('data:b')],
    },
  ])
  // The kind follows from the image parts in the messages; the model's name is the stand-by for a
  // call that names none.
  expect(ledger).toMatchObject([{ kind: 'vision', model: '(默认模型)' }])
})

test('newer models are asked to look closely, and a photo that is refused so goes again without', async () => {
  const see = (model: string) => client().chatWithImage('看图', 'data:a', { model })
  // One item per request, in order, with undefined where no detail was asked for.
  const details = () => service.requests.map(({ json }) => /"detail":"\w+"/.exec(JSON.stringify(json))?.[0])
  await see('doubao-seed-2-1-lite-260915')
  await see('doubao-seed-1-6-250615')
  expect(details()).toEqual(['"detail":"xhigh"', undefined])

  service.when((ask) => JSON.stringify(ask.messages).includes('detail'), { status: 400 })
  // Forgets the requests so far, so that the indexes below start at 0. The ledger is not emptied.
  service.requests.length = 0
  expect(await see('doubao-seed-2-1-lite-260915')).toBeTruthy()
  expect(details()).toEqual(['"detail":"xhigh"', undefined])
  // Two calls before and one now: the refused request and its repetition are one call of `chat`
  // and make one entry.
  expect(ledger).toMatchObject(Array(3).fill({ success: true }))
  await see('doubao-seed-2-1-lite-260915')
  expect(details().slice(2), 'it is asked so once').toEqual([undefined])

  // A photo that can't be read in either way says nothing of the model.
  service.when('看图', { status: 400 })
  // This needs a model that isn't noted yet, hence another name. It is noted only after the
  // request without detail has succeeded; here that fails too, so both calls try both ways and
  // make four requests.
  service.requests.length = 0
  for (let i = 0; i < 2; i++) await expect(see('doubao-seed-2-1-pro-260915')).rejects.toThrow('400')
  expect(details()).toEqual(['"detail":"xhigh"', undefined, '"detail":"xhigh"', undefined])
})

// `chat` reports success inside its own try block, so an error that escaped from `reportUsage`
// would turn a good answer into a failure.
test('a ledger that fails does not fail the call', async () => {
  onUsage(() => {
    throw new Error('disk full')
  })
  expect(await ask('你好')).toContain('你好')
})

test('the catalogue drops rows without an id and keeps doubles', async () => {
  service.models = [
    { id: ' b ', status: 'ACTIVE' },
    null,
    { name: '没有 id' },
    { id: 'a' },
    { id: 'a' },
  ] as never
  expect(await client().listModelEntries()).toEqual([
    { id: 'b', name: '', status: 'active' },
    { id: 'a', name: '', status: '' },
    { id: 'a', name: '', status: '' },
  ])
  // The catalogue is fetched without a body, so no content type is sent.
  expect(service.requests[0]!.headers['content-type']).toBeUndefined()
  service.key = 'another'
  await expect(client().listModels()).rejects.toThrow(
    'HTTP 401（Key 无效或站点不匹配：国内站 .cn / 国际站 .com 的 Key 不通用）',
  )
})

test('without an address the client takes the provider’s own', () => {
  const { baseUrl, apiKey, capability } = createLLMClient({ llmBaseUrl: '', llmApiKey: '' })
  // Only the path is compared. The empty address falls to the default by `||`, and the capability
  // left undefined takes the constructor's default.
  expect({ path: new URL(baseUrl).pathname, apiKey, capability }).toEqual({
    path: '/api/v3',
    apiKey: '',
    capability: '其他',
  })
})

// None of these fits into an HTTP header: a line break is forbidden there, and so are characters
// above code 255, such as Chinese ones or the invisible U+200B.
test.each(['topsecret\nrest', '密钥：topsecret', 'topsecret\u200b'])(
  'the key %j is explained, not quoted',
  async (llmApiKey) => {
    const client = createLLMClient({ llmBaseUrl: service.url, llmApiKey })
    const calls = [client.chat([{ role: 'user', content: '你好' }]), client.listModelEntries()]
    for (const call of calls) await expect(call).rejects.toThrow(/^API Key 里混进了空格、换行或中文，/)
  },
)

test('a redirect gets neither the conversation nor the key', async () => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const { url, reached } = await startRedirect()
  const client = createLLMClient({ llmBaseUrl: url, llmApiKey: 'k-1' })
  // Functions rather than promises, so that the second call starts only when the first has been
  // checked.
  for (const call of [() => client.chat([{ role: 'user', content: '你好' }]), () => client.listModels()]) {
    await expect(call()).rejects.toThrow(/^服务要把内容转给另一个网址/)
  }
  // The first address was asked; the one it points to must never be.
  expect(reached()).toEqual([true, false])
  log.mockRestore()
})

test('a key that the service quotes stays out of the failure', async () => {
  service.when('你好', { status: 401, error: 'Incorrect API key: k-1.' })
  await expect(ask('你好')).rejects.toThrow('Incorrect API key: ***.')
  // `chat` hides the key before it reports, so the ledger is covered as well as the caller.
  expect(ledger[0]!.error).toContain('***')
})

test('a key across the cut of a long refusal stays hidden', async () => {
  // The body is cut at 200 characters, and the key must be hidden before that: after a cut through
  // its middle, a remaining "k" or "k-" would no longer be recognised. Sixty lengths move the key
  // across the cut, wherever the JSON around it puts the text.
  for (const length of Array.from({ length: 60 }, (_, i) => 120 + i)) {
    service.when('你好', { status: 401, error: `${'x'.repeat(length)}k-1.` })
    expect(await ask('你好').catch(String)).not.toMatch(/k-?$/)
  }
})

test('the login page of a network is no answer of the model', async () => {
  const wifi = await startService((_, response) => {
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' })
    response.end('<html>请先登录</html>')
  })
  const guest = new SiliconFlowClient(wifi.url, 'k')
  // The streamed call doesn't go through `jsonOf`, which refuses what is no JSON, so it has to be
  // tried separately.
  const calls = [() => guest.chat([]), () => guest.chat([], { onDelta: () => {} }), () => guest.listModels()]
  for (const call of calls) await expect(call()).rejects.toThrow(/^网络没有连到服务/)
  await wifi.close()
})

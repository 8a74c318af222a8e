/*
 * Runs the connection test and the model list against a chat service that is started for each test
 * and closed after it, while plain functions take the part of speech. Since the service is new
 * each time, its key, its models and the requests it recorded don't reach the next test. Results
 * are compared as one text per line, with mark, name and message together, which fixes their order
 * too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppSettings } from '../../common/records/settings'
import { startChatService, type ChatService } from '../../test/services/chat'
import { DEFAULT_SETTINGS } from '../settings/defaults'
import { testConnection, type SpeechServices } from './connectionTest'
import { listModels } from './modelList'
import { PHRASE, SILENCE_WAV } from './samples'

let service: ChatService
beforeEach(async () => {
  service = await startChatService()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(async () => {
  vi.restoreAllMocks()
  await service.close()
})

/**
 * The two keys differ, so a call made with the wrong one shows. The change comes last and wins
 * over the values above it.
 */
const settings = (change: Partial<AppSettings> = {}): AppSettings => ({
  ...DEFAULT_SETTINGS,
  homework: { botId: '', apiKey: '' },
  llmBaseUrl: service.url,
  llmApiKey: 'chat-key',
  voiceApiKey: 'voice-key',
  ...change,
})
/**
 * 3000 bytes are 2.93 KB, which the line rounds to 3KB.
 */
const audio = new Uint8Array(3000)
const speech = (change: Partial<SpeechServices> = {}): SpeechServices => ({
  synthesize: () => Promise.resolve(audio),
  transcribe: () => Promise.resolve(PHRASE),
  ...change,
})
const linesOf = async (own: AppSettings, services = speech()) => {
  const { ok, items } = await testConnection(own, services)
  return { ok, lines: items.map((item) => `${item.ok ? '✓' : '✗'} ${item.name}｜${item.message}`) }
}

test('with everything in order each check gives its line', async () => {
  // With the default models, deep thinking and vision are served by the model of llm. The slot for
  // extraction alone gets no line, because it would not name a model other than that of vision.
  const { llm, llmJudge } = DEFAULT_SETTINGS.models
  const listed = '在平台目录中（不代表已开通，最终以实测为准）'
  expect(await linesOf(settings())).toEqual({
    ok: true,
    lines: [
      `✓ 语音识别实测（豆包语音 2.0）｜说「${PHRASE}」→ 识别回「${PHRASE}」`,
      '✓ 语音合成实测（豆包语音 2.0）｜3KB 音频（默认音色）',
      '✓ 对话 Key（火山方舟）｜平台目录模型 3 个',
      `✓ 对话 · 文本对话（${llm}）｜${listed}`,
      `✓ 对话 · 判题/验算（${llmJudge}）｜${listed}`,
      `✓ 对话 · 深度推理（${llm}）｜${listed}`,
      `✓ 对话 · 视觉识题（内容识别+推理解析）（${llm}）｜${listed}`,
      '✓ 对话实测（方舟）｜模型回复：OK',
      '✓ 视觉识图实测（方舟）｜图片通道正常',
    ],
  })
  // The lists must be equally long, so this also proves that just two model calls were made: one
  // with text, one with the picture.
  expect(service.asks).toMatchObject([
    { model: llm, max_tokens: 512, thinking: { type: 'enabled' }, reasoning_effort: 'high' },
    { model: llm, max_tokens: 512 },
  ])
})

test('a slot without a model is tested with the model and switch that stand in for it', async () => {
  // A blank counts as no model. Both calls fall to llmDeep and take its switch too; as thinking is
  // off there, the budget is 64 and not 512.
  const models = { ...DEFAULT_SETTINGS.models, vision: ' ', llm: '', llmDeep: 'deep', thinkLlmDeep: false }
  await testConnection(settings({ models }), speech())
  expect(service.asks.map((ask) => [ask.model, ask.max_tokens, ask.thinking?.type])).toEqual([
    ['deep', 64, 'disabled'],
    ['deep', 64, 'disabled'],
  ])
})

test.each([
  ['你好这是语音合成', '✓'],
  ['你好这是语音合', '✗'],
  ['', '✗'],
])('recognising “%s” of the sentence counts as %s', async (text, mark) => {
  // The first two rows differ by one character and lie on either side of the four fifths that
  // recognition must reach.
  const { lines } = await linesOf(settings(), speech({ transcribe: () => Promise.resolve(text) }))
  expect(lines[0]!.startsWith(mark)).toBe(true)
  expect(lines[0]).toContain(`「${text || '空'}」`)
})

test('without synthesis recognition is tried on silence', async () => {
  // An empty text is enough here, since silence has no words to recognise.
  const transcribe = vi.fn(() => Promise.resolve(''))
  const synthesize = () => Promise.reject(new Error('语音合成 HTTP 403'))
  const { lines } = await linesOf(settings({ ttsVoice: 'v' }), { synthesize, transcribe })
  expect(transcribe).toHaveBeenCalledWith(
    SILENCE_WAV,
    expect.objectContaining({ apiKey: 'voice-key', voice: 'v' }),
  )
  expect(lines.slice(0, 2)).toEqual([
    '✓ 语音识别实测（豆包语音 2.0）｜通道正常（合成不可用，退回静音样本——只验连通、未验识别）',
    '✗ 语音合成实测（豆包语音 2.0）｜语音合成 HTTP 403',
  ])
})

test('without a speech key no speech call is made; a refused chat key and a closed model get their hints', async () => {
  const silent = speech({ synthesize: vi.fn() })
  // The service now accepts another key than the one in the settings, so each chat call is
  // refused.
  service.key = 'another'
  const refused = await linesOf(settings({ voiceApiKey: ' ' }), silent)
  expect(silent.synthesize).not.toHaveBeenCalled()
  expect(refused.ok).toBe(false)
  // Two speech lines, one for the catalogue and two for the real calls; a catalogue that failed
  // says nothing about single models.
  expect(refused.lines).toHaveLength(5)
  expect(refused.lines[2]).toMatch(/^✗ 对话 Key.*HTTP 401（Key 无效.*（若 401：/)
  expect(refused.lines[3]).toMatch(/（Key 无效）$/)
  service.key = undefined
  // The text prompt contains "OK" and so gets the 404. Its line is the last but one, before the
  // picture's.
  service.when('OK', { status: 404 })
  expect((await linesOf(settings())).lines.at(-2)).toMatch(/（模型未开通：.*）$/)
})

test('the model list shows what is opened and asks again only for another key', async () => {
  // The list comes back sorted by id. A model without a status counts as opened, and the retiring
  // one is only counted as hidden.
  service.models = [{ id: 'b' }, { id: 'a', name: '甲', status: 'ACTIVE' }, { id: 'c', status: 'Retiring' }]
  const models = [
    { id: 'a', name: '甲' },
    { id: 'b', name: '' },
  ]
  expect(await listModels(settings({ llmApiKey: ' ' }))).toMatchObject({ ok: false, models: [] })
  expect(service.requests).toHaveLength(0)
  expect(await listModels(settings())).toEqual({ ok: true, models, hidden: 1, cached: false })
  expect(await listModels(settings())).toEqual({ ok: true, models, hidden: 1, cached: true })
  service.key = 'none'
  // This key has the same length as the first and differs in its last character only, so a cache
  // that compared less than the whole key would answer wrongly.
  expect(await listModels(settings({ llmApiKey: 'chat-kez' }))).toEqual({
    ok: false,
    models: [],
    error: expect.stringMatching(/^读取模型目录失败：HTTP 401/) as string,
  })
  // The refused call has not pushed out the list that was kept for the first key.
  expect(await listModels(settings())).toMatchObject({ cached: true })
  expect(service.requests).toHaveLength(2)
})

test('a service that never answers is waited for once', async () => {
  // Each signal has run out before its call begins, so no request leaves. The 30 seconds in the
  // message come from the default limit, not from time that passed.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => AbortSignal.abort())
  const { lines } = await linesOf(settings())
  expect(lines.slice(-2)).toEqual([
    expect.stringMatching(/^✗ 对话实测（方舟）｜服务 30 秒没有回应/),
    '✗ 视觉识图实测（方舟）｜服务 30 秒没有回应',
  ])
  expect(service.requests).toHaveLength(0)
  expect(await listModels(settings({ llmApiKey: 'new' }))).toMatchObject({
    error: '读取模型目录失败：服务 30 秒没有回应',
  })
})

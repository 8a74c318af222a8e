/*
 * Exercises the recognition of a finished recording, from the page's request through the real
 * socket to the usage ledger. Each test gives the service a script in `hear` or `handshake`, asks
 * for a transcription and compares the text or the failure, then what the service got and what the
 * ledger holds. The script runs once for each frame that arrives and sees the frame's kind, which
 * is how answers are timed. Tests of long waits hold the clock before they ask and then move it by
 * hand.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { readTokenLog } from '../ledgers/tokenLog'
import { registerOperationChannels } from '../operations/channels'
import { ops, stopAllOps } from '../operations/ops'
import { registerServiceChannels } from '../services/channels'
import { page } from '../testing/testPage'
import { registerVoiceChannels } from './channels'
import { openVoiceBed, pcmOf, recording, type VoiceBed } from './testBed'

vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerVoiceChannels()
registerOperationChannels()
registerServiceChannels()

let bed: VoiceBed
beforeEach(async () => {
  bed = await openVoiceBed()
})

const transcribe = (wav: Uint8Array) => page.ask('asr:transcribe', wav) as Promise<string>
const failure = (request: Promise<unknown>) => request.then(String, (error: Error) => error.message)
/**
 * A function, because the connection comes into being only after the request.
 */
const heard = () => bed.speech.recognitions[0]!

/** Real sockets under a clock that stands still until it is moved. */
const holdClock = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] })
/**
 * setImmediate is not among the faked functions, so this lets socket events through while the
 * clock is held.
 */
const turn = () => new Promise((resolve) => setImmediate(resolve))

test('a recording goes out in frames of 200 ms and comes back as the latest text', async () => {
  bed.speech.hear = (frame, recognition) => {
    // Code 1000 is the normal one and does not make the response a failure.
    if (frame.kind === 'config') recognition.respond('')
    else if (frame.kind === 'audio') recognition.send({ code: 1000, result: { text: '今天' } })
    else recognition.respond(' 今天天气怎么样？', true)
  }
  // The last response replaces the earlier text instead of being added to it, and its leading
  // space is gone.
  expect(await transcribe(recording(0.4, 24_000))).toBe('今天天气怎么样？')

  const { headers, config, frames, audio } = heard()
  expect(headers).toMatchObject({
    'x-api-key': 'voice-key',
    'x-api-resource-id': 'volc.seedasr.sauc.duration',
    'x-api-connect-id': headers['x-api-request-id'],
    'x-api-sequence': '-1',
  })
  expect(config).toMatchObject({
    user: { uid: 'tarvo' },
    audio: { format: 'pcm', rate: 24_000, bits: 16, channel: 1 },
    request: { model_name: 'bigmodel', enable_nonstream: true, show_utterances: true },
  })
  // At 24 kHz with two bytes a sample, 200 ms are 9600 bytes. The 0.4 s thus make two frames, of
  // which the second is already the last one.
  expect(frames.map(({ kind, seq, payload }) => [kind, seq, payload.length])).toEqual([
    ['config', 1, expect.any(Number)],
    ['audio', 2, 9600],
    ['last', undefined, 9600],
  ])
  expect(audio).toEqual(pcmOf(0.4, 24_000))
  expect(readTokenLog()).toMatchObject([
    {
      kind: 'voice-asr',
      capability: '语音识别',
      provider: 'doubao-voice',
      model: 'doubao-seed-asr-2.0',
      audioSeconds: 0.4,
      totalTokens: null,
      success: true,
    },
  ])
  expect(bed.logged).toContain('[asr] 开始 1s 音频')
})

test.each<[string, () => void, string]>([
  [
    'an account without the service',
    () => (bed.speech.hear = (_, { refuse }) => refuse(217, { error: '账号未开通该资源' })),
    '语音识别失败（217）：账号未开通该资源（请到火山控制台开通「豆包语音」服务）',
  ],
  [
    'an error without words',
    () => (bed.speech.hear = (_, { refuse }) => refuse(89, '')),
    '语音识别失败（89）：服务端拒绝',
  ],
  [
    'a failure code beside a text',
    () =>
      (bed.speech.hear = (_, { send }) => send({ code: 1022, message: '超限', result: { text: '半句' } })),
    '语音识别失败（1022）：超限',
  ],
  [
    'a refused connection',
    () => (bed.speech.handshake = 401),
    '语音识别连接失败：Unexpected server response: 401',
  ],
  [
    'a key that was copied with Chinese',
    () => bed.configure({ voiceApiKey: '密钥：k' }),
    '语音识别连接失败：API Key 里混进了空格、换行或中文，请重新复制一遍再填',
  ],
  [
    'a service that hangs up early',
    () =>
      (bed.speech.hear = (frame, { respond, socket }) => {
        respond('说到一半')
        // Closes at the first audio frame, while more of the 0.6 s is still to come; the half
        // sentence must not pass for a result.
        if (frame.kind === 'audio') socket.close()
      }),
    '语音识别失败：话还没有听完，连接就断了',
  ],
])('%s', async (_, arrange, outcome) => {
  // The rows hold functions because `bed` is assigned only in `beforeEach`, after the table has
  // been built.
  arrange()
  expect(await failure(transcribe(recording(0.6)))).toBe(outcome)
  // A recording is heard twice before it is given up.
  const tries = outcome.includes('断了') ? 2 : 1
  expect(readTokenLog()).toMatchObject(Array(tries).fill({ success: false, error: outcome }))
  // A failure must leave no operation registered behind it.
  expect(ops.dialogSize).toBe(0)
})

test('a recording whose connection breaks once is heard again from its beginning', async () => {
  bed.speech.hear = (frame, { respond, socket }) => {
    // The list holds one entry per connection, so a second entry means that the recording is being
    // heard again.
    const again = bed.speech.recognitions.length > 1
    if (frame.kind === 'last') respond('说完了。', true)
    else respond('说到一半')
    if (frame.kind === 'audio' && !again) socket.close()
  }
  expect(await transcribe(recording(0.6))).toBe('说完了。')
  // The second connection gets the whole 0.6 s, not just what followed the break.
  expect(bed.speech.recognitions[1]!.audio).toEqual(pcmOf(0.6))
})

test.each([
  ['chat:stop', () => page.ask('chat:stop'), '已终止本次请求'],
  ['quitting', stopAllOps, '应用已退出'],
])('%s ends a recognition between two frames', async (_, stop, reason) => {
  // The config has number 1, so number 3 is the second of ten audio frames. With the config that
  // makes the three frames expected below.
  bed.speech.hear = (frame) => void (frame.seq === 3 && stop())
  expect(await failure(transcribe(recording(2)))).toBe(reason)
  await vi.waitFor(() => expect(heard().closed).toBe(true))
  expect(heard().frames).toHaveLength(3)
})

test('a three-minute recitation is recognised to its end', async () => {
  // Date is held too, so the duration measured at the end is the time that the loop has added, not
  // real time.
  holdClock()
  let done = false
  const result = transcribe(recording(180)).finally(() => (done = true))
  const started = Date.now()
  // Early enough although the request has begun: no frame can arrive before this synchronous
  // stretch ends at the first await.
  bed.speech.hear = (frame, { respond }) => frame.kind === 'last' && respond('全文', true)
  // `done` is set in `finally`, so a rejected recognition ends the loop as well.
  for (let frames = 0; !done;) {
    // The clock moves on only when the service has what was sent so far.
    await turn()
    const arrived = bed.speech.recognitions[0]?.frames.length ?? 0
    // Nothing new has arrived: go round again without moving the clock, or a time limit could pass
    // while the sockets are still working.
    if (arrived === frames) continue
    frames = arrived
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(await result).toBe('全文')
  expect(heard().audio.equals(pcmOf(180))).toBe(true)
  // 180 s are 900 frames of 200 ms, and the clock gains 100 ms for each arrival seen. Recognition
  // therefore has to last through more than 75 s without being ended by a time limit.
  expect(Date.now() - started).toBeGreaterThan(75_000)
})

test('a connection that never opens and a last response that never comes both end', async () => {
  holdClock()
  bed.speech.handshake = 'stall'
  const unopened = failure(transcribe(recording(0.1)))
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await unopened).toBe('语音识别连接超时（15s）——检查网络，或到火山控制台确认已开通「豆包语音」')

  bed.speech.handshake = undefined
  // Half a sentence is none; the same recording is heard again over a new line.
  bed.speech.hear = (frame, { respond }) => {
    if (bed.speech.recognitions.length === 1) respond('只到')
    else if (frame.kind === 'last') respond('只到这里', true)
  }
  const silent = transcribe(recording(0.1))
  // 0.1 s is shorter than one frame, so the config and a single last frame are all there is to
  // send.
  await vi.waitUntil(() => bed.speech.recognitions[0]?.frames.length === 2, { interval: 1 })
  await turn()
  // Takes the clock past the wait for the last response, after which a second connection must
  // appear.
  await vi.advanceTimersByTimeAsync(100 + 20_000)
  await vi.waitUntil(() => bed.speech.recognitions[1]?.frames.length === 2, { interval: 1 })
  expect(await silent).toBe('只到这里')
})

test('without a speech key nothing is sent, whatever the chat key', async () => {
  // A key of blanks counts as none.
  bed.configure({ voiceApiKey: ' ' })
  const missing = '未配置「语音 API Key」（设置页）：语音要的是豆包语音控制台签发的那把'
  expect(await failure(transcribe(recording(1)))).toBe(`${missing}，方舟的 Key 不通用`)
  expect(await failure(page.ask('tts:synthesize', '你好'))).toBe(`${missing}，方舟的 Key 不通用`)
  expect(await failure(page.ask('asr:stream:start', 's'))).toBe(missing)
  // The refusal comes before any connection, so the ledger has no entry for a failed call either.
  expect([bed.speech.requests, bed.speech.recognitions, readTokenLog()]).toEqual([[], [], []])
})

test('the connection test recognises the sentence that it had spoken', async () => {
  const { items } = (await page.ask('connection:test')) as { items: { ok: boolean; message: string }[] }
  expect(items.slice(0, 2)).toMatchObject([
    { ok: true, message: '说「你好，这是语音合成测试。」→ 识别回「你好，这是语音合成测试。」' },
    { ok: true, message: expect.stringMatching(/^\d+KB 音频/) as string },
  ])
})

test.each([
  ['an error', (text: string) => heard().refuse(45, text)],
  ['a failure code', (text: string) => heard().send({ code: 9, message: text })],
])('a key that the service quotes in %s is hidden before the text is cut', async (_, answer) => {
  const key = 'k'.repeat(40)
  bed.configure({ voiceApiKey: key })
  // With 150 characters and the eleven of 「语音识别失败（45）：」 before it, an unhidden key would fill
  // places 162 to 201, and the ledger's cut at 200 would keep 39 of its letters.
  for (const before of [10, 150, 190]) {
    bed.speech.hear = (frame) => void (frame.kind === 'config' && answer(`${'长'.repeat(before)}${key}`))
    // `heard` takes the first entry, which would otherwise be the connection of the round before.
    bed.speech.recognitions.length = 0
    expect(await failure(transcribe(recording(0.1)))).not.toContain('kkkk')
  }
  expect(JSON.stringify([bed.logged, readTokenLog()])).not.toContain('kkkk')
})

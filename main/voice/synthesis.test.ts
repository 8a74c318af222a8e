/*
 * Exercises speech synthesis from the page's request to the finished audio and the ledger entry.
 * Most tests set the service's answer in `bed.speech.say` and then speak; those on the form of the
 * reply hand text to `readAudio` directly. Failures are compared both as the page gets them and as
 * the ledger keeps them, because the two are cut at different lengths.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { startSpeechService } from '../../test/services/speech'
import { speak as soundOf } from '../../test/services/speechSamples'
import { readTokenLog } from '../ledgers/tokenLog'
import { registerOperationChannels } from '../operations/channels'
import { page } from '../testing/testPage'
import { registerVoiceChannels } from './channels'
import { readAudio } from './doubaoTts'
import { openVoiceBed, type VoiceBed } from './testBed'
import { parseWav } from './wav'

vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerVoiceChannels()
registerOperationChannels()

let bed: VoiceBed
beforeEach(async () => {
  bed = await openVoiceBed()
})

const speak = (text: string) => page.ask('tts:synthesize', text) as Promise<Uint8Array>
const failure = (request: Promise<unknown>) => request.then(String, (error: Error) => error.message)

test('a reply of several pieces, brackets and all, becomes one WAV and one ledger entry', async () => {
  // 16 characters, brackets included, which is the count that the ledger must show.
  const text = '先算括号：3×(2+5)（别急）'
  expect(Buffer.from(await speak(text)).equals(soundOf(text))).toBe(true)
  expect(bed.speech.requests).toMatchObject([
    {
      headers: { 'x-api-key': 'voice-key', 'x-api-resource-id': 'seed-tts-2.0' },
      json: {
        req_params: {
          text,
          speaker: 'zh_female_vv_uranus_bigtts',
        },
      },
    },
  ])
  expect(readTokenLog()).toMatchObject([{ kind: 'voice-tts', chars: 16, success: true, totalTokens: null }])
})

const line = (value: object) => `${JSON.stringify(value)}\n`
/**
 * Buffer.from takes both forms at run time; the cast only picks one of its overloads.
 */
const data = (bytes: number[] | string) => Buffer.from(bytes as string).toString('base64')

test.each([
  ['pieces among other lines', ['RIFF', '-12', '34'], 'RIFF-1234'],
  ['an MP3 with a tag', ['ID3', 'sound'], 'ID3sound'],
])('the reply is put together from %s', (_, pieces, audio) => {
  // Each piece is encoded by itself, so it must also be decoded by itself: 'RIFF' ends in base64
  // padding in the middle of the whole. Code 7 beside audio is no failure, and the lines between
  // the pieces are skipped.
  const body = pieces
    .map((piece) => line({ code: 7, message: '慢', data: data(piece) }))
    .join(': alive\r\n\n')
  expect(readAudio(body + line({ code: 20_000_000, data: null }), 24_000).toString()).toBe(audio)
})

test('bare samples get a header, even when they begin like an MP3', () => {
  const mp3 = [0xff, 0xfb, 0x90, 0]
  expect([...readAudio(line({ data: data(mp3) }), 24_000)]).toEqual(mp3)
  // Begins with eleven set bits as an MP3 frame does, but read as 16-bit little-endian samples
  // these are -1 and -2.
  const samples = [0xff, 0xff, 0xfe, 0xff]
  const wav = parseWav(readAudio(line({ data: data(samples) }), 24_000))
  expect(wav).toEqual({ pcm: Buffer.from(samples), sampleRate: 24_000, channels: 1, bits: 16 })
})

test.each([
  [{ body: line({ code: 45000010, message: '账号未开通' }) }, '语音合成失败：账号未开通'],
  [{ body: line({ code: 3 }) + line({ code: 4, error: '后来的' }) }, '语音合成失败：code=3'],
  [{ body: '' }, '语音合成没有返回音频（文本为空，或账号未开通语音服务）'],
  [{ status: 403, body: '不行'.repeat(200) }, `语音合成 HTTP 403 ${'不行'.repeat(100)}`],
])('the answer %j fails with its reason', async (say, message) => {
  bed.speech.say = say
  expect(await failure(speak('你好'))).toBe(message)
  // The refusal with status 403 has 14 characters before its 200 of text, so the ledger keeps less
  // of it than the page.
  expect(readTokenLog()).toMatchObject([{ success: false, error: message.slice(0, 200) }])
})

test('a stop and the time limit end a synthesis', async () => {
  bed.speech.say = 'stall'
  const stopped = failure(speak('你好'))
  // The request must have reached the service, or the stop would not meet a synthesis under way.
  await vi.waitUntil(() => bed.speech.requests.length === 1)
  await page.ask('chat:stop')
  expect(await stopped).toBe('已终止本次请求')

  // Comes after the first synthesis, which ran on the real clock, and before the second, whose
  // time limit has to be a fake timer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const endless = failure(speak('你好'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await endless).toBe('语音合成超时，已自动终止')
})

test('a key that cannot be sent is not quoted in the failure', async () => {
  // A line break cannot stand in a header value, so sending fails, and the error must not repeat
  // the value.
  bed.configure({ voiceApiKey: 'secret\nkey' })
  expect(await failure(speak('你好'))).not.toContain('secret')
  expect(JSON.stringify([bed.logged, readTokenLog()])).not.toContain('secret')
})

test.each([
  ['a refusal', (text: string) => ({ status: 403, body: text })],
  ['a failure in the reply', (text: string) => ({ body: line({ code: 3, message: text }) })],
])('a key that the service quotes in %s is hidden before the text is cut', async (_, say) => {
  const key = 'k'.repeat(40)
  bed.configure({ voiceApiKey: key })
  // The text of a refusal is cut at 200 characters: after 190 others, ten letters of an unhidden
  // key would remain. With 10 the key lies wholly before the cut, with 290 wholly behind it.
  for (const before of [10, 190, 290]) {
    bed.speech.say = say(`${'长'.repeat(before)}${key}`)
    expect(await failure(speak('你好'))).not.toContain('kkkk')
  }
  expect(JSON.stringify([bed.logged, readTokenLog()])).not.toContain('kkkk')
})

test('a redirect gets no key', async () => {
  const other = await startSpeechService()
  onTestFinished(() => other.close())
  const location = `${other.url}/api/v3/tts/unidirectional`
  // Status 307 asks the client to repeat the same request at the new address; the empty list below
  // shows that this was not done.
  bed.speech.say = { status: 307, headers: { location }, body: '' }
  expect(await failure(speak('你好'))).toContain('转给另一个网址')
  expect(other.requests).toEqual([])
})

/*
 * Runs the application against local chat and speech services, with a sound file in place of the
 * microphone, and follows talk, speech and wake phrase from end to end. A function put into the
 * page records every event of the bridge in window.heard, and the tests read that record by kind
 * and id. Each request therefore has an id of its own, which keeps the tests apart on one shared
 * page. The first test must stay first, since it counts all requests that the chat service has
 * had.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { spoken, wavOf } from '../../main/voice/toneModel'
import { startChatService, type ChatService } from '../services/chat'
import { startSpeechService, type SpeechService } from '../services/speech'
import { speak } from '../services/speechSamples'
import { launch, until, type Application } from './harness'
import { applicationThatHears } from './wakeWord'

declare global {
  interface Window {
    /** Everything that the main process has sent to this page about its requests. */
    heard: unknown[][]
    /** Hands over what the microphone hears, 16 kHz. */
    listen(onFrame: (samples: Float32Array) => void): Promise<void>
  }
}

const folder = mkdtempSync(join(tmpdir(), 'talk-'))
let chat: ChatService
let speech: SpeechService
let app: Application
let page: Page

beforeAll(async () => {
  const main = await applicationThatHears()
  ;[chat, speech] = await Promise.all([startChatService(), startSpeechService()])
  // Somebody who says the wake phrase again and again.
  const microphone = join(folder, 'microphone.wav')
  writeFileSync(microphone, wavOf(spoken()))
  const dataDir = join(folder, 'data')
  mkdirSync(dataDir)
  const settings = { llmBaseUrl: chat.url, llmApiKey: 'key', voiceApiKey: 'voice-key' }
  writeFileSync(join(dataDir, 'settings.json'), JSON.stringify(settings))
  app = await launch({
    main,
    dataDir,
    env: { SPEECH_SERVICE: speech.url },
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
  page = await app.page()
  // The function is sent to the page as source text, so it can use nothing from this module, and a
  // reload would undo its work.
  await page.evaluate(preparePage)
})
afterAll(async () => {
  await Promise.all([app.stop(), chat.close(), speech.close()])
  // The browser may write for a moment longer.
  await until('the folder to go', () => {
    rmSync(folder, { recursive: true, force: true })
    return true
  })
})

function preparePage(): void {
  const api = window.veskoAPI!
  window.heard = []
  // The listeners put the kind in front and the id second, so the value usually stands third. A
  // wake entry has its keyword in the second place and no third value.
  api.onChatDelta!((...values) => void window.heard.push(['delta', ...values]))
  api.onChatFinish!((...values) => void window.heard.push(['finish', ...values]))
  api.onChatPhase!((...values) => void window.heard.push(['phase', ...values]))
  api.onAsrStreamResult!(({ sessionId, text }) => void window.heard.push(['speech', sessionId, text]))
  api.onKwsDetected!((keyword) => void window.heard.push(['wake', keyword]))
  window.listen = async (onFrame) => {
    // Made for voices, these would take the test's tones for noise.
    const raw = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
    const stream = await navigator.mediaDevices.getUserMedia({ audio: raw })
    // The context converts the microphone's sound to this rate, so a frame of 2048 samples lasts
    // 128 ms.
    const context = new AudioContext({ sampleRate: 16_000 })
    const node = context.createScriptProcessor(2048, 1, 1)
    // The buffer belongs to the event and may be used again, so a copy is handed on.
    node.onaudioprocess = ({ inputBuffer }) => onFrame(new Float32Array(inputBuffer.getChannelData(0)))
    // The node must lead to the destination, or its callback may never run. It writes no output
    // and so stays silent.
    context.createMediaStreamSource(stream).connect(node).connect(context.destination)
  }
}

const heard = (kind: string, id: string) =>
  page.evaluate(
    ([event, of]) => window.heard.filter(([k, i]) => k === event && i === of).map((values) => values[2]),
    [kind, id],
  )

test('a photo is answered piece by piece, the cut reply continued, and the question answered in depth', async () => {
  chat.when('第二题呢', { text: '先看第二题，', finish: 'length' })
  // Fits only when the cut text is the last message but one, that is, when the request to continue
  // carries it with an instruction behind it.
  chat.when(({ messages }) => messages.at(-2)?.content === '先看第二题，', '它问的是斜边。')
  const replies = await page.evaluate(async () => {
    const api = window.veskoAPI!
    // An empty canvas will do, as only the number of pictures is checked.
    const photo = document.createElement('canvas').toDataURL('image/jpeg')
    const name = await api.saveImage!(photo)
    const cut = await api.sendChat!('第二题呢', [], [name], 'cut', false, true)
    const asked = [{ role: 'user', text: '第二题呢' }]
    const rest = await api.continueChat!(cut, asked, 'rest')
    await api.deepenChat!('讲透它', asked, [name], 'deep', false)
    return cut + rest
  })
  expect(replies).toBe('先看第二题，它问的是斜边。')
  expect((await heard('delta', 'cut')).join('') + (await heard('delta', 'rest')).join('')).toBe(replies)
  expect([await heard('finish', 'cut'), await heard('finish', 'rest')]).toEqual([['length'], ['stop']])
  expect(await heard('phase', 'deep')).toEqual(['reading', 'deep'])
  // The photo goes along with the question but not with its continuation. Going into depth takes
  // two requests, one that reads the photo and one that does without it.
  expect(chat.asks.map(({ images }) => images.length)).toEqual([1, 0, 1, 0])
})

test('sound comes and goes unharmed', async () => {
  const recording = speak('我算出来是十二', 0, 16_000)
  const result = await page.evaluate(
    async (bytes) => {
      const understood = await window.veskoAPI!.transcribeAudio!(Uint8Array.from(bytes))
      const wav = await window.veskoAPI!.synthesizeSpeech!('我们先看题目。')
      // The slice has a buffer of exactly its own bytes, which decodeAudioData may take over.
      const { duration } = await new AudioContext().decodeAudioData(wav.slice().buffer)
      return { understood, duration }
    },
    [...recording],
  )
  expect(result.understood).not.toBe('')
  // Behind the 44 bytes of the wave header, the sound must reach the service byte for byte.
  expect(speech.recognitions.at(-1)!.audio.equals(recording.subarray(44))).toBe(true)
  expect(result.duration).toBeGreaterThan(1)
})

test('a call hears the pupil while he speaks, and hanging up ends everything that runs', async () => {
  // This reply never ends by itself, so its end can come only from hanging up.
  chat.when('没完没了', { text: '慢慢说。', everyMs: 5, ending: 'loop' })
  await page.evaluate(async () => {
    const api = window.veskoAPI!
    await api.asrStreamStart!('call:1')
    await window.listen((samples) => {
      // From the range -1 to 1 to whole 16-bit numbers; 0.5 becomes 16,383, as the fraction is cut
      // off.
      const pcm = Int16Array.from(samples, (value) => value * 32_767)
      void api.asrStreamPush!('call:1', pcm.buffer)
    })
  })
  await until('the first words', async () => (await heard('speech', 'call:1')).some(Boolean))

  // Not awaited, because the call has to run while the test goes on. The rejection is turned into
  // its message inside the page, which makes it an ordinary result.
  const reply = page.evaluate(() =>
    window.veskoAPI!.sendChat!('没完没了', [], [], 'call', true, false).catch(
      (error: Error) => error.message,
    ),
  )
  // Hanging up before the first piece would not show that a running reply is stopped.
  await until('the reply', async () => (await heard('delta', 'call')).length > 0)
  await page.evaluate(() =>
    Promise.all([window.veskoAPI!.stopAllChat!(), window.veskoAPI!.asrStreamStop!('call:1', false)]),
  )
  expect(await reply).toMatch(/已终止本次请求$/)
  // The page's message isn't enough: the services must also see that their connections have ended.
  await until(
    'both services to be left alone',
    () => chat.requests.at(-1)!.gone && speech.recognitions.at(-1)!.closed,
  )
})

test('the wake phrase is heard from the microphone to the page', async () => {
  const reply = await page.evaluate(async () => {
    const started = await window.veskoAPI!.kwsStart!()
    await window.listen((samples) => window.veskoAPI!.kwsFeed!(samples))
    return started
  })
  expect(reply).toEqual({ ok: true })
  // The values are undefined for this kind, so the length alone tells that the phrase came.
  await until('the wake phrase', async () => (await heard('wake', '青禾青禾')).length > 0)
})

/*
 * Exercises live recognition from the page's requests down to the frames that the speech service
 * receives. A test scripts the service through `bed.speech`, then starts, pushes and stops
 * sessions; results and later failures come back as page events, while a failed start rejects its
 * own request. `session(n)` counts connections, not session ids. Where a test fakes the clock
 * matters, since only timers made afterwards stand still.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AsrStreamStopReply } from '../../common/records/voice'
import { readTokenLog } from '../ledgers/tokenLog'
import { page } from '../testing/testPage'
import { registerVoiceChannels } from './channels'
import { openVoiceBed, pcmOf, type VoiceBed } from './testBed'

// Vitest lifts this call above the imports, so the factory loads its helper by a dynamic import.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerVoiceChannels()

let bed: VoiceBed
beforeEach(async () => {
  bed = await openVoiceBed()
})

const start = (id = 's') => page.ask('asr:stream:start', id)
const push = (pcm: Uint8Array | ArrayBuffer, id = 's') => page.ask('asr:stream:push', id, pcm)
const stop = (wait: boolean, id = 's') => page.ask('asr:stream:stop', id, wait) as Promise<AsrStreamStopReply>
/**
 * Turns either outcome into a string, so a request that wrongly succeeds shows up as a failed
 * comparison.
 */
const failure = (request: Promise<unknown>) => request.then(String, (error: Error) => error.message)
const events = (name: string) => page.events.filter(([event]) => event === name).map(([, value]) => value)
const session = (n: number) => bed.speech.recognitions[n]!
/**
 * Before the connection exists the length is undefined, and `undefined >= count` is false, so the
 * wait goes on.
 */
const frames = (n: number, count: number) =>
  vi.waitUntil(() => session(n)?.frames.length >= count, { interval: 1 })
const closed = (n: number) => vi.waitUntil(() => session(n)?.closed, { interval: 1 })
const turn = () => new Promise((resolve) => setImmediate(resolve))
/**
 * setImmediate stays real, so the sockets and `turn` go on while the time limits stand still.
 */
const holdClock = () => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })

test('speech goes up as it comes, results come down, and the stop brings the last one', async () => {
  // The string '120' is read as 120, but the string 'true' does not count as definite; a missing
  // or unreadable time becomes 0.
  const utterances = [
    { text: '今天', start_time: '120', end_time: 900, definite: 'true' },
    { start_time: 'x', definite: true },
  ]
  bed.speech.hear = ({ kind }, { respond }) => {
    if (kind === 'config') respond('')
    if (kind === 'audio') respond({ text: '今天', utterances })
    if (kind === 'last') respond('今天好。', true)
  }
  expect(await start()).toEqual({ ok: true })
  const pcm = pcmOf(1.5)
  expect(await push(new Uint8Array())).toBe(true)
  expect(await push(pcm.subarray(0, 1000))).toBe(true)
  // The copy gets a buffer of its own: `subarray` shares the memory of `pcm`, and its `.buffer`
  // would bring the first 1000 bytes along again.
  expect(await push(Uint8Array.from(pcm.subarray(1000)).buffer)).toBe(true)
  const last = { text: '今天好。', utterances: [], final: true }
  // 1.5 s are 48,000 bytes; divided by 32,000 and rounded they count as 2 seconds.
  expect(await stop(true)).toEqual({ ok: true, seconds: 2, result: last })

  await closed(0)
  expect(session(0).config).toMatchObject({
    audio: { format: 'pcm', rate: 16_000, bits: 16, channel: 1 },
    request: { result_type: 'full', end_window_size: 800, force_to_speech_time: 1000 },
  })
  // The empty push made no frame and used up no number.
  expect(session(0).frames.map(({ kind, seq }) => [kind, seq])).toEqual([
    ['config', 1],
    ['audio', 2],
    ['audio', 3],
    ['last', undefined],
  ])
  expect(session(0).audio.equals(pcm)).toBe(true)
  const partial = {
    sessionId: 's',
    text: '今天',
    utterances: [
      { text: '今天', startMs: 120, endMs: 900, definite: false },
      { text: '', startMs: 0, endMs: 0, definite: true },
    ],
    final: false,
  }
  const empty = { sessionId: 's', text: '', utterances: [], final: false }
  expect(events('asr:stream:result')).toEqual([empty, partial, partial, { sessionId: 's', ...last }])
  expect(events('asr:stream:error')).toEqual([])
  expect(readTokenLog()).toMatchObject([
    { kind: 'voice-asr', model: 'volc.seedasr.sauc.duration', audioSeconds: 2, success: true },
  ])
  // The finished stop has taken the id out of the map, so both requests find no session.
  expect([await push(pcm), await stop(true)]).toEqual([false, { ok: false, seconds: 0, result: null }])
})

test.each<[string, () => void, string]>([
  ['an error', () => session(0).refuse(45, '太长了'), '语音识别失败（45）：太长了'],
  ['a failure code', () => session(0).send({ code: 9, message: '忙' }), '语音识别服务端失败（9）：忙'],
  ['an early end', () => session(0).socket.close(), '流式识别连接提前关闭'],
])('%s is told to the page once, and the stop still counts the audio', async (_, happen, message) => {
  bed.speech.hear = () => {}
  await start()
  await push(pcmOf(3))
  await frames(0, 2)
  happen()
  await vi.waitUntil(() => events('asr:stream:error').length > 0)
  await closed(0)
  // A failed session stays in the map until it is stopped, which is why its 96,000 bytes still
  // count as 3 seconds.
  expect(await stop(true)).toEqual({ ok: true, seconds: 3, result: null })
  expect(events('asr:stream:error')).toEqual([{ sessionId: 's', message }])
})

test('a start that fails says why and leaves nothing behind', async () => {
  bed.speech.handshake = 403
  expect(await failure(start())).toBe('流式识别连接失败：Unexpected server response: 403')
  bed.configure({ voiceApiKey: '密钥：k' })
  expect(await failure(start())).toMatch(/^流式识别连接失败：API Key 里混进了/)
  bed.configure({ voiceApiKey: 'voice-key' })
  bed.speech.handshake = 'stall'
  // Must come before the start, or the time limit of the connection would run on the real clock.
  holdClock()
  const hanging = failure(start())
  await vi.advanceTimersByTimeAsync(12_000)
  expect(await hanging).toBe('流式识别建连超时')
  expect(await push(pcmOf(1))).toBe(false)
  expect(page.events).toEqual([])
})

test('a refusal that comes together with the open connection still reaches the page', async () => {
  // The refusal may arrive before `startLive` has stored the handle; `heard` lets it through
  // because the id already belongs to the session.
  bed.speech.greet = ({ refuse }) => refuse(45, '额度用完')
  await start()
  await vi.waitUntil(() => events('asr:stream:error').length > 0)
  expect(events('asr:stream:error')).toEqual([{ sessionId: 's', message: '语音识别失败（45）：额度用完' }])
})

test('a missing last result holds the stop for three seconds, and a second stop gets the same answer', async () => {
  bed.speech.hear = () => {}
  await start()
  // The connection has opened on the real clock; only the wait for the last result is held.
  holdClock()
  const stops = [stop(true), stop(true)]
  await frames(0, 2)
  await vi.advanceTimersByTimeAsync(3000)
  // Without any audio `Math.max` still makes it one second.
  const reply = { ok: true, seconds: 1, result: null }
  expect(await Promise.all(stops)).toEqual([reply, reply])
  expect(session(0).frames.map(({ kind }) => kind)).toEqual(['config', 'last'])
  expect(readTokenLog()).toHaveLength(1)
})

test('a session that ends late leaves its successor under the same id alone', async () => {
  bed.speech.hear = () => {}
  await start()
  const ending = stop(true)
  await frames(0, 2)
  // Taking over the id closes the old handle and ends its wait. From then on `heard` is false for
  // the old session, and its stop must not delete the new entry.
  const next = start()
  // Still on its way when the id changes hands: it must not appear in the new conversation.
  session(0).respond('旧的话', true)
  await next
  expect(await ending).toMatchObject({ ok: true })
  await closed(0)
  expect(await push(pcmOf(1))).toBe(true)
  await frames(1, 2)
  session(1).respond('新的话')
  await vi.waitUntil(() => events('asr:stream:result').length > 0)
  expect(events('asr:stream:result')).toMatchObject([{ text: '新的话' }])
  expect(session(1).closed).toBe(false)
  expect(await stop(false)).toMatchObject({ ok: true, result: { text: '新的话' } })
})

test('a start that was given up while it connected ends its connection and reports no failure', async () => {
  bed.speech.handshake = 'stall'
  const stopped = start()
  // While the connection opens there is no handle: the stop only removes the id and records
  // nothing.
  expect(await stop(false)).toEqual({ ok: false, seconds: 0, result: null })
  const replaced = start()
  const current = start()
  await turn()
  expect(await push(pcmOf(1))).toBe(false)
  await vi.waitUntil(() => bed.speech.release() === 3, { interval: 1 })
  expect(await Promise.all([stopped, replaced, current])).toEqual([{ ok: true }, { ok: true }, { ok: true }])
  // The stopped and the replaced start no longer own the id when their connections open, so
  // `startLive` closes these two at once and still answers ok.
  await vi.waitUntil(() => bed.speech.recognitions.filter(({ closed }) => closed).length === 2)
  expect(await push(pcmOf(1))).toBe(true)
  expect(await stop(true)).toMatchObject({ ok: true })
  expect(readTokenLog()).toHaveLength(1)
  expect(events('asr:stream:error')).toEqual([])
})

test('the sessions of a page that is loaded anew end, also one that is still connecting', async () => {
  bed.speech.hear = () => {}
  await start('old')
  await push(pcmOf(2), 'old')
  bed.speech.handshake = 'stall'
  const opening = start('late')
  await turn()
  // Ends both sessions in different ways: 'old' is closed and recorded with its 2 seconds, 'late'
  // only loses its id and is closed once its connection opens.
  page.window.webContents.emit('did-navigate')
  await closed(0)
  await vi.waitUntil(() => bed.speech.release() === 1, { interval: 1 })
  await opening
  await closed(1)
  expect([await push(pcmOf(1), 'old'), await push(pcmOf(1), 'late')]).toEqual([false, false])
  expect(readTokenLog()).toMatchObject([{ audioSeconds: 2 }])
})

test('a key that the service quotes is hidden before the reason is cut', async () => {
  const key = 'k'.repeat(40)
  bed.configure({ voiceApiKey: key })
  bed.speech.hear = () => {}
  await start()
  session(0).refuse(45, `${'长'.repeat(140)}${key}`)
  await vi.waitUntil(() => events('asr:stream:error').length > 0)
  // Looks for four letters, not for the whole key, because a cut through the key would leave just
  // a part of it.
  expect(JSON.stringify([page.events, bed.logged])).not.toContain('kkkk')
})

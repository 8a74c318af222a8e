/*
 * Drives whole voice surfaces through their buttons, with a fake microphone, loudspeaker and
 * bridge and with timers that move only when told. A helper builds a surface whose utterances,
 * stops and notices run into one list, so a test compares what the host was told and in which
 * order. Sound goes into the microphone, recognition answers from a queue, and after pending
 * promises have settled the list, the open microphones and the holder of the voice are checked.
 * The holder and what has been read are shared by all surfaces, which is why each surface is
 * registered and stopped after its test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppSettings } from '../../common/records/settings'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { applySettings } from '../window/settings'
import { micUnavailableText } from './commands'
import { fakeLine, FakeLoudspeaker, FakeMicrophone, settled, soundOf } from './fakeDevices'
import { voiceHolderLabel } from './hold'
import { VoiceSurface, type VoiceSurfaceOptions } from './VoiceSurface'

const heard = vi.fn<(wav: Uint8Array) => Promise<string>>()
beforeEach(() => {
  vi.useFakeTimers()
  // The reset also drops answers that an earlier test queued and never used; otherwise they would
  // come before this default.
  heard.mockReset().mockResolvedValue('第三题怎么做')
  // Without live recognition every utterance goes to the other one.
  fakeBridge({ transcribeAudio: heard, synthesizeSpeech: soundOf })
})
const surfaces: VoiceSurface[] = []
afterEach(() => {
  // Stopping gives the voice back under the surface's key, so the next test finds no holder. It
  // comes first, while the fake timers and the bridge are still in place.
  surfaces.splice(0).forEach((surface) => surface.stopAll())
  vi.useRealTimers()
  fakeBridge(null)
})

function host(key: string, options: Partial<VoiceSurfaceOptions> = {}) {
  const microphone = new FakeMicrophone()
  const loudspeaker = new FakeLoudspeaker()
  const surface = new VoiceSurface(key, { open: microphone.open, play: loudspeaker.play })
  surfaces.push(surface)
  const events: string[] = []
  surface.update({
    onUtterance: (text) => events.push(text),
    onStopOutput: () => events.push('[stop]'),
    // Eleven UTF-16 units tell the notices apart: "📞 实时通话已接通。" is 2 for the emoji, 1 for the space
    // and 8 for the rest. `void` keeps the new length of the list from being taken for a message
    // id.
    onNotice: (text) => void events.push(text.slice(0, 11)),
    ...options,
  })
  const wait = (ms: number) => void vi.advanceTimersByTime(ms)
  // The answer is queued before the sound, because recognition asks for it as soon as the silence
  // has ended the utterance. If an older answer is still queued, that one is used first.
  const say = async (text: string) => {
    heard.mockResolvedValueOnce(text)
    microphone.hear(0.1, 8, wait)
    microphone.hear(0, 8, wait)
    await settled()
  }
  return { surface, microphone, loudspeaker, events, wait, say }
}
const holder = () => getChatSessions().voiceHolder()

test('one sentence by the button, and every way in which it gives none', async () => {
  const { surface, microphone, events, wait } = host('kb:1')
  const record = async () => {
    await surface.toggleMic()
    expect(holder()).toEqual({ key: 'kb:1', mode: 'speak' })
    microphone.hear(0.1, 4, wait)
    // The second press waits for recognition and then gives the voice back, so the holder can be
    // checked without settling first.
    await surface.toggleMic()
    expect([holder(), microphone.live]).toEqual([null, 0])
  }
  await record()
  heard.mockResolvedValueOnce('嗯。')
  await record()
  heard.mockRejectedValueOnce(new Error('语音识别失败'))
  await record()
  heard.mockRejectedValueOnce(new Error('未配置「语音 API Key」（设置页）'))
  await record()
  // Four recordings give three events. The hum is noise and passes silently; the plain failure
  // counts as nothing understood and asks for a repetition; the missing key is a refusal, whose
  // own reason is told.
  expect(events).toEqual(['第三题怎么做', '（这句没听清，请再说一', '未配置「语音 API '])

  // The voice is granted before the microphone opens, so a failure here has to hand it back as
  // well as say why.
  microphone.failure = new DOMException('Permission denied', 'NotAllowedError')
  await surface.toggleMic()
  expect([events.at(-1), holder()]).toEqual(['🎤 麦克风无法开启：', null])
})

test('a call of several turns: questions, commands, an interruption', async () => {
  const { surface, microphone, loudspeaker, events, say } = host('kb:1')
  await surface.toggleCall()
  expect([holder(), microphone.live]).toEqual([{ key: 'kb:1', mode: 'call' }, 1])
  await say('第三题怎么做')
  expect(events).toEqual(['📞 实时通话已接通。', '第三题怎么做'])

  expect(surface.speaker.tryBegin('m1')).toBe(true)
  surface.speaker.streamFeed('先看图。再算。')
  await settled()
  expect(loudspeaker.played).toEqual(['先看图。'])
  await say('等等，为什么')
  // A question over a reading ends the reading for good, but not the call.
  expect([events.at(-1), surface.speaker.speakingId, holder()?.mode]).toEqual(['等等，为什么', null, 'call'])

  await say('别读了')
  await say('停停停')
  await say('嗯')
  // Only "停停停" reaches the host, since it ends the running answer. "别读了" merely silences the
  // speakers, and the hum is noise.
  expect(events.slice(3)).toEqual(['[stop]'])
  await surface.toggleCall()
  // Hanging up stops the host's answer before it tells that the call has ended.
  expect([events.slice(4), holder(), microphone.live]).toEqual([['[stop]', '📞 实时通话已结束。'], null, 0])
})

test('"that will do" answers the question of the tutor, and ends anything else that he says', async () => {
  const { surface, loudspeaker, events, say } = host('kb:1')
  await surface.toggleCall()
  surface.speaker.speak('先自己写一遍。写好了吗？', 'm1')
  await settled()
  // Each call ends one sentence. Both must be over, since a question counts as asked only when
  // nothing is being read.
  await loudspeaker.end()
  await loudspeaker.end()
  await say('可以了')
  surface.speaker.speak('先看图。再算。', 'm2')
  await settled()
  await say('可以了')
  expect(events.slice(1)).toEqual(['可以了', '[stop]'])
})

// A press during a reading only stops it, so no recording begins over one, and `over` is kept for
// calls.
test('by the button "that will do" is a reply, since nothing is left to stop', async () => {
  const { surface, microphone, events, wait } = host('kb:1')
  await surface.toggleMic()
  heard.mockResolvedValueOnce('可以了')
  microphone.hear(0.1, 8, wait)
  await surface.toggleMic()
  expect(events).toEqual(['可以了'])
})

test('a command is the answer to a question that asks for that very word', async () => {
  const { surface, loudspeaker, events, say } = host('kb:1')
  await surface.toggleCall()
  const ask = async (question: string, answer: string) => {
    surface.speaker.speak(question, question)
    await settled()
    await loudspeaker.end()
    await say(answer)
  }
  await ask('“停止”用英语怎么说？', 'Stop.')
  await ask('quiet 是什么意思？', '安静')
  // This question asks for no such word, so the same kind of answer remains a command and stops
  // the host.
  await ask('还要再讲一遍吗？', '停止')
  surface.speaker.speak('先看图。再算。', 'm2')
  await settled()
  await say('安静')
  expect([events.slice(1), surface.speaker.speakingId]).toEqual([['Stop.', '安静', '[stop]'], null])
})

test.each([true, false])('a call tells how to wake it only where it can be woken (%s)', async (kwsReady) => {
  fakeBridge({ transcribeAudio: heard, synthesizeSpeech: soundOf, kwsReady: async () => kwsReady })
  const told: string[] = []
  // This handler replaces the one of the helper, since the wake phrase stands far behind the
  // eleventh character.
  const { surface } = host('kb:1', { sleep: true, onNotice: (text) => void told.push(text) })
  await surface.toggleCall()
  expect(told.map((text) => text.includes('青禾、青禾'))).toEqual([kwsReady])
})

test('of two utterances that are recognised side by side only the newer counts', async () => {
  const { surface, events, say } = host('kb:1')
  await surface.toggleCall()
  let late = (_: string) => {}
  // The first recognition takes this open promise, so the text that `say` queues for it stays
  // unused.
  heard.mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
  await say('第一句')
  expect(surface.state.getState().recognizing).toBe(1)
  // Drops that unused text, or the second utterance would be recognised as the first.
  heard.mockReset()
  await say('第二句话')
  // Utterance 1 arrives when 2 is already the newest with words, so it is late and dropped; the
  // count of running recognitions still returns to 0.
  late('第一句话')
  await settled()
  expect([events.slice(1), surface.state.getState().recognizing]).toEqual([['第二句话'], 0])
})

test('a sound without words overtakes no question', async () => {
  const { surface, events, say } = host('kb:1')
  await surface.toggleCall()
  let late = (_: string) => {}
  heard.mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
  await say('第三题怎么做')
  heard.mockReset()
  await say('嗯')
  // Noise doesn't become the newest utterance, so the older question still counts although it
  // arrives last.
  late('第三题怎么做')
  await settled()
  expect(events.slice(1)).toEqual(['第三题怎么做'])
})

test('a call is taken from another host only when the pupil agrees, and ends there first', async () => {
  const first = host('chat')
  await first.surface.toggleCall()
  const ask = vi.fn(() => Promise.resolve(false))
  const second = host('kb:1', { confirmTakeover: ask })
  // Without a way to ask, this host is simply turned down while another holds the voice.
  const silent = host('quiz:1')
  await silent.surface.toggleCall()
  await second.surface.toggleCall()
  expect(ask).toHaveBeenCalledWith(
    '「当前对话」正在实时通话中。继续会先中断那边的实时通话（麦克风和扬声器同一时刻只能归一处），确定吗？',
  )
  expect([first.microphone.live, second.microphone.live, silent.microphone.live]).toEqual([1, 0, 0])

  ask.mockResolvedValue(true)
  await second.surface.toggleCall()
  expect([first.microphone.live, second.microphone.live, holder()]).toEqual([
    0,
    1,
    { key: 'kb:1', mode: 'call' },
  ])
  expect(first.events.at(-1)).toBe('📞 实时通话已结束。')
})

test('hanging up while the question is open or the microphone still opens leaves nothing on', async () => {
  const first = host('chat')
  await first.surface.toggleCall()
  let agree = (_: boolean) => {}
  const second = host('kb:1', { confirmTakeover: () => new Promise((resolve) => (agree = resolve)) })
  const asking = second.surface.toggleCall()
  // The call isn't off while it waits for the answer, so this press hangs up. It never got
  // through, so neither a stop nor a notice is given.
  await second.surface.toggleCall()
  agree(true)
  await asking
  expect([second.microphone.opened, holder()]).toEqual([0, null])

  second.microphone.waiting = []
  const opening = second.surface.toggleCall()
  await settled()
  second.surface.stopAll()
  // The microphone is granted only after the surface has stopped, and must be closed again at
  // once.
  second.microphone.waiting.forEach((grant) => grant())
  await opening
  expect([second.microphone.live, holder(), second.events]).toEqual([0, null, []])
})

const REFUSED = new Error('语音识别连接失败：Unexpected server response: 401')

test.each([
  ['live recognition', { asrStreamStart: () => Promise.reject(REFUSED) }],
  ['recognition', { transcribeAudio: () => Promise.reject(REFUSED) }],
  ['synthesis', { synthesizeSpeech: () => Promise.reject(new Error('语音合成 HTTP 401 invalid api key')) }],
])('a call that nobody can be heard in ends at once, as when %s is refused', async (_, refusing) => {
  fakeBridge({ transcribeAudio: heard, synthesizeSpeech: soundOf, ...refusing })
  const told: string[] = []
  const { surface, microphone, wait } = host('kb:1', { onNotice: (text) => void told.push(text) })
  await surface.toggleCall()
  surface.speaker.speak('说说这份作业做得怎么样。', 'm1')
  await settled()
  microphone.hear(0.1, 8, wait)
  microphone.hear(0, 8, wait)
  await settled()
  expect([surface.call.calling, microphone.live, holder()]).toEqual([false, 0, null])
  // The last notice counts, since the end of the call is told before the reason.
  expect(told.at(-1)).toContain('API Key 无效')
})

test('one sentence may fail in a call, a second one in a row ends it', async () => {
  const { surface, microphone, events, wait, say } = host('kb:1')
  await surface.toggleCall()
  const fail = async () => {
    heard.mockRejectedValueOnce(new Error('语音识别失败（55）：忙'))
    microphone.hear(0.1, 8, wait)
    microphone.hear(0, 8, wait)
    await settled()
  }
  await fail()
  await say('第三题怎么做')
  await fail()
  const missed = '（这句没听清，请再说一'
  expect([surface.call.calling, events.slice(1)]).toEqual([true, [missed, '第三题怎么做', missed]])
  // The count runs 1, 0, 1, 2: the understood sentence resets it, and 2 is the limit. The last
  // failure brings its own reason in place of another plea to repeat.
  await fail()
  expect(surface.call.calling).toBe(false)
  expect(events.slice(4)).toEqual(['[stop]', '📞 实时通话已结束。', expect.stringContaining('语音识别失败')])
})

test('a reading that gives no sound says why, unless it was an aside', async () => {
  const told: string[] = []
  const { surface } = host('kb:1', { onNotice: (text) => void told.push(text) })
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const [failure, text = '一。二。'] of [
    ['语音合成 HTTP 401 invalid api key'],
    ['语音合成 HTTP 429 quota exceeded for types: tts_lifetime'],
    ['fetch failed'],
    ['', '```mermaid\ngraph\n```'],
    ['已终止本次请求'],
  ] as const) {
    fakeBridge({ synthesizeSpeech: () => Promise.reject(new Error(failure)) })
    // No call is on, so even a refused key is told as the reason for silence and hangs nothing up.
    // The same failure as an aside adds nothing, and the ended request is told in neither case,
    // which leaves four notices.
    await surface.toggleSpeak(text, 'm1')
    await settled()
    expect(surface.speaker.speakingId).toBe(null)
    surface.speaker.speak(text, 'm2', { aside: true })
    await settled()
  }
  warn.mockRestore()
  expect(told).toEqual(
    ['语音 API Key 无效', '免费额度用完了', '网络没有连上', '没有能念出来的文字'].map((text) =>
      expect.stringContaining(text),
    ),
  )
})

test('without a key for speech no microphone opens, and the reason is told', async () => {
  applySettings({ voiceApiKey: ' ' } as AppSettings)
  const { surface, microphone, events } = host('kb:1')
  await surface.toggleCall()
  await surface.toggleMic()
  expect([microphone.opened, holder(), surface.call.off, events]).toEqual([
    0,
    null,
    true,
    ['🎤 我还听不见你说话', '🎤 我还听不见你说话'],
  ])
  // Settings outlast the surfaces and are not reset between tests, so those below need a key
  // again.
  applySettings({ voiceApiKey: '••••' } as AppSettings)
})

test('a microphone that is pulled out ends the call and says so', async () => {
  const { surface, microphone, events } = host('kb:1')
  await surface.toggleCall()
  microphone.lose()
  expect([surface.call.calling, holder(), microphone.live]).toEqual([false, null, 0])
  expect(events.at(-1)).toBe('🎤 麦克风断开了，先')
})

test('a microphone that is pulled out while it records still gives the words until then, and says so', async () => {
  const { surface, microphone, events, wait } = host('kb:1')
  await surface.toggleMic()
  microphone.hear(0.1, 8, wait)
  microphone.lose()
  // Recording stops within the loss itself; the words and the release of the voice follow once
  // recognition has answered.
  expect([surface.recorder.state.getState().recording, microphone.live]).toEqual([false, 0])
  await settled()
  expect([events, holder()]).toEqual([['🎤 麦克风断开了，前', '第三题怎么做'], null])
})

test('a call whose line breaks loses no word, also when the sound can’t be recognised either', async () => {
  const line = fakeLine()
  fakeBridge({ ...line.members, transcribeAudio: heard })
  const { surface, microphone, events, wait } = host('kb:1')
  await surface.toggleCall()
  const breakOff = async () => {
    microphone.hear(0.1, 8, wait)
    await settled()
    const certain = { text: '三角形的面积', startMs: 0, endMs: 500, definite: true }
    const uncertain = { text: '怎么', startMs: 500, endMs: 900, definite: false }
    line.tell({ text: '', utterances: [certain, uncertain], final: false })
    line.breakOff()
    microphone.hear(0, 20, wait)
    await settled()
  }
  heard.mockResolvedValueOnce('怎么求')
  await breakOff()
  heard.mockRejectedValueOnce(new Error('断网'))
  await breakOff()
  // The definite text is kept and only the rest is recognised again: "三角形的面积" + "怎么求". When that
  // fails, the uncertain "怎么" seen before the break takes its place, and no error is reported.
  expect(events.slice(1)).toEqual(['三角形的面积怎么求', '三角形的面积怎么'])
})

test('whoever begins to speak silences the others', async () => {
  const [coach, lecture] = [host('companion'), host('kb:1')]
  coach.surface.speaker.speak('先看题目。', 'a')
  await settled()
  lecture.surface.speaker.speak('第一处错在这里。', 'b')
  await settled()
  expect([coach.surface.speaker.speakingId, lecture.surface.speaker.speakingId]).toEqual([null, 'b'])
})

test('a call without a microphone says why', async () => {
  const { surface, microphone, events } = host('kb:1')
  microphone.failure = new DOMException('Permission denied', 'NotAllowedError')
  await surface.toggleCall()
  expect([events, holder()]).toEqual([['🎤 麦克风无法开启：'], null])
  // Asked for directly, since the list holds only the beginning of the notice.
  expect(micUnavailableText('Permission denied')).toContain('请在 Windows 设置 → 隐私 → 麦克风中允许本应用')
})

test('holders have their names', () => {
  // A key with a suffix, as "kb:1::a", still finds its name; an unknown or absent one falls back
  // to the general label.
  expect(
    ['chat', 'kb:1::a', 'sel', 'report', 'companion', 'talk:1', 'quiz:1', undefined].map(voiceHolderLabel),
  ).toEqual(['当前对话', '作业答疑', '划选朗读', '学情分析', '陪伴', '讲解', '另一处对话', '另一处对话'])
})

/*
 * Plays spoken conversations through `mainVoice` with a fake microphone, loudspeaker and bridge,
 * and checks what reaches the model, the loudspeaker and the message list. Sound put into the
 * microphone becomes an utterance, `heard` supplies its recognised text, and a resulting question
 * appears in `asked`, where the test itself streams and ends the reply. Timers are fake, so time
 * passes only when a test advances it, and `settled` lets pending promises run before anything is
 * compared. The chat state is shared by all tests and is therefore reset before each one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { VeskoAPI } from '../../common/bridge/tables'
import { useNavigation } from '../window/navigation'
import { fakeBridge } from '../bridge'
import { FakeLoudspeaker, FakeMicrophone, settled, soundOf } from '../voice/fakeDevices'
import { attachChatImages, mainSpeaker, noteHanded, useMainChat, writeDraft } from './mainChat'
import { changeMain, mainMessages } from './mainMessages'
import { mainVoice, sendImagesOnly } from './mainVoice'
import type * as Microphone from '../voice/microphone'
import { getChatSessions } from '../conversation/sessions'
import { watchMainChat } from './watch'

/**
 * Mock factories are hoisted above the imports, so what they use must be hoisted as well. The
 * object starts empty and gets new devices before each test.
 */
const devices = vi.hoisted(() => ({}) as { microphone: FakeMicrophone; loudspeaker: FakeLoudspeaker })
vi.mock('../voice/microphone', async (original) => {
  const real = await original<typeof Microphone>()
  class MicrophoneLine extends real.MicrophoneLine {
    constructor() {
      // The microphone is looked up on opening, not on construction, so a line that is built once
      // still reaches the current test's device.
      super((...wanted) => devices.microphone.open(...wanted))
    }
  }
  return { ...real, MicrophoneLine }
})
vi.mock('../voice/clip', () => ({
  playClip: (bytes: Uint8Array, volume: number) => devices.loudspeaker.play(bytes, volume),
}))

/**
 * One request to the model, which stays open until the test calls `finish`.
 */
interface Asked {
  text: string
  history: string[]
  photos: string[]
  write: (text: string) => void
  finish: (error?: string) => Promise<void>
}
let asked: Asked[] = []
const deltas = new Set<(id: string, text: string) => void>()
const stopChat = vi.fn<VeskoAPI['stopChat']>(() => Promise.resolve(true))
const stopAllChat = vi.fn<VeskoAPI['stopAllChat']>(() => Promise.resolve(true))
const heard = vi.fn<(wav: Uint8Array) => Promise<string>>()
let end = () => {}

beforeAll(() => {
  vi.useFakeTimers()
  fakeBridge({
    // This read never ends, so `load` never gets to put stored messages or the welcome message
    // into the lists compared below.
    loadChatConversation: () => new Promise(() => {}),
    transcribeAudio: heard,
    synthesizeSpeech: soundOf,
    stopChat,
    stopAllChat,
    // The last character names the file: `data:1` is stored as `1.jpg`.
    saveImage: (url) => Promise.resolve(`${url.slice(-1)}.jpg`),
    onChatDelta: (listener) => {
      deltas.add(listener)
      return () => deltas.delete(listener)
    },
    sendChat: (text, history, photos, id) =>
      new Promise((resolve, reject) => {
        asked.push({
          text,
          history: history!.map((turn) => turn.text),
          photos: photos as string[],
          // Each piece goes to every listener together with the id of its request, so a replaced
          // request can still deliver text late.
          write: (piece) => deltas.forEach((take) => take(id!, piece)),
          // Success resolves with an empty string; the reply's words have come through `write`
          // alone.
          finish: (error) => {
            if (error) reject(new Error(error))
            else resolve('')
            return settled()
          },
        })
      }),
  })
  end = watchMainChat()
})
afterAll(() => {
  end()
  vi.useRealTimers()
  fakeBridge(null)
})
beforeEach(() => {
  // Stopping comes before the devices are replaced and the list is emptied, so a call left open by
  // the last test ends on its own microphone and leaves no message behind.
  mainVoice.stopAll()
  devices.microphone = new FakeMicrophone()
  devices.loudspeaker = new FakeLoudspeaker()
  asked = []
  stopChat.mockClear()
  changeMain(() => [])
  useNavigation.setState({ module: 'chat' })
})

const wait = (ms: number) => void vi.advanceTimersByTime(ms)
/**
 * Sound and then silence: in a call the pause ends the utterance, without a button. The recognised
 * text is queued first, because it is fetched as soon as the pause is noticed.
 */
async function say(text: string): Promise<void> {
  heard.mockResolvedValueOnce(text)
  devices.microphone.hear(0.1, 8, wait)
  devices.microphone.hear(0, 8, wait)
  await settled()
}
/**
 * A leading ✕ marks an interrupted message, so one comparison covers both text and state.
 */
const texts = () => mainMessages().map(({ text, interrupted }) => (interrupted ? `✕${text}` : text))
const holder = () => getChatSessions().voiceHolder()

test('a call: an answer is read while it comes, and a new question takes its place', async () => {
  await mainVoice.toggleCall()
  await say('第三题怎么做')
  // Only the finished sentence is read aloud; 「再」 has to wait for its end.
  asked[0]!.write('先看图。再')
  await settled()
  expect(devices.loudspeaker.played).toEqual(['先看图。'])
  expect(holder()?.mode).toBe('call')

  await say('等一下，为什么看图')
  expect(mainSpeaker.isPlaying).toBe(false)
  // The replaced reply still takes in its late text, giving 「先看图。再算。」, but none of it is spoken.
  asked[0]!.write('算。')
  await asked[0]!.finish()
  asked[1]!.write('因为图里有条件。')
  await asked[1]!.finish()
  expect(devices.loudspeaker.played).toEqual(['先看图。', '因为图里有条件。'])
  expect(texts().slice(1)).toEqual([
    '第三题怎么做',
    '✕先看图。再算。',
    '等一下，为什么看图',
    '因为图里有条件。',
  ])
})

test('in a call commands are obeyed, noises dropped, and silence is asked about', async () => {
  await mainVoice.toggleCall()
  await say('第三题怎么做')
  asked[0]!.write('先看图')
  await say('嗯')
  await say('别读了')
  expect(stopChat).not.toHaveBeenCalled()
  await say('停')
  expect(stopChat).toHaveBeenCalledTimes(1)
  // The stopped request rejects, yet the words that had arrived stay in place of an error text.
  await asked[0]!.finish('已终止本次请求')
  await say('')
  expect(texts().slice(1)).toEqual([
    '第三题怎么做',
    '✕先看图',
    '✕嗯',
    '别读了',
    '停',
    '✕（语音）',
    '（这句没听清，请再说一遍）',
  ])
  // Neither the noise, the two commands nor the empty recognition became a question.
  expect(asked).toHaveLength(1)
})

test('a recognition that comes after a newer utterance changes nothing', async () => {
  await mainVoice.toggleCall()
  let late = (_: string) => {}
  // The first utterance takes this open promise, so the second is recognised before it.
  heard.mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
  devices.microphone.hear(0.1, 8, wait)
  devices.microphone.hear(0, 8, wait)
  await say('第二句话')
  late('第一句话')
  await settled()
  expect(asked.map(({ text }) => text)).toEqual(['第二句话'])
})

test('photos shown in a call are looked at with all its questions', async () => {
  await mainVoice.toggleCall()
  attachChatImages(['data:1'])
  // Without a question the photo is only acknowledged; no request goes out until the pupil speaks.
  await sendImagesOnly()
  expect(texts().at(-1)).toBe('收到，需要做什么？')
  await say('讲讲这道题')
  await say('再讲一遍好吗')
  expect(asked.map(({ photos }) => photos)).toEqual([['1.jpg'], ['1.jpg']])
  for (const photo of ['data:2', 'data:3']) {
    attachChatImages([photo])
    await sendImagesOnly()
  }
  await say('第一张的第三题呢')
  // Two photos sent with no question between them belong together, and they replace `1.jpg`.
  expect(asked.at(-1)!.photos).toEqual(['2.jpg', '3.jpg'])
})

test('a photo that the tutor has asked for in a call is answered at once', async () => {
  await mainVoice.toggleCall()
  await say('这题不会')
  asked[0]!.write('把题拍给我。')
  await asked[0]!.finish()
  attachChatImages(['data:1'])
  // Not awaited, since this time the photo itself starts a request, which is open until `finish`.
  void sendImagesOnly()
  await settled()
  expect(asked[1]).toMatchObject({ photos: ['1.jpg'], history: ['这题不会', '把题拍给我。'] })
  asked[1]!.write('先读第一句。')
  await asked[1]!.finish()
  expect(texts().slice(-2)).toEqual(['', '先读第一句。'])
  await say('读完了呀')
  expect(asked[2]!.photos).toEqual(['1.jpg'])
})

// After 1 minute the photo still goes along; after 60 the history says in words that it isn't
// attached.
test.each([
  [1, ['1.jpg'], '看这题'],
  [60, [], '看这题\n（学生这时发了 1 张照片，这一轮没有附上，你现在看不到）'],
])('a call %i minutes after a photo was sent looks at %j', async (minutes, photos, told) => {
  const at = Date.now() - minutes * 60_000
  changeMain(() => [{ id: 'm1', role: 'user', text: '看这题', images: ['1.jpg'], at }])
  await mainVoice.toggleCall()
  await say('这道题怎么想')
  expect(asked[0]).toMatchObject({ photos, history: [told] })
})

test('what waits in the bar goes along with spoken words, and a draft stays', async () => {
  changeMain(() => [{ id: 'm1', role: 'user', text: '', images: ['old.jpg'], at: Date.now() - 3_600_000 }])
  // Hides the outer `wait`, which is why the microphone below gets its own timer function. The
  // marked passage stands both in the note and in the draft's second line.
  const wait = (photo: string, marked: string) => {
    attachChatImages([`data:${photo}`])
    noteHanded(marked)
    writeDraft(`我还想问\n${marked}`)
  }
  const left = () => {
    const { draft, attachments } = useMainChat.getState()
    return [draft, attachments.length]
  }
  wait('1', '两点之间线段最短。')
  heard.mockResolvedValueOnce('这一句我没看懂')
  await mainVoice.toggleMic()
  devices.microphone.hear(0.1, 4, (ms) => void vi.advanceTimersByTime(ms))
  void mainVoice.toggleMic()
  await settled()
  // The passage goes ahead of the spoken words and leaves the draft, whose own first line stays.
  // The hour-old `old.jpg` isn't sent.
  expect(asked[0]).toMatchObject({ text: '两点之间线段最短。\n这一句我没看懂', photos: ['1.jpg'] })
  expect(left()).toEqual(['我还想问', 0])
  await asked[0]!.finish()

  await mainVoice.toggleCall()
  wait('2', '垂线段最短。')
  await say('那这一句呢')
  expect(asked[1]).toMatchObject({ text: '垂线段最短。\n那这一句呢', photos: ['2.jpg'] })
  expect(left()).toEqual(['我还想问', 0])
})

test('leaving the room ends the call without a word, and hanging up leaves the homework alone', async () => {
  await mainVoice.toggleCall()
  useNavigation.setState({ module: 'home' })
  // Only the notice of the call's start is there; hanging up by hand, below, adds a closing one.
  expect([devices.microphone.live, holder(), texts()]).toEqual([0, null, [expect.stringContaining('已接通')]])
  useNavigation.setState({ module: 'chat' })
  await mainVoice.toggleCall()
  await mainVoice.toggleCall()
  expect(texts().at(-1)).toContain('实时通话已结束')
  // It would end a running marking too.
  expect(stopAllChat).not.toHaveBeenCalled()
})

test('one sentence by the button, and what becomes of it', async () => {
  const record = async (text: string) => {
    heard.mockResolvedValueOnce(text)
    await mainVoice.toggleMic()
    devices.microphone.hear(0.1, 4, wait)
    void mainVoice.toggleMic()
    await settled()
  }
  await record('嗯')
  await record('')
  // Each failed recording leaves two messages, hence the `slice(4)` further down.
  expect(texts()).toEqual(['✕嗯', '✕（无效语音，已忽略）', '（语音）', '没听清，再按一次语音按钮说一遍吧。'])
  await record('第三题怎么做')
  expect([asked[0]!.text, devices.microphone.live]).toEqual(['第三题怎么做', 0])
  await asked[0]!.finish('网断了')
  expect(texts().slice(4)).toEqual(['第三题怎么做', expect.stringContaining('请求失败')])
  expect([useMainChat.getState().busy, holder()]).toEqual([false, null])

  // Permission that comes after the pupil has left opens nothing for long.
  devices.microphone.waiting = []
  // Opening can't finish before the grants run, so the pupil leaves in between; the microphone
  // must then be released again.
  const opening = mainVoice.toggleMic()
  await settled()
  useNavigation.setState({ module: 'home' })
  devices.microphone.waiting.forEach((grant) => grant())
  await opening
  expect([devices.microphone.live, holder()]).toEqual([0, null])
})

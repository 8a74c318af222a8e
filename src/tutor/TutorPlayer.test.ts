/*
 * Plays short talks through a fake loudspeaker and a mocked speech service. A test ends the
 * sounding sentence with `loudspeaker.end()`, lets waiting promises run with `settled()`, and then
 * compares the place, the words played, the targets told to the page and the holder of the voice.
 * That holder is shared by the whole application, so players are stopped after each test to give
 * it back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useToast } from '../window/toast'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import type { FocusTarget } from '../rich/focusTarget'
import { FakeLoudspeaker, settled, soundOf } from '../voice/fakeDevices'
import { stopAllSpeakers } from '../voice/speaking'
import { TutorPlayer } from './TutorPlayer'
import { splitTutorSentences } from './sentences'

const synthesize = vi.fn<(text: string) => Promise<Uint8Array<ArrayBuffer>>>()
beforeEach(() => {
  // The reset also drops one-time answers that a test queued and never used.
  synthesize.mockReset().mockImplementation(soundOf)
  fakeBridge({ synthesizeSpeech: synthesize })
})
const open: TutorPlayer[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing over its players, so none is stopped again after a
  // later test.
  open.splice(0).forEach((player) => player.stop())
  fakeBridge(null)
})

/**
 * Two sentences, then a segment of blanks that yields none, then one sentence without a node. A
 * place such as [true, 0, 1] means playing, first segment, second sentence.
 */
const SEGMENTS = [
  { heading: '第 2 题', text: '先看图。再算斜边。', node: '勾股定理' },
  { heading: '小结', text: '  ', node: '' },
  { heading: '第 5 题', text: '注意单位。', node: '' },
]

function talk(segments = SEGMENTS, ask = () => Promise.resolve(true)) {
  const loudspeaker = new FakeLoudspeaker()
  const told: (string | null)[] = []
  const follow = (target: FocusTarget | null) =>
    told.push(target && `${target.heading}|${target.sentence}|${target.node}`)
  const script = { pane: 'lesson', mode: 'fast', minutes: 5, segments, generatedAt: 1 } as const
  const player = new TutorPlayer({ ...script }, follow, { play: loudspeaker.play, ask })
  open.push(player)
  const place = () => {
    const { playing, segment, sentence } = player.state.getState()
    return [playing, segment, sentence]
  }
  return { player, loudspeaker, told, place, played: loudspeaker.played }
}
const holder = () => getChatSessions().voiceHolder()

// Neither the dot in 3.14 nor the ASCII question mark in 3+?=10 ends a sentence, and a semicolon
// inside $…$ stays in its formula. A doubled mark leaves the second one as a piece of its own.
test.each([
  ['你好！！', ['你好！', '！']],
  ['圆周率约为3.14，记住了吗？', ['圆周率约为3.14，记住了吗？']],
  ['一；二;\n三', ['一；', '二;', '三']],
  ['  \n', []],
  ['看 $a;b!$ 和 3+?=10！完', ['看 $a;b!$ 和 3+?=10！', '完']],
])('%j is spoken as %j', (text, sentences) => expect(splitTutorSentences(text)).toEqual(sentences))

test('a talk goes from sentence to sentence, tells where it is, and stays at its end', async () => {
  const { player, loudspeaker, told, place, played } = talk()
  void player.play()
  await settled()
  expect([played, holder()?.mode]).toEqual([['先看图。'], 'speak'])
  // The next sentence is asked for only when it is reached.
  expect(synthesize).toHaveBeenCalledTimes(1)
  await loudspeaker.end()
  await loudspeaker.end()
  // Entering a segment is told with an empty sentence before its first one is named; the blank
  // segment gets only that.
  expect(told).toEqual([
    '第 2 题||勾股定理',
    '第 2 题|先看图。|勾股定理',
    '第 2 题|再算斜边。|勾股定理',
    '小结||',
    '第 5 题||',
    '第 5 题|注意单位。|',
  ])
  await loudspeaker.end()
  expect([place(), holder(), player.state.getState().over]).toEqual([[false, 2, 0], null, true])
  // Without an argument it goes on from the place where the talk stayed, so the last sentence
  // sounds again and `over` is taken back.
  void player.play()
  await settled()
  expect([played.slice(-2), player.state.getState().over]).toEqual([['注意单位。', '注意单位。'], false])
})

test('a piece without a word is passed over, not sent to the service', async () => {
  // Splits after the question mark, which leaves the closing quotation mark alone as second piece.
  // The place still moves on to it, hence the 1.
  const { player, loudspeaker, played, place } = talk([{ heading: '', text: '他问：“为什么？”', node: '' }])
  void player.play()
  await settled()
  await loudspeaker.end()
  expect([played, place()]).toEqual([['他问：“为什么？'], [false, 0, 1]])
})

test('a sentence that arrives after pause or close is never heard', async () => {
  let arrive = () => {}
  // Holds back the next synthesis only; `arrive` is set once that call is made and delivers the
  // sound when the test wants it.
  const late = () =>
    synthesize.mockImplementationOnce(
      (text) => new Promise((resolve) => (arrive = () => resolve(new TextEncoder().encode(text)))),
    )
  const { player, told, place, played } = talk()
  late()
  void player.play()
  await settled()
  player.stop()
  void player.play()
  await settled()
  expect(played).toEqual(['先看图。'])
  // The sound belongs to the run that `stop()` ended, so it is thrown away, while the second run
  // keeps playing.
  arrive()
  await settled()
  expect([played, place()]).toEqual([['先看图。'], [true, 0, 0]])

  player.stop()
  late()
  void player.play()
  await settled()
  player.end()
  arrive()
  await settled()
  expect([played.length, told.at(-1), holder()]).toEqual([1, null, null])
})

test('"once more" repeats what the pupil heard last, also while the next sentence is on its way', async () => {
  const { player, loudspeaker, played } = talk()
  void player.play()
  await settled()
  // The place moves to the second sentence, whose sound never comes, so the last one heard is
  // still the first.
  synthesize.mockImplementationOnce(() => new Promise(() => {}))
  await loudspeaker.end()
  player.again()
  await settled()
  expect(played).toEqual(['先看图。', '先看图。'])
  await loudspeaker.end()
  player.again()
  await settled()
  expect(played.slice(2)).toEqual(['再算斜边。', '再算斜边。'])
})

test('a sentence that fails stops the talk there, says why, and is tried again', async () => {
  const { player, loudspeaker, place, played } = talk()
  void player.play()
  await settled()
  // Queued after the first sentence was fetched, so the failure hits the second, and the talk
  // stays there.
  synthesize.mockRejectedValueOnce(new Error('未配置语音 API Key'))
  await loudspeaker.end()
  expect([place(), holder()]).toEqual([[false, 0, 1], null])
  expect(useToast.getState().text).toContain('未配置语音 API Key')
  void player.play()
  await settled()
  expect(played.at(-1)).toBe('再算斜边。')
})

test('a service that takes a sentence and never answers stops the talk there and is named', async () => {
  const { player, loudspeaker, place } = talk()
  void player.play()
  await settled()
  vi.useFakeTimers()
  synthesize.mockReturnValueOnce(new Promise(() => {}))
  await loudspeaker.end()
  // Still waiting after 9 seconds and given up by 11: the time limit lies in between.
  await vi.advanceTimersByTimeAsync(9000)
  expect(place()).toEqual([true, 0, 1])
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  expect(place()).toEqual([false, 0, 1])
  expect(useToast.getState().text).toMatch(/^这一句没能读出来.*语音服务一直没有回应/)
})

test('the voice is asked for, given up to others, and given back', async () => {
  let answer = (_: boolean) => {}
  const { player, place, played } = talk(SEGMENTS, () => new Promise((resolve) => (answer = resolve)))
  const { acquireVoice, releaseVoice } = getChatSessions()
  // With the voice in other hands, `play()` has to ask first, and it asks before its first wait,
  // so `answer` can be called right after it.
  acquireVoice('chat', 'call')
  void player.play()
  answer(false)
  await settled()
  expect([place(), holder()?.key]).toEqual([[false, 0, 0], 'chat'])

  // Paused before the answer: what is granted then goes back.
  void player.play()
  player.stop()
  // The run is over when the permission comes, so the voice is released at once. It doesn't return
  // to the chat, hence no holder.
  answer(true)
  await settled()
  expect([played, holder()]).toEqual([[], null])
  releaseVoice('chat')

  void player.play()
  await settled()
  // Someone else silences the talk: it keeps its place and lets go of the voice, just as with
  // `stop()`.
  stopAllSpeakers()
  expect([played, place(), holder()]).toEqual([['先看图。'], [false, 0, 0], null])
})

test('the page follows only while it should, but is brought back to the place at any time', async () => {
  const { player, loudspeaker, told } = talk()
  player.toggleFollow()
  void player.play()
  await settled()
  await loudspeaker.end()
  player.showPlace()
  player.toggleFollow()
  // Null comes from switching off; the way to the second sentence isn't told. The two equal
  // entries are `showPlace()` and the switching on, which shows the place itself.
  expect(told).toEqual([null, '第 2 题|再算斜边。|勾股定理', '第 2 题|再算斜边。|勾股定理'])
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { FakeLoudspeaker, FakeMicrophone, settled, soundOf } from './fakeDevices'
import { VoiceSurface } from './VoiceSurface'
import { SpokenAnswers } from './SpokenAnswers'

const surfaces: VoiceSurface[] = []
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  surfaces.splice(0).forEach((surface) => surface.stopAll())
  vi.useRealTimers()
  fakeBridge(null)
})

function talk() {
  const microphone = new FakeMicrophone()
  const loudspeaker = new FakeLoudspeaker()
  const surface = new VoiceSurface('quiz:a1', { open: microphone.open, play: loudspeaker.play })
  surfaces.push(surface)
  const answers = new SpokenAnswers()
  answers.attach(surface)
  surface.update({ onUtterance: answers.hear, onStreamText: answers.hear, onNotice: answers.notice })
  const got = vi.fn()
  const wait = () => void answers.waitAnswer(300_000, 5000).then(got)
  return { microphone, loudspeaker, surface, answers, got, wait }
}
const pass = async (ms: number) => {
  await vi.advanceTimersByTimeAsync(ms)
  await settled()
}

test('an answer is complete after a silence, typed, or broken off; what comes between answers is dropped', async () => {
  const { answers, got, wait } = talk()
  answers.hear('太早了')
  wait()
  answers.hear(' 春天来了， ')
  await pass(4000)
  answers.hear('花开了。')
  await pass(4900)
  expect(got).not.toHaveBeenCalled()
  await pass(200)
  wait()
  answers.hear('说到一半')
  answers.breakWait()
  wait()
  answers.type(' 我打字 ')
  answers.sendTyped()
  await settled()
  expect(got.mock.calls).toEqual([['春天来了，花开了。'], [''], ['我打字']])
})

test('whoever recites to the end of the time has been heard, also the words that are no text yet', async () => {
  let caption: (text: string) => void = () => {}
  fakeBridge({
    asrStreamStart: () => Promise.resolve(undefined as never),
    asrStreamPush: () => Promise.resolve(undefined as never),
    onAsrStreamResult: (listener) => {
      caption = (text) => listener({ sessionId: 'quiz:a1:stream:1', text, utterances: [] } as never)
      return () => {}
    },
    asrStreamStop: () => Promise.resolve({ ok: true } as never),
  })
  const { answers, microphone, got, wait } = talk()
  await answers.connect()
  wait()
  answers.hear('第一段。')
  microphone.hear(0.1, 4)
  await settled()
  caption('第二段还没停')
  // Longer than the silence, but he is still speaking.
  await pass(299_000)
  expect(got).not.toHaveBeenCalled()
  await pass(1500)
  expect(got.mock.calls).toEqual([['第一段。第二段还没停']])
})

test('whoever types slowly is waited for, and what stands there at the end of the time counts', async () => {
  const { answers, got, wait } = talk()
  wait()
  answers.hear('这次')
  answers.type('不太')
  await pass(60_000)
  answers.type('不太难')
  expect(got).not.toHaveBeenCalled()
  await pass(240_000)
  expect(got.mock.calls).toEqual([['这次不太难']])
  expect(answers.state.getState().typed).toBe('')
})

test('a line is over when it was spoken or stopped, and a missing microphone is explained', async () => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const { answers, surface, loudspeaker, microphone } = talk()
  const over = vi.fn()
  void answers.say('请你说说看。').then(over)
  await settled()
  expect([loudspeaker.played, over.mock.calls.length]).toEqual([['请你说说看。'], 0])
  await loudspeaker.end()
  expect(over).toHaveBeenCalledOnce()
  void answers.say('再说一遍。').then(over)
  await settled()
  surface.speaker.stop()
  await settled()
  expect(over).toHaveBeenCalledTimes(2)
  // The service keeps the second sentence to itself.
  fakeBridge({ synthesizeSpeech: (text) => (text === '一。' ? soundOf(text) : new Promise(() => {})) })
  void answers.say('一。二。').then(over)
  await pass(30_000)
  await loudspeaker.end()
  await pass(9000)
  expect(over).toHaveBeenCalledTimes(2)
  await pass(2000)
  expect(over).toHaveBeenCalledTimes(3)
  expect(answers.state.getState().notice).toContain('声音没有出来')

  microphone.failure = new DOMException('', 'NotFoundError')
  await answers.connect()
  expect(answers.state.getState().notice).toContain('麦克风')
})

/*
 * Plays talks between teacher and pupil in fake time and checks above all what a wait for an
 * answer resolves to. A test puts a question with `say`, opens a wait, feeds in words by `hear`,
 * by typing or through the fake microphone, and lets time pass until a silence or the limit ends
 * the wait. A line that is played has to be ended with `loudspeaker.end()`, because speaking holds
 * back the silence timers. Results gather in the mock `got` in the order in which the waits end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { fakeLine, FakeLoudspeaker, FakeMicrophone, settled, soundOf } from './fakeDevices'
import { listening } from './useVoiceQuiz'
import { VoiceSurface, type VoiceSurfaceOptions } from './VoiceSurface'
import { SpokenAnswers } from './SpokenAnswers'

const surfaces: VoiceSurface[] = []
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // `splice(0)` empties the shared list while handing it over, so no surface is stopped again
  // after a later test.
  surfaces.splice(0).forEach((surface) => surface.stopAll())
  vi.useRealTimers()
  fakeBridge(null)
})

function talk(options: VoiceSurfaceOptions = {}) {
  const microphone = new FakeMicrophone()
  const loudspeaker = new FakeLoudspeaker()
  const surface = new VoiceSurface('quiz:a1', { open: microphone.open, play: loudspeaker.play })
  surfaces.push(surface)
  const answers = new SpokenAnswers()
  answers.attach(surface)
  surface.update({ ...listening(answers), ...options })
  const got = vi.fn()
  // Calling it again breaks a wait that is still open, and `got` then receives an empty string for
  // that one.
  const wait = () => void answers.waitAnswer(300_000).then(got)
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
  // The second piece began a new silence of 5 s: 4.9 s leave the wait open, and the 200 ms after
  // the check end it.
  await pass(4900)
  expect(got).not.toHaveBeenCalled()
  await pass(200)
  wait()
  answers.hear('说到一半')
  // A broken wait resolves empty, whatever pieces it holds.
  answers.breakWait()
  wait()
  answers.type(' 我打字 ')
  answers.sendTyped()
  await settled()
  expect(got.mock.calls).toEqual([['春天来了，花开了。'], [''], ['我打字']])
})

test('a sound and a thought are no answer, but whoever is asked may answer with a command', async () => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const { answers, got, wait, loudspeaker } = talk()
  void answers.say('什么是勾股定理？')
  await settled()
  await loudspeaker.end()
  wait()
  answers.hear('嗯，那个')
  // No piece has come, so no silence timer runs and a minute doesn't end the wait.
  await pass(60_000)
  answers.hear('再说一遍')
  await settled()
  expect(loudspeaker.played).toEqual(['什么是勾股定理？', '什么是勾股定理？'])
  await loudspeaker.end()
  answers.hear('勾股定理讲的是')
  await pass(3000)
  // Announcing a thought stretches the silence from 5 to 30 s, so the next 20 s don't end the
  // answer. Real words bring it back to 5.
  answers.hear('我想想')
  await pass(20_000)
  expect(got).not.toHaveBeenCalled()
  answers.hear('直角三角形')
  await pass(5100)
  wait()
  answers.hear('可以了')
  await pass(5100)
  wait()
  answers.hear('嗯')
  await pass(300_000)
  expect(got.mock.calls).toEqual([['勾股定理讲的是直角三角形'], ['可以了'], ['']])
})

// Each row gives the question, what is said, how long it is quiet afterwards, and the answer,
// empty where the wait must still be open. 6_000 is past the 5 s after a sure answer, 31_000 past
// the 30 s of a thinker. 28_000 makes 29 s with the last second of the loop, just short of those
// 30. 300_000 reaches the limit, where a thought kept in `perhaps` counts too. 什么 said twice is
// meant, but comes once, since the first was no piece.
test.each<[string, string[], number, string]>([
  ['this 的中文意思是什么？', ['这个'], 31_000, '这个'],
  ['immediately 的中文意思是什么？', ['马上。'], 31_000, '马上。'],
  ['think 的中文意思是什么？', ['那个', '思考'], 31_000, '那个思考'],
  ['think 的中文意思是什么？', ['那个，思考'], 31_000, '那个，思考'],
  ['immediately 的中文意思是什么？', ['马上，马上'], 31_000, '马上，马上'],
  ['wait 的中文意思是什么？', ['那个，等等'], 300_000, '那个，等等'],
  ['then 的中文意思是什么？', ['然后', '嗯'], 31_000, '然后'],
  ['what 的中文意思是什么？', ['什么', '什么'], 6_000, '什么'],
  ['“再一次”用英语怎么说？', ['Again.', 'again'], 6_000, 'again'],
  ['immediately 是什么意思？', ['嗯，马上。'], 300_000, '嗯，马上。'],
  ['this 是什么意思？', ['嗯，这个', '这个'], 31_000, '这个'],
  ['wait 是什么意思？', ['等一下', '等一下'], 300_000, '等一下'],
  ['repeat 是什么意思？', ['重复', '重复'], 6_000, '重复'],
  ['rest 是什么意思？', ['休息'], 300_000, '休息'],
  ['水的沸点？', ['一百', '我想想', '嗯'], 28_000, ''],
  ['“安静”用英语怎么说？', ['quiet', '那个'], 28_000, ''],
  ['“重复”是什么意思？', ['嗯', '我想想', '再说一遍', '再说一遍'], 60_000, ''],
])('%s %j', async (question, said, silence, answer) => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const { answers, got, wait, loudspeaker } = talk()
  void answers.say(question)
  await settled()
  await loudspeaker.end()
  wait()
  for (const text of said) {
    expect(got).not.toHaveBeenCalled()
    answers.hear(text)
    await settled()
    // A question that is put again must be played out, or the speaker counts as busy and the
    // silence timers start over.
    if (loudspeaker.played.length > 1) await loudspeaker.end()
    await pass(1000)
  }
  await pass(silence)
  // An open wait leaves no call at all; one that had ended without an answer would show as
  // `[['']]`.
  expect(got.mock.calls).toEqual(answer ? [[answer]] : [])
})

test.each<[string[], string]>([
  [['这个'], '这个'],
  [['嗯，这个'], '嗯，这个'],
  [['那个', '这个'], ''],
  [['嗯', '我想想'], ''],
  [['停下来'], '停下来'],
  [['准备好了'], '准备好了'],
  [['请安静。'], '请安静。'],
  [['再来一次'], '再来一次'],
  [['等一下', '等一下'], ''],
  [['我没听清'], ''],
])('of %j the right answer counts at once, and a thought is no wrong one', async (said, answer) => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const { answers, got, loudspeaker } = talk()
  const isRight = vi.fn((words: string) =>
    Promise.resolve(/^(嗯，)?这个$|^(停下来|准备好了|请安静。|再来一次)$/.test(words)),
  )
  void answers.say('这是什么意思？')
  await settled()
  await loudspeaker.end()
  void answers.waitAnswer(300_000, { isRight }).then(got)
  for (const text of said) {
    answers.hear(text)
    await pass(1000)
  }
  // With the last second of the loop this makes 5.1 s, just past the timer that asks `isRight`,
  // but far from the 30 s after which a thinker's silence ends the wait.
  await pass(4100)
  expect(got.mock.calls).toEqual(answer ? [[answer]] : [])
  // He is asked about once, and goes on with his answer as if nobody had.
  expect(isRight.mock.calls.length).toBeLessThanOrEqual(1)
  if (answer) return
  // Who asked for the question hears it out.
  await loudspeaker.end()
  answers.hear('三十')
  await pass(5100)
  // Earlier words that became pieces stay in front of 三十, so only the end is compared.
  expect(got.mock.calls[0]![0]).toMatch(/三十$/)
})

test('whoever types on while his word is judged is waited for', async () => {
  const { answers, got } = talk()
  let judge: (isRight: boolean) => void = () => {}
  const isRight = () => new Promise<boolean>((resolve) => (judge = resolve))
  void answers.waitAnswer(300_000, { isRight }).then(got)
  answers.hear('这个')
  await pass(5100)
  // Typed text joins the answer only when it is sent, so the words compared after the judgement
  // are unchanged. It is the unsent text, which counts as busy, that keeps the wait open.
  answers.type('东西')
  judge(true)
  await settled()
  expect(got).not.toHaveBeenCalled()
  answers.sendTyped()
  await settled()
  expect(got.mock.calls).toEqual([['这个东西']])
})

test('no single word is a summary, and whoever announces more of it is waited for', async () => {
  const { answers, got } = talk()
  void answers.waitAnswer(300_000, { isTale: true }).then(got)
  // Eight rounds of 30 s use 240 of the 300. Had one of these become a piece, a silence of at most
  // 30 s would have ended the wait before the check below.
  for (const text of [
    '嗯，这个',
    '那个',
    '等一下',
    '等一下',
    '好的',
    '可以了',
    '休息一下',
    '我准备好了，可以开始了吗？',
  ]) {
    answers.hear(text)
    await pass(30_000)
  }
  answers.hear('小明去了公园')
  await pass(3000)
  // Behind a tale already begun, 然后 is a piece and brings 30 s. The six characters before it alone
  // had 15, less than the 20 that pass.
  answers.hear('然后')
  await pass(20_000)
  expect(got).not.toHaveBeenCalled()
  answers.hear('他回家了')
  await pass(5100)
  expect(got.mock.calls).toEqual([['小明去了公园然后他回家了']])
})

test('words begun before a question are no answer to it, also when they become text later', async () => {
  const texts: ((text: string) => void)[] = []
  fakeBridge({
    transcribeAudio: () => new Promise((resolve) => texts.push(resolve)),
    synthesizeSpeech: soundOf,
  })
  const { answers, got, wait, microphone, loudspeaker } = talk()
  const speak = async () => {
    const move = (ms: number) => void vi.advanceTimersByTime(ms)
    microphone.hear(0.1, 8, move)
    microphone.hear(0, 8, move)
    await settled()
  }
  await answers.connect()
  void answers.say('第一题？')
  await settled()
  await loudspeaker.end()
  await speak()
  void answers.say('第二题？')
  await settled()
  await loudspeaker.end()
  wait()
  await pass(2000)
  await speak()
  await speak()
  texts[0]!('第一题的后一半')
  // The next utterance has overtaken this one, which is an answer all the same.
  texts[1]!('十五')
  texts[2]!('个')
  await settled()
  await pass(5100)
  expect(got.mock.calls).toEqual([['十五个']])
})

test('what is said while an answer is judged counts when the same question is put again', async () => {
  const { answers, got, wait } = talk()
  void answers.say('第一题？')
  wait()
  answers.hear('妈妈我在答题呢')
  await pass(5100)
  answers.hear('十五')
  void answers.say('第一题？', true)
  wait()
  await pass(70_000)
  expect(got.mock.calls).toEqual([['妈妈我在答题呢'], ['十五']])
})

test('whoever begins before the first question, which he has read, is heard', async () => {
  const { answers, got, wait } = talk()
  const take = answers.take(performance.now())
  await pass(100)
  void answers.say('这次作业难不难？')
  wait()
  take('不难')
  await pass(70_000)
  expect(got.mock.calls).toEqual([['不难']])
})

test('whoever recites to the end of the time has been heard, also the words that are no text yet', async () => {
  const line = fakeLine()
  fakeBridge(line.members)
  const { answers, microphone, got, wait } = talk()
  await answers.connect()
  wait()
  answers.hear('第一段。')
  microphone.hear(0.1, 4)
  await settled()
  line.tell({ text: '第二段还没停', utterances: [], final: false })
  // Longer than the silence, but he is still speaking.
  await pass(299_000)
  expect(got).not.toHaveBeenCalled()
  // Crosses the limit of 300 s, which goes through `finish` and so gets the last words as text
  // before the wait ends.
  await pass(1500)
  expect(got.mock.calls).toEqual([['第一段。第二段还没停']])
})

test('whoever says that this was all needn’t wait, but who has said nothing can’t', async () => {
  const line = fakeLine()
  fakeBridge(line.members)
  const { answers, microphone, got, wait } = talk()
  await answers.connect()
  wait()
  // With no piece and nothing typed, `finish` leaves the wait open.
  await answers.finish()
  expect(got).not.toHaveBeenCalled()
  answers.hear('第一段。')
  answers.type('和')
  microphone.hear(0.1, 4)
  await settled()
  line.tell({ text: '第二段', utterances: [], final: false })
  // Fetches the spoken words first and sends the typed ones after them, so 和 stands last although
  // it was typed before 第二段 became text.
  await answers.finish()
  expect(got.mock.calls).toEqual([['第一段。第二段和']])
})

test('a tale that has hardly begun is waited for longer than one that was told', async () => {
  const { answers, got } = talk()
  const tell = () => void answers.waitAnswer(300_000, { isTale: true }).then(got)
  tell()
  answers.hear('《春晓》')
  // Two characters are fewer than 8, so 15 s apply; with the verse there are 12, and 5 s are
  // enough.
  await pass(9000)
  answers.hear('春眠不觉晓，处处闻啼鸟。')
  await pass(5100)
  tell()
  answers.hear('不难')
  await pass(15_100)
  tell()
  answers.hear('不难。')
  await pass(2000)
  // 不难没了说完了 has only 7 characters, but the ending 完了 tells that nothing more comes and gives 5 s
  // instead of 15.
  answers.hear('没了，说完了。')
  await pass(5100)
  expect(got.mock.calls).toEqual([['《春晓》春眠不觉晓，处处闻啼鸟。'], ['不难'], ['不难。没了，说完了。']])
})

test('whoever types slowly is waited for, and what stands there at the end of the time counts', async () => {
  const { answers, got, wait } = talk()
  wait()
  answers.hear('这次')
  answers.type('不太')
  await pass(60_000)
  answers.type('不太难')
  expect(got).not.toHaveBeenCalled()
  // 60 and 240 s reach the limit, where the unsent text is sent along and the field emptied.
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
  // That makes 39 s, and 41 after the next step. Both are under the 60 s that `say` allows a line,
  // so it isn't that limit which ends it.
  await pass(9000)
  expect(over).toHaveBeenCalledTimes(2)
  await pass(2000)
  expect(over).toHaveBeenCalledTimes(3)
  expect(answers.state.getState().notice).toContain('声音没有出来')

  microphone.failure = new DOMException('', 'NotFoundError')
  // `connect` empties the notice first, so the text read next can't be the one about the voice.
  await answers.connect()
  expect(answers.state.getState().notice).toContain('麦克风')
})

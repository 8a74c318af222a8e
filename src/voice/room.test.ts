/*
 * Plays whole conversations between a child, a loudspeaker and a microphone in a simulated room,
 * and checks what the voice code makes of them. `FakeRoom` takes the place of the devices and of
 * the bridge, while `VoiceSurface`, `SpokenAnswers` and `ReadingListener` are the ones that the
 * app uses. `lesson` sets up a call with a reading, `exam` a teacher who waits for an answer.
 * Scenes move on by `room.pass`, so what is said, and when, depends on the order of `say` and
 * `pass`. Surfaces are stopped or hung up at the end of a scene.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { FakeRoom } from './fakeRoom'
import { ReadingListener } from './ReadingListener'
import { SpokenAnswers } from './SpokenAnswers'
import { listening } from './useVoiceQuiz'
import { VoiceSurface } from './VoiceSurface'

// A lesson alone takes 29 seconds of the room's time, far more than a test may last by the clock
// on the wall.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  fakeBridge(null)
})

/**
 * One sentence an entry, because the room notes what was read sentence by sentence and the last
 * note is compared with the last entry.
 */
const LESSON = ['这道题先不急着算。', '我们把题目再读一遍，看看问的是什么。', '写好了告诉我。']

/** A call in which a lesson is read, and the child says something after four seconds. */
async function lesson(echo: number, live: boolean, said = '', loudness = 0.1, after = 4000, mishears = {}) {
  const room = new FakeRoom()
  // `echo` is how much of the loudspeaker returns to the microphone, on the same scale as the
  // child's loudness; `mishears` swaps characters in what is recognised.
  Object.assign(room, { echo, live, mishears })
  room.install()
  const surface = new VoiceSurface('kb:1', { open: room.open, play: room.play })
  const events: string[] = []
  surface.update({
    onUtterance: (text) => events.push(text),
    onStopOutput: () => events.push('[stop]'),
  })
  // The call comes first, so that the microphone is open from the first sound of the reading.
  await surface.toggleCall()
  surface.speaker.speak(LESSON.join(''), 'm1')
  await room.pass(after)
  room.say(said, loudness)
  await room.pass(25_000)
  // A sentence that is broken off is noted with a ✕ behind it and so doesn't equal the last entry.
  // It is looked up before `stopAll`, which could itself cut something off.
  const toTheEnd = room.read.at(-1) === LESSON.at(-1)
  surface.stopAll()
  return { events, toTheEnd }
}

/**
 * Three strengths of echo, each with and without live recognition: six rooms, as pairs that can be
 * spread into the first two parameters of `lesson`.
 */
const ROOMS = [0.01, 0.02, 0.05].flatMap((echo) => [true, false].map((live) => [echo, live] as const))

test.each(ROOMS)(
  'a loudspeaker that returns at %s is never taken for the child (live: %s)',
  async (...room) => {
    // Nobody speaks here, so any event could only be the loudspeaker hearing itself.
    expect(await lesson(...room)).toEqual({ events: [], toTheEnd: true })
    // Who nods or coughs wants to hear the rest.
    expect(await lesson(...room, '嗯好的')).toEqual({ events: [], toTheEnd: true })
    expect(await lesson(...room, '咳咳咳咳')).toEqual({ events: [], toTheEnd: true })
  },
)

test.each(ROOMS)('over a loudspeaker that returns at %s the child is heard (live: %s)', async (...room) => {
  const { events, toTheEnd } = await lesson(...room, '第三题我不会做')
  // Some of the reading may stand before his words, so just the end of the utterance is compared.
  // It must still be a single one.
  expect([events, toTheEnd]).toEqual([[expect.stringMatching(/第三题我不会做$/)], false])
  expect(await lesson(...room, '停')).toEqual({ events: ['[stop]'], toTheEnd: false })
})

// The child's 0.1 is ten times the echo of 0.01, so the difficulty lies in the moment and not in
// the loudness.
test.each([0, 128, 256, 384])(
  'a short word %d ms after the beginning of a reading is heard without a live line',
  async (after) =>
    expect(await lesson(0.01, false, '停', 0.1, after)).toEqual({ events: ['[stop]'], toTheEnd: false }),
)

// 0.12 is more than the 0.1 with which the child speaks elsewhere, so loudness can't tell the two
// apart.
test.each([true, false])(
  'a loudspeaker louder than the child interrupts itself no longer (live: %s)',
  async (live) => expect(await lesson(0.12, live)).toEqual({ events: [], toTheEnd: true }),
)

test.each([...ROOMS, [0.12, true] as const, [0.12, false] as const])(
  'an echo of %s that is misheard each time interrupts no sentence for ever (live: %s)',
  async (echo, live) => {
    // 这道题 comes back as 这倒提, which no longer matches the text that was read.
    const mishears = { 道: '倒', 题: '提' }
    // 40 seconds and the 25 in `lesson` leave time for sentences that break off and are read
    // again. What counts is that the last one is finished in the end.
    expect(await lesson(echo, live, '', 0, 40_000, mishears)).toEqual({ events: [], toTheEnd: true })
  },
)

test('live recognition hears also who speaks more softly than anybody who interrupts', async () => {
  // 0.015 is just one and a half times the echo.
  expect(await lesson(0.01, true, '第三题我不会做', 0.015)).toEqual({
    events: ['第三题我不会做'],
    toTheEnd: false,
  })
})

/** A teacher says a line in a call and waits for what the child says to it. */
async function exam(line: string, sound: Partial<FakeRoom> = {}, isTale = false) {
  const room = new FakeRoom()
  Object.assign(room, sound)
  room.install()
  const surface = new VoiceSurface('quiz:1', { open: room.open, play: room.play })
  const answers = new SpokenAnswers()
  answers.attach(surface)
  surface.update(listening(answers))
  await answers.connect()
  const got = vi.fn()
  // Not awaited: the line ends only when the test lets time pass, so waiting here would hang. The
  // wait for an answer begins once the line is over, though the child may speak before that.
  void answers
    .say(line)
    .then(() => answers.waitAnswer(180_000, { isTale }))
    .then(got)
  return { room, got, surface, answers }
}

test.each(ROOMS)(
  'the opening line of a teacher that returns at %s is no answer (live: %s)',
  async (echo, live) => {
    const { room, got, surface } = await exam(LESSON.join(''), { echo, live }, true)
    await room.pass(4000)
    // For `replyOf` a nod is filler where a tale is awaited, so this must neither count as the
    // summary nor cut the line short.
    room.say('好的')
    await room.pass(30_000)
    expect([got.mock.calls, room.read.at(-1)]).toEqual([[], LESSON.at(-1)])
    room.say('有点难，第三题没把握')
    await room.pass(12_000)
    expect(got.mock.calls).toEqual([['有点难，第三题没把握']])
    surface.stopAll()
  },
)

test.each(ROOMS)(
  'a short answer over a question that returns at %s is told from it (live: %s)',
  async (echo, live) => {
    // The 五 of the answer 十五 stands in the question too, so shared characters alone don't make
    // something an echo.
    const question = '第一题，答对两题才算完成：小明有三个苹果，妈妈又给了他五个，一共有几个？'
    const { room, got, surface } = await exam(question, { echo, live })
    await room.pass(4000)
    room.say('十五')
    await room.pass(30_000)
    expect(got.mock.calls).toEqual([['十五']])
    surface.stopAll()
  },
)

test.each([
  ['水烧开的时候，温度是多少？', '一百度'],
  // All of its words stand in the question.
  ['这句话用的是比喻还是拟人？', '拟人'],
  ['零除以五没有意义，对不对？', '不对'],
  ['这道题应该选A，还是选B？', '选B'],
])('where no reading comes back, %j may be answered by %j before it ends', async (question, answer) => {
  for (const live of [true, false]) {
    const { room, got, surface } = await exam(question, { live })
    await room.pass(2000)
    room.say(answer)
    await room.pass(12_000)
    // One note with a ✕: the answer broke the question off, and it wasn't read again.
    expect([got.mock.calls, room.read]).toEqual([[[answer]], [`${question}✕`]])
    surface.stopAll()
  }
})

test.each(['下一题', '第二题', '太难了', '帮帮我', '我饿了', '好难'])(
  '%j over a reading is heard',
  async (wish) => {
    for (const live of [true, false])
      expect(await lesson(0, live, wish)).toEqual({ events: [wish], toTheEnd: false })
  },
)

test('the first sentence keeps its beginning, and comes once, however slowly the first line opens', async () => {
  const room = new FakeRoom()
  room.install()
  const surface = new VoiceSurface('kb:1', { open: room.open, play: room.play })
  const events: string[] = []
  surface.update({ onUtterance: (text) => events.push(text) })
  // Six characters take 6 × 256 = 1536 ms to say. After 1500 ms the line opens just before the end
  // of the sentence, after 6000 ms long behind it, so what was said has to be kept until then.
  for (const opening of [1500, 6000]) {
    room.opening = opening
    await surface.toggleCall()
    room.say('第三题怎么做')
    await room.pass(10_000)
    room.say('那第四题呢')
    await room.pass(10_000)
    // Hangs up, so that the next round begins with a new call on the same surface.
    await surface.toggleCall()
  }
  expect(events).toEqual(['第三题怎么做', '那第四题呢', '第三题怎么做', '那第四题呢'])
})

test.each([true, false])(
  'whoever hangs up right behind his last word has said it (live: %s)',
  async (live) => {
    const poem = '床前明月光，疑是地上霜'
    const { room, got, surface } = await exam('请你背一遍。', { live }, true)
    await room.pass(6000)
    room.say(poem)
    // Just as long as the words last. No silence follows that could have ended the utterance
    // before the call does.
    await room.pass(poem.length * 256)
    await surface.toggleCall()
    await room.pass(6000)
    expect(got.mock.calls).toEqual([[poem]])

    // The same for a text that is read aloud: `stop` comes right behind the last word, and `onEnd`
    // must still get all of it, once.
    const onEnd = vi.fn()
    const reading = new ReadingListener({ onHeard: () => {}, onEnd })
    const { hear, notice } = reading
    surface.update({ streamMode: 'live', onUtterance: hear, onStreamText: hear, onNotice: notice })
    reading.attach(surface)
    reading.start()
    await room.pass(1000)
    room.say(poem)
    await room.pass(poem.length * 256)
    reading.stop()
    await room.pass(1000)
    expect(onEnd.mock.calls).toEqual([[poem, false]])
  },
)

test.each([true, false])(
  'what shall be written is, also when the call ends right behind it (live: %s)',
  async (live) => {
    const room = new FakeRoom()
    Object.assign(room, { live })
    room.install()
    const surface = new VoiceSurface('recite-ai:1', { open: room.open, play: room.play })
    const onUtterance = vi.fn()
    surface.update({ obeys: true, onUtterance })
    await surface.toggleCall()
    await room.pass(1000)
    room.say('数学口算一页')
    // Again the length of the six characters, with no pause before hanging up.
    await room.pass(6 * 256)
    await surface.toggleCall()
    await room.pass(6000)
    expect(onUtterance.mock.calls).toEqual([['数学口算一页']])
  },
)

test.each(ROOMS)(
  'a short answer right behind a question that returns at %s and holds it counts (live: %s)',
  async (echo, live) => {
    // 对 occurs twice in the question, so the answer looks like its tail coming back.
    const question = '三角形的内角和是一百八十度，对不对？'
    const { room, got, surface } = await exam(`好的，请你回答下面的问题。${question}`, { echo, live })
    // Steps of 128 ms find the end of the question closely enough for the answer to follow within
    // a fraction of a second.
    while (room.read.at(-1) !== question) await room.pass(128)
    await room.pass(256)
    room.say('对')
    await room.pass(32_000)
    expect(got.mock.calls).toEqual([['对']])
    surface.stopAll()
  },
)

test.each([
  ['不难', true],
  ['都会了', true],
  ['都会了', false],
  ['简单', true],
  ['简单', false],
  ['有点难，第三题没把握', true],
  ['有点难，第三题没把握', false],
  // All of it stands in her line.
  ['这次作业难', true],
  ['这次作业难', false],
])('%j counts also where it begins just before the teacher (live: %s)', async (said, live) => {
  const room = new FakeRoom()
  Object.assign(room, { live })
  room.install()
  const surface = new VoiceSurface('summary:1', { open: room.open, play: room.play })
  const answers = new SpokenAnswers()
  answers.attach(surface)
  surface.update(listening(answers))
  const got = vi.fn()
  // Twice with the same `answers`: neither words nor state of the first call may spill into the
  // second.
  for (let i = 0; i < 2; i++) {
    await answers.connect()
    room.say(said)
    // 不难 lasts 512 ms, so the teacher starts on its last 12; 这次作业难 lasts 1280 ms and is mostly
    // said over her.
    await room.pass(500)
    void answers
      .say('这次作业难不难？具体哪几道题没把握？能想到哪些都说出来。')
      .then(() => answers.waitAnswer(180_000, { isTale: true }))
      .then(got)
    await room.pass(40_000)
    answers.hangUp()
  }
  expect(got.mock.calls).toEqual([[said], [said]])
})

test.each([true, false])('都会了 over the opening line is a whole summary (live: %s)', async (live) => {
  // Once near the beginning of the line and once well into it. Without a question 都会了 is a tale of
  // its own, so nothing more need follow.
  for (const after of [600, 4000]) {
    const { room, got, surface } = await exam(
      '这次作业难不难？具体哪几道题没把握？能想到哪些都说出来。',
      { live },
      true,
    )
    await room.pass(after)
    // Live recognition hears him also where he is no louder than an echo may be.
    room.say('都会了', live ? 0.06 : 0.1)
    await room.pass(9500)
    expect(got.mock.calls).toEqual([['都会了']])
    surface.stopAll()
  }
})

test('a single syllable answers the line behind which it was said, however loud the one before came back', async () => {
  const { room, got, surface, answers } = await exam('好的，请你回答下面的问题。', { echo: 0.05 })
  await room.pass(10_000)
  void answers
    .say('一加一等于几？')
    .then(() => answers.waitAnswer(180_000))
    .then(got)
  await room.pass(6000)
  room.say('二')
  await room.pass(12_000)
  // Nobody answers the first line, and its wait comes back empty. The second has to get 二 although
  // it is one syllable and the line before returned at 0.05.
  expect(got.mock.calls).toEqual([[''], ['二']])
  surface.stopAll()
})

test('who speaks hardly louder than the question came back is heard when it has faded', async () => {
  const question = '三角形的内角和是一百八十度，对不对？'
  const { room, got, surface } = await exam(`好的，请你回答下面的问题。${question}`, {
    echo: 0.05,
    live: false,
  })
  while (room.read.at(-1) !== question) await room.pass(128)
  await room.pass(512)
  // 0.07 against an echo of 0.05, and without a live line to help. He can be told from it only
  // because the question is over by then.
  room.say('对', 0.07)
  await room.pass(32_000)
  expect(got.mock.calls).toEqual([['对']])
  surface.stopAll()
})

test.each([0.009, 0.02])(
  'beside music of %s an answer ends with its words, not where the child thinks',
  async (noise) => {
    const { room, got, surface } = await exam('一加一等于几？', { noise })
    await room.pass(6000)
    // Each part takes 768 ms, which leaves about 2.7 seconds of thinking behind it. That pause
    // must not end the answer, and the music must not keep it open for ever.
    for (const words of ['应该是', '等于二']) {
      room.say(words)
      await room.pass(3500)
    }
    await room.pass(7500)
    expect(got.mock.calls).toEqual([['应该是等于二']])
    surface.stopAll()
  },
)

test.each([true, false])('an echo that is soon cancelled leaves nobody deaf (live: %s)', async (live) => {
  const room = new FakeRoom()
  Object.assign(room, { echo: 0.05, live })
  room.install()
  const surface = new VoiceSurface('kb:1', { open: room.open, play: room.play })
  const onUtterance = vi.fn()
  surface.update({ onUtterance })
  await surface.toggleCall()
  // Nine sentences, so that the reading still goes on when the child speaks after twelve seconds.
  surface.speaker.speak(LESSON.join('').repeat(3), 'm1')
  await room.pass(3000)
  // From here nothing returns. What was learnt from the louder echo must fade within nine seconds,
  // or 0.07 would still be taken for the loudspeaker.
  room.echo = 0
  await room.pass(9000)
  room.say('先读第二题', 0.07)
  await room.pass(8000)
  expect(onUtterance.mock.calls).toEqual([['先读第二题']])
  surface.stopAll()
})

test.each([true, false])('a call dozes off over nobody who speaks on (live: %s)', async (live) => {
  const room = new FakeRoom()
  Object.assign(room, { live })
  // Listening for the wake word begins when the call falls asleep, so its calls are counted in
  // place of looking at the state.
  const kwsStart = vi.fn(async () => ({ ok: true as const }))
  room.install({ kwsStart, kwsStop: async () => true, kwsFeed: () => {} })
  const surface = new VoiceSurface('kb:1', { open: room.open, play: room.play })
  const said: string[] = []
  surface.update({ sleep: true, onUtterance: (text) => said.push(text) })
  await surface.toggleCall()
  // 24 characters eight times are 192, about 49 seconds without a pause. That is longer than the
  // silence which sends the call to sleep below, so speech has to keep it awake.
  const story = '从前有一座山山上有一座庙庙里有一个老和尚在讲故事'.repeat(8)
  room.say(story)
  await room.pass(story.length * 256 + 6000)
  // The story may arrive in several utterances, so their joint length is compared: nothing lost
  // and nothing twice.
  expect([said.join('').length, kwsStart.mock.calls.length]).toEqual([story.length, 0])
  await room.pass(40_000)
  expect(kwsStart).toHaveBeenCalledOnce()
  surface.stopAll()
})

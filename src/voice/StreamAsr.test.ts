/*
 * Checks live recognition by feeding artificial sound frames to a StreamAsr and playing the speech
 * service behind a fake bridge. Frames enter through hear, the fake records what is started,
 * pushed and stopped, and a test sends results back with service.tell or leaves a last answer in
 * service.last. What comes out is collected in commits, partials and broken. That state is shared
 * between the tests and set up afresh before each one, so a test changes the promises in service
 * before the step that is to meet them. The last test calls foldAsrResult directly and needs no
 * sound.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AsrStreamResult } from '../../common/records/voice'
import { fakeBridge } from '../bridge'
import { EMPTY_CAPTION, foldAsrResult } from './caption'
import { settled } from './fakeDevices'
import { StreamAsr, type BrokenTurn } from './StreamAsr'

/**
 * A piece ends one millisecond after it starts unless a test overrides endMs, so a definite one
 * near the start takes just the first 128 ms frame out of the sound that is still uncertain.
 */
const said = (text: string, startMs = 0, definite = true) => ({ text, startMs, endMs: startMs + 1, definite })
const result = (utterances: ReturnType<typeof said>[], text = '', final = false): AsrStreamResult => ({
  text,
  utterances,
  final,
})

/** A recognition that answers what the test lets it. */
let service: {
  started: string[]
  pushed: number[]
  stopped: [string, boolean][]
  /** How many frames had come when the last line was stopped. */
  pushedByThen: number
  last: AsrStreamResult | null
  answered: Promise<void>
  connect: Promise<{ ok: true }>
  push: () => Promise<boolean>
  tell: (result: AsrStreamResult, id?: string) => void
}
const commits: string[] = []
const partials: string[] = []
const broken: BrokenTurn[] = []
let asr: StreamAsr

beforeEach(() => {
  let listener: ((event: AsrStreamResult & { sessionId: string }) => void) | undefined
  // Emptied in place, because the handlers and the tests hold on to these same arrays.
  commits.length = partials.length = broken.length = 0
  service = {
    started: [],
    pushed: [],
    stopped: [],
    pushedByThen: 0,
    last: null,
    answered: Promise.resolve(),
    connect: Promise.resolve({ ok: true }),
    push: () => Promise.resolve(true),
    // The id of the newest line is looked up when the result is told; passing an older id plays a
    // result that comes too late.
    tell: (event, sessionId = service.started.at(-1)!) => listener?.({ ...event, sessionId }),
  }
  fakeBridge({
    onAsrStreamResult: (heard) => {
      // There is room for one listener. A turn unsubscribes when it ends, before the next one
      // opens, so its clean-up can't remove its successor's listener.
      listener = heard
      return () => (listener = undefined)
    },
    onAsrStreamError: () => () => {},
    asrStreamStart: (id) => {
      service.started.push(id)
      return service.connect
    },
    asrStreamPush: (_, pcm) => {
      // The first sample stands for the whole frame, since hear fills each frame with a single
      // value.
      service.pushed.push(new DataView((pcm as Uint8Array).buffer).getInt16(0, true))
      return service.push()
    },
    asrStreamStop: async (id, wait) => {
      service.stopped.push([id, wait])
      service.pushedByThen = service.pushed.length
      // Only a stop that asks for the last answer is held up; one that drops a line returns at
      // once and without a result.
      if (wait) await service.answered
      return { ok: true, seconds: 1, result: wait ? service.last : null }
    },
  })
  asr = new StreamAsr('chat:stream', {
    onCommit: (text) => commits.push(text),
    onPartial: (delta) => partials.push(delta),
    onBroken: (turn) => broken.push(turn),
  })
})
afterEach(() => fakeBridge(null))

/**
 * The frames of one call arrive in a burst, and promises settle only after the last of them. A
 * turn that opens in the burst therefore keeps its frames until the line is connected. Pauses are
 * counted from the length of the frames, not from the clock.
 */
async function hear(loudness: number, frames = 1): Promise<void> {
  for (let i = 0; i < frames; i++) asr.onFrame(new Float32Array(2048).fill(loudness))
  await settled()
}
/**
 * A frame lasts 2048 / 16,000 s = 128 ms, so 20 make 2560 ms and pass the pause of 2500 ms. After
 * 19 it stands at 2432 ms, and a timer is set for the remaining 68 ms.
 */
const QUIET_TURN = 20

test('a turn is handed over once, after the pause, with the words that came last', async () => {
  await hear(0, 3)
  expect(service.started).toEqual([])
  await hear(0.1, 3)
  expect(asr.shouldBypassVad()).toBe(true)
  service.tell(result([said('三加五', 0), said('等', 9, false)]))
  expect(asr.state.getState().caption).toEqual({ committed: '三加五', preview: '等', submitText: '三加五' })
  service.last = result([said('三加五'), said('等于几', 9)], '', true)
  await hear(0, QUIET_TURN - 1)
  expect(commits).toEqual([])
  await hear(0, 1)
  expect([commits, partials]).toEqual([['三加五等于几'], ['三加五', '等于几']])
  expect([asr.state.getState().caption, asr.shouldBypassVad()]).toEqual([EMPTY_CAPTION, true])

  await hear(0.1)
  expect(service.started).toHaveLength(2)
  // The first turn is over, so its id no longer matches and the caption of the second stays empty.
  service.tell(result([said('迟到')]), service.started[0])
  expect(asr.state.getState().caption).toEqual(EMPTY_CAPTION)
})

test('what is said while the last answer is awaited begins the next turn', async () => {
  await hear(0.1, 3)
  service.tell(result([said('三加五')]))
  let answer = () => {}
  service.answered = new Promise((resolve) => (answer = resolve))
  service.last = result([said('三加五')], '', true)
  await hear(0, QUIET_TURN)
  service.pushed.length = 0
  // These frames wait in the old turn and are replayed once it has ended. The silent one opens
  // nothing, so the new line gets 0.2 first.
  for (const loudness of [0, 0.2, 0.3]) await hear(loudness)
  expect(commits).toEqual([])
  answer()
  await settled()
  await hear(0.4)
  expect(commits).toEqual(['三加五'])
  expect([service.started.length, service.pushed]).toEqual([
    2,
    [0.2, 0.3, 0.4].map((loudness) => Math.trunc(Math.fround(loudness) * 32_767)),
  ])

  // Whoever hangs up meanwhile is listened to no longer.
  service.answered = new Promise((resolve) => (answer = resolve))
  void asr.commitNow()
  await hear(0.2)
  // The reset takes the turn away, so the commit finds another state when its answer comes and
  // returns before replaying the frame kept meanwhile.
  asr.reset()
  answer()
  await settled()
  expect(service.started).toHaveLength(2)
})

test('a last sentence that never becomes definite belongs to the turn, once', async () => {
  const left: string[] = []
  // As a screen does that also wants the words of a turn that is broken off.
  asr.state.subscribe(({ caption }, before) => {
    // Committing clears the preview before it empties the caption; in the other order a subscriber
    // like this one would get the last words a second time.
    if (caption === EMPTY_CAPTION && before.caption.preview) left.push(before.caption.preview)
  })
  await hear(0.1, 3)
  service.tell(result([said('三加五', 0)]))
  service.last = result([said('三加五'), said('等于八', 9, false)], '', true)
  await hear(0, QUIET_TURN)
  expect([commits, partials, left]).toEqual([['三加五等于八'], ['三加五', '等于八'], []])
})

test('the pause begins with the last sound, in the middle of a frame, and ends between two', async () => {
  // The second half is silent, so the pause already stands at 64 ms. With 19 quiet frames it
  // reaches 2496 ms, and a timer ends the turn 4 ms later without another frame.
  const last = new Float32Array(2048).fill(0.1, 0, 1024)
  asr.onFrame(last)
  await settled()
  service.tell(result([said('好了')]))
  await hear(0, QUIET_TURN - 1)
  expect(commits).toEqual([])
  await vi.waitFor(() => expect(commits).toEqual(['好了']))
})

test('noise without words never ends a turn', async () => {
  await hear(0.1)
  await hear(0, 60)
  expect([service.stopped, commits, broken]).toEqual([[], [], []])
})

test('in a room that is never quiet a turn ends some seconds behind its last word, when all are certain', async () => {
  await hear(0.1, 8)
  service.tell(result([said('三'), said('加', 9, false)]))
  await hear(0.02, 60)
  // The end lies at 68 frames, 8 + 60, so all sound until now becomes certain and the wordless
  // time starts from nothing. 31 more frames make 3968 ms, the 32nd makes 4096 and passes the
  // limit of 4000.
  const known = result([{ ...said('三加五'), endMs: 68 * 128 }], '', true)
  service.tell(known)
  await hear(0.02, 31)
  // The line says again what it knows.
  service.tell((service.last = known))
  expect(service.stopped).toEqual([])
  await hear(0.02)
  expect([commits, service.pushedByThen]).toEqual([['三加五'], 100])

  // Without the line nobody knows what is a word.
  await hear(0.1)
  service.tell(result([said('四')]))
  service.push = () => Promise.reject(new Error('断了'))
  // Sent alone so that the failed push settles and marks the turn as broken. In one burst with the
  // next 60 the turn would still count as wordless and end.
  await hear(0.02)
  await hear(0.02, 60)
  expect([commits.length, broken]).toEqual([1, []])
})

/**
 * Leaves out the 44 bytes of the header and counts two bytes to a sample.
 */
const secondsOf = ({ sound }: BrokenTurn) => (sound.length - 44) / 2 / 16_000

test('a turn whose line breaks goes on to its end, and comes as what is certain and the sound of the rest', async () => {
  await hear(0.1, 10)
  // Whole frames are dropped until 900 ms are covered: seven reach 896, so the eighth goes too.
  service.tell(result([{ ...said('三加五'), endMs: 900 }, said('等', 1000, false)]))
  service.push = () => Promise.reject(new Error('断了'))
  await hear(0.1, 5)
  expect([asr.state.getState().caption.preview, asr.shouldBypassVad()]).toEqual(['等', true])
  await hear(0, QUIET_TURN)
  expect([service.started.length, commits]).toEqual([1, []])
  expect(broken).toMatchObject([{ certain: '三加五', seen: '等' }])
  // 35 frames of 0.128 s without the 8 that are certain.
  expect(secondsOf(broken[0]!)).toBeCloseTo(27 * 0.128)
  expect(asr.state.getState().caption).toEqual(EMPTY_CAPTION)
})

test('without its last answer a turn counts as broken, unless all of it is certain', async () => {
  await hear(0.1, 4)
  service.tell(result([{ ...said('好了'), endMs: 600 }]))
  await hear(0, QUIET_TURN)
  expect([commits, broken]).toEqual([['好了'], []])
  await hear(0.1, 4)
  // Text without pieces has no end time, so no sound is dropped; the four loud frames remain and
  // make the turn a broken one.
  service.tell(result([], '半句'))
  await asr.commitNow()
  expect([commits.length, broken]).toMatchObject([1, [{ certain: '', seen: '半句' }]])
})

test('a sentence whose line is refused after others had worked is not lost', async () => {
  await hear(0.1)
  service.tell(result([said('一')]))
  await asr.commitNow()
  let refuse = (_: Error) => {}
  // As an earlier line had connected, the refused turn is kept as broken and goes on collecting:
  // 20 loud frames and 20 quiet ones.
  service.connect = new Promise((_, reject) => (refuse = reject))
  broken.length = 0
  await hear(0.1, 20)
  refuse(new Error('断网'))
  await settled()
  await hear(0, QUIET_TURN)
  expect(broken.map(secondsOf)).toEqual([expect.closeTo(40 * 0.128)])
  expect([asr.state.getState().degraded, asr.shouldBypassVad()]).toEqual([true, false])
})

test('what is said while the first line connects follows in its order, from the first word on', async () => {
  let connected = (_: { ok: true }) => {}
  service.connect = new Promise((resolve) => (connected = resolve))
  for (let i = 1; i <= 10; i++) await hear(i / 10)
  expect(service.pushed).toEqual([])
  connected({ ok: true })
  await settled()
  expect(service.pushed).toEqual(
    [1, 2, 3, 4, 5, 6, 7, 8, 9, 10].map((n) => Math.trunc(Math.fround(n / 10) * 32_767)),
  )
})

test('a line that never opens is given up at once, one that breaks after the third time', async () => {
  service.push = () => Promise.reject(new Error('断了'))
  // No result is told in between, as that would set the count of failures back to nothing.
  for (let failures = 1; failures <= 3; failures++) {
    expect(asr.state.getState().degraded).toBe(false)
    await hear(0.1)
    await hear(0, QUIET_TURN)
  }
  expect(asr.state.getState().degraded).toBe(true)
  await hear(0.1)
  expect([service.started.length, service.stopped.length, broken.length]).toEqual([3, 3, 3])

  const refused = new StreamAsr('x', { onCommit: () => {}, onBroken: () => {} })
  // This instance has never been connected, so one failure is enough: the turn is dropped and
  // nothing is handed over.
  service.connect = Promise.reject(new Error('未配置'))
  refused.onFrame(new Float32Array(2048).fill(0.1))
  await settled()
  expect([refused.state.getState().degraded, refused.shouldBypassVad()]).toEqual([true, false])
})

test('who was refused while his key was being opened is heard live in the next call', async () => {
  // A refusal of this kind leaves the state undegraded, so the next loud frame may open a line
  // again.
  service.connect = Promise.reject(new Error('电脑刚启动，还在打开保存好的 API Key，请过一分钟再试'))
  await hear(0.1)
  expect(asr.shouldBypassVad()).toBe(false)
  service.connect = Promise.resolve({ ok: true })
  await hear(0.1)
  expect(asr.shouldBypassVad()).toBe(true)
})

test('a turn that is dropped while it connects leaves no line open', async () => {
  let connected = (_: { ok: true }) => {}
  service.connect = new Promise((resolve) => (connected = resolve))
  await hear(0.1)
  asr.reset()
  connected({ ok: true })
  await settled()
  // The first stop comes from the reset, the second once the connection is there, since the first
  // may have come too early to close anything.
  expect(service.stopped).toEqual([
    [service.started[0], false],
    [service.started[0], false],
  ])
  expect(asr.shouldBypassVad()).toBe(false)
})

test('pieces are put in order and told once', () => {
  const previous = { ...EMPTY_CAPTION, submitText: '旧' }
  // The pieces are sorted by their start, a repeated one counts once and an empty one adds
  // nothing.
  expect(foldAsrResult(result([said('乙', 5), said('甲'), said('甲'), said('')]), previous).committed).toBe(
    '甲乙',
  )
  expect(foldAsrResult(result([], ' 全文 ', true), previous).submitText).toBe('全文')
  expect(foldAsrResult(result([said('正', 0, false)]), previous)).toEqual({
    committed: '',
    preview: '正',
    submitText: '旧',
  })
})

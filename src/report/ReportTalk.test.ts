/*
 * Tests `ReportTalk` on its own: the order of loading, counting, asking and saving, and what
 * remains after a stop, a failure, a clearing or an unreadable file. Each test makes a fresh talk
 * over a fake bridge whose functions it can delay, reject or feed with pieces of an answer. Fake
 * timers make the delayed saving exact, so time passes only where a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ReportSession } from '../../common/records/conversation'
import { fakeBridge } from '../bridge'
import type { ReportFacts } from './facts'
import { ReportTalk } from './ReportTalk'

/**
 * A total of 0 is what makes the facts empty, and empty facts keep a question from being sent.
 */
const facts = (total = 3): ReportFacts => ({
  facts: `共 ${total} 条`,
  scope: '最近 7 天',
  total,
  empty: !total,
})
/**
 * Covers the rules of the history in one talk: an answer longer than the 1500 characters that go
 * along, and an interrupted one that is left out.
 */
const stored: ReportSession = {
  id: 'report',
  createdAt: 1,
  updatedAt: 1,
  messages: [
    { id: 'u', role: 'user', text: '以前问的' },
    { id: 'a', role: 'ai', text: '长'.repeat(2000) },
    { id: 'b', role: 'ai', text: '停在这里', interrupted: true },
  ],
}

/**
 * A promise that the test settles when it wants to. The placeholder is replaced at once, because a
 * promise runs its executor synchronously.
 */
function later<T>() {
  let resolve = (_value: T) => {}
  const promise = new Promise<T>((done) => (resolve = done))
  return { promise, resolve }
}

const askReport = vi.fn<(...args: unknown[]) => Promise<string>>()
const saveReportSession = vi.fn<(session: ReportSession) => Promise<true>>()
const stopChat = vi.fn(() => Promise.resolve<true>(true))
/**
 * Filled when a stream registers its listener, so a test can send pieces only after a question has
 * got that far.
 */
let onDelta: (id: string, piece: string) => void
let onFinish: (id: string, reason: string) => void
let load: () => Promise<ReportSession | null>

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  // A copy for each reading, so no test can change `stored` for the next.
  load = () => Promise.resolve(structuredClone(stored))
  saveReportSession.mockResolvedValue(true)
  fakeBridge({
    askReport,
    saveReportSession,
    stopChat,
    // Looks up `load` at the time of the call, which lets a test replace it after the bridge is in
    // place.
    loadReportSession: () => load(),
    onKbDelta: (listener) => ((onDelta = listener), () => {}),
    onKbFinish: (listener) => ((onFinish = listener), () => {}),
  })
})
afterEach(() => {
  vi.useRealTimers()
  fakeBridge(null)
})

const texts = (talk: ReportTalk) => talk.state.getState().messages.map(({ text }) => text.slice(0, 6))
/**
 * Throws when nothing has been saved yet, so it also proves that a save took place.
 */
const saved = () => saveReportSession.mock.lastCall![0].messages

test('a question waits for the earlier talk and the facts, and comes behind them', async () => {
  const earlier = later<ReportSession>()
  const counted = later<ReportFacts>()
  load = () => earlier.promise
  askReport.mockResolvedValue('很稳')
  const talk = new ReportTalk()
  const asked = talk.ask(' 这周呢 ', () => counted.promise)
  // The first call marks the talk as busy before it waits for anything, so the second is refused
  // at once.
  expect(await talk.ask('又一个', () => counted.promise)).toBe(false)
  counted.resolve(facts())
  // Far beyond the 900 ms of the delayed saving: although the facts are there, nothing is sent or
  // written until the earlier talk has come.
  await vi.advanceTimersByTimeAsync(5000)
  expect([askReport.mock.calls, saveReportSession.mock.calls]).toEqual([[], []])
  earlier.resolve(structuredClone(stored))
  expect(await asked).toBe(true)
  const history = [
    { role: 'user', text: '以前问的' },
    { role: 'ai', text: '长'.repeat(1500) },
  ]
  // The first argument is a generated id and is left out. The last is undefined because this
  // answer starts from nothing.
  expect(askReport.mock.lastCall!.slice(1)).toEqual(['这周呢', '共 3 条', history, undefined])
  await vi.advanceTimersByTimeAsync(900)
  expect(saved().map(({ text }) => text.slice(0, 6))).toEqual([
    '以前问的',
    '长长长长长长',
    '停在这里',
    '这周呢',
    '很稳',
  ])
})

test('without anything to count nothing is asked', async () => {
  const talk = new ReportTalk()
  expect(await talk.ask('今天呢', () => Promise.resolve(facts(0)))).toBe(false)
  expect(askReport).not.toHaveBeenCalled()
  // The question and its empty reply are taken back, which leaves the three stored messages.
  expect(texts(talk)).toHaveLength(3)
  expect(talk.state.getState()).toMatchObject({
    running: false,
    notice: '最近 7 天里还没有可分析的数据（没有提问记录、作业记录，也没有错题）',
  })
})

test('a stopped answer keeps what has come and goes on from there with the same facts', async () => {
  const talk = new ReportTalk()
  const count = vi.fn(() => Promise.resolve(facts()))
  askReport.mockImplementationOnce(async (id) => {
    onDelta(id as string, '数学')
    // Stopping comes before the rejection, so the talk treats it as wanted and shows no error.
    talk.stop()
    throw new Error('已终止本次请求')
  })
  await talk.ask('哪一科', count)
  expect(stopChat).toHaveBeenCalledWith([expect.stringMatching(/^r/)])
  expect(talk.state.getState()).toMatchObject({ error: '', running: false })
  expect(talk.state.getState().messages.at(-1)).toMatchObject({ text: '数学', interrupted: true })

  askReport.mockImplementationOnce(async (id) => {
    onDelta(id as string, '最多')
    // Ends the stream as cut off, so the answer can still go on and `unfinishedId` stays set after
    // the call returns.
    onFinish(id as string, 'length')
    return '最多'
  })
  await talk.goOn()
  // The last argument is the text so far, which tells the model where to go on; the new piece is
  // then joined to it as 数学 + 最多.
  expect(askReport.mock.lastCall!.slice(1)).toEqual(['哪一科', '共 3 条', expect.any(Array), '数学'])
  // The counted facts are kept with the question, so both halves of the answer speak of the same
  // numbers.
  expect(count).toHaveBeenCalledOnce()
  const { messages, unfinishedId } = talk.state.getState()
  expect(messages.at(-1)).toEqual({
    id: unfinishedId,
    role: 'ai',
    text: '数学最多',
    at: expect.any(Number) as number,
  })
})

test('a failed question says why, and is asked again as it was', async () => {
  const talk = new ReportTalk()
  askReport.mockRejectedValueOnce(new Error('余额不足')).mockResolvedValueOnce('好')
  await talk.ask('怎么样', () => Promise.resolve(facts()))
  expect(talk.state.getState().error).toContain('余额')
  await talk.goOn()
  // The error text stood in the reply but was never taken as part of the answer, so there is
  // nothing to continue from.
  expect(askReport.mock.lastCall!.slice(1)).toEqual(['怎么样', '共 3 条', expect.any(Array), undefined])
  expect(texts(talk).slice(3)).toEqual(['怎么样', '好'])
  expect(talk.state.getState()).toMatchObject({ error: '', unfinishedId: '' })
})

test('whoever leaves stops the answer and stores it as far as it has come', async () => {
  const talk = new ReportTalk()
  const answer = later<string>()
  askReport.mockImplementationOnce((id) => {
    onDelta(id as string, '先说')
    return answer.promise
  })
  void talk.ask('怎么样', () => Promise.resolve(facts()))
  // Well before the 900 ms, so this save can only be the one made right before the question is
  // sent.
  await vi.advanceTimersByTimeAsync(60)
  // The question doesn't wait for its answer.
  expect(saved()).toContainEqual(expect.objectContaining({ text: '怎么样' }))
  talk.leave()
  await vi.advanceTimersByTimeAsync(0)
  expect(stopChat).toHaveBeenCalled()
  // The request never settles here. A message still being written is stored as interrupted, so the
  // file doesn't depend on the end of the request.
  expect(saved().at(-1)).toMatchObject({ text: '先说', interrupted: true })
})

test('a cleared talk stays empty, also when its answer comes late', async () => {
  const talk = new ReportTalk()
  const answer = later<string>()
  askReport.mockReturnValueOnce(answer.promise)
  const asked = talk.ask('怎么样', () => Promise.resolve(facts()))
  await vi.advanceTimersByTimeAsync(0)
  // Clearing also lets go of the stream, and whatever a released stream brings later is ignored.
  await talk.clear()
  answer.resolve('很好')
  await asked
  // Long enough for a delayed save to run, had the late answer caused one.
  await vi.advanceTimersByTimeAsync(5000)
  expect([talk.state.getState().messages, saved()]).toEqual([[], []])
})

test('nothing is written over a talk that cannot be read', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  load = () => Promise.reject(new Error('文件正被占用'))
  askReport.mockResolvedValue('好')
  const talk = new ReportTalk()
  // The question is answered although the earlier talk failed to load; only the saving is held
  // back.
  await talk.ask('怎么样', () => Promise.resolve(facts()))
  await vi.advanceTimersByTimeAsync(900)
  expect(saveReportSession).not.toHaveBeenCalled()
  talk.close()
  // Closing can't wait for another reading, so just the new question and answer are written,
  // marked with `behindStored`.
  expect(saveReportSession.mock.lastCall![0]).toMatchObject({ behindStored: true, messages: [{}, {}] })
  load = () => Promise.resolve(structuredClone(stored))
  await talk.save()
  // Once reading works, saving first puts the three earlier messages in front of the two new ones.
  expect(saved()).toHaveLength(5)
})

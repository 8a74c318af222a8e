/*
 * Runs a Recorder on a fake microphone and fake timers, from the press to the finished WAV. Blocks
 * of 4096 samples are fed by hand, so lengths and sizes can be worked out exactly. Two tests let
 * the microphone hang or fail, and expect a sentence for the pupil and a recorder that can start
 * again. The last one checks the 16-bit samples and the header.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { encodeWav16, toPcm16 } from './audio'
import { FakeMicrophone } from './fakeDevices'
import { describeMicError } from './microphone'
import { Recorder } from './Recorder'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const wait = (ms: number) => void vi.advanceTimersByTime(ms)

test('what was said between two presses comes as a recording at 16 kHz', async () => {
  const microphone = new FakeMicrophone(48_000)
  const recorder = new Recorder(microphone.open)
  expect(await recorder.start()).toBe(true)
  // 24 blocks at 48 kHz last 2.048 s. At 16 kHz that makes 32 768 samples of two bytes each behind
  // a header of 44; an amplitude of 0.1 times 400 gives the level 40.
  microphone.hear(0.1, 24, wait)
  expect(recorder.state.getState()).toMatchObject({ recording: true, elapsed: 2, level: 40 })
  const { wav, duration } = recorder.stop()!
  expect(duration).toBeCloseTo(2.048)
  expect(wav.length).toBe(44 + 2 * 32_768)
  expect([microphone.live, recorder.state.getState().recording]).toEqual([0, false])
})

test('a clock that is set back while he speaks makes no sentence too short', async () => {
  const microphone = new FakeMicrophone()
  const recorder = new Recorder(microphone.open)
  await recorder.start()
  microphone.hear(0.1, 4, wait)
  // The length is summed from samples over rate, 8 × 4096 / 16 000 = 2.048 s, so the jump of an
  // hour leaves no trace in it.
  vi.setSystemTime(Date.now() - 3_600_000)
  microphone.hear(0.1, 4, wait)
  expect(recorder.stop()?.duration).toBeCloseTo(2.048)
})

test('a press that was too short gives nothing, and one that ends before the microphone opens leaves it off', async () => {
  const microphone = new FakeMicrophone()
  const recorder = new Recorder(microphone.open)
  await recorder.start()
  // One block lasts 0.256 s, less than the half second a recording needs.
  microphone.hear(0.1, 1, wait)
  expect(recorder.stop()).toBeUndefined()

  microphone.waiting = []
  const started = recorder.start()
  expect(recorder.stop()).toBeUndefined()
  microphone.waiting.forEach((grant) => grant())
  expect([await started, microphone.live, recorder.active]).toEqual([false, 0, false])
})

test('a microphone that never answers is given up, let go when it comes after all, and can be tried again', async () => {
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => {} } })
  const microphone = new FakeMicrophone()
  const recorder = new Recorder(microphone.open)
  microphone.waiting = []
  // The expectation is attached before the time runs on; otherwise the rejection would come while
  // nothing handles it.
  const refused = expect(recorder.start()).rejects.toThrow('麦克风打不开：它一直没有反应，请再试一次')
  await vi.advanceTimersByTimeAsync(20_000)
  await refused
  expect([recorder.active, recorder.state.getState().opening]).toEqual([false, false])
  microphone.waiting.forEach((grant) => grant())
  await vi.advanceTimersByTimeAsync(0)
  expect(microphone.live).toBe(0)
  microphone.waiting = undefined
  expect(await recorder.start()).toBe(true)
})

test('a microphone that fails is explained, and can be tried again', async () => {
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => {} } })
  const microphone = new FakeMicrophone()
  const recorder = new Recorder(microphone.open)
  microphone.failure = new DOMException('Requested device not found', 'NotFoundError')
  await expect(recorder.start()).rejects.toThrow('没找到麦克风：请确认电脑上插好了录音设备')
  microphone.failure = undefined
  expect(await recorder.start()).toBe(true)
  expect([describeMicError(new Error('坏了')), describeMicError(null)]).toEqual([
    '麦克风打不开：坏了',
    '麦克风打不开：未知原因',
  ])
  vi.stubGlobal('navigator', {})
  expect(describeMicError(null)).toMatch(/^这个页面不能调用麦克风/)
})

test('samples become 16-bit numbers behind the header of a recording', () => {
  const samples = new Float32Array([0, 1, -1, 2, 0.5])
  const pcm = [...new Int16Array(toPcm16(samples).buffer)]
  // Values beyond 1 are clamped, and 0.5 × 32 767 = 16 383.5 loses its fraction.
  expect(pcm).toEqual([0, 32_767, -32_768, 32_767, 16_383])
  const view = new DataView(encodeWav16(samples).buffer)
  // Five samples make 10 bytes of data, told at offset 40; offset 4 holds the whole 54 bytes less
  // the first 8.
  expect([view.getUint32(4, true), view.getUint32(24, true), view.getUint32(40, true)]).toEqual([
    46, 16_000, 10,
  ])
})

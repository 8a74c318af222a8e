/*
 * Feeds `CallVad` frames of a chosen loudness and compares the order of its events. At 16 kHz a
 * frame of 2048 samples lasts 128 ms, so limits take effect at the next whole frame: 280 ms of
 * speech needs three frames, 900 ms of silence needs eight. The detector counts time by the sound
 * it has heard, so `hear` is what moves it on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CallVad } from './CallVad'
import { FakeMicrophone } from './fakeDevices'

// Who lets calls doze off later gets what was said as soon.
vi.mock('./CallSleep', () => ({ DOZE_SECONDS: 120 }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function listening(rate?: number) {
  const microphone = new FakeMicrophone(rate)
  const vad = new CallVad(microphone.open)
  const events: string[] = []
  const frames: number[] = []
  await vad.start({
    onFrame: ({ length }) => frames.push(length),
    onSpeechStart: () => events.push('start'),
    onUtterance: (wav, seconds) => {
      // 44 bytes are the WAV header, and 16,000 samples of two bytes make 32,000 bytes a second.
      expect((wav.length - 44) / 32_000).toBeCloseTo(seconds, 2)
      events.push(seconds.toFixed(1))
    },
    onBargeIn: () => events.push('barge-in'),
  })
  const hear = (loudness: number, ms: number) =>
    microphone.hear(loudness, Math.round(ms / (2048_000 / (rate ?? 16_000))), (time) =>
      vi.advanceTimersByTime(time),
    )
  return { vad, microphone, events, frames, hear }
}

test('an utterance comes with what was said before it was noticed and ends with the silence', async () => {
  const { hear, events, vad } = await listening()
  hear(0.1, 256)
  // Two loud frames count 256 ms, short of 280, and the first quiet one takes all of it back.
  hear(0, 256)
  expect(events).toEqual([])
  hear(0, 1280)
  hear(0.1, 1280)
  expect(events).toEqual(['start'])
  expect(vad.state.getState().userSpeaking).toBe(true)
  hear(0, 1024)
  // 0.9 s before, of which 0.4 s were loud, 0.9 s more speech and 1 s of silence.
  expect(events).toEqual(['start', '2.8'])
  expect(vad.state.getState().userSpeaking).toBe(false)
})

test('endless speech is handed over every half minute', async () => {
  const { hear, events } = await listening()
  // 313 frames: 3 before the start and 219 after it reach the limit of 28 s, giving 28.4 s. The
  // other 91 and 8 silent ones give 12.7 s, so nothing is lost between the two.
  hear(0.1, 40_000)
  hear(0, 1024)
  expect(events).toEqual(['start', '28.4', 'start', '12.7'])
})

test('while the system speaks only a determined voice interrupts it', async () => {
  const { hear, events, vad } = await listening()
  vad.setAiSpeaking(true)
  hear(0.03, 384)
  expect(events).toEqual([])
  // The grace of 500 ms ends with the first of these frames, and two frames at 0.02 or more make
  // the barge-in. It comes once per speech of the system, and 0.03 stays below the 0.04 that a
  // start needs.
  hear(0.03, 640)
  hear(0.03, 1280)
  expect(events).toEqual(['barge-in'])
  vad.setAiSpeaking(false)
  vad.setOutputActive(true)
  hear(0.03, 1280)
  expect(events).toEqual(['barge-in'])
  hear(0.05, 512)
  expect(events).toEqual(['barge-in', 'start'])
})

test('when the system begins to speak only who is louder than any echo interrupts it', async () => {
  const { hear, events, vad } = await listening()
  vad.setAiSpeaking(true)
  hear(0.07, 384)
  expect(events).toEqual([])
  vad.setAiSpeaking(true)
  hear(0.1, 256)
  vad.setAiSpeaking(false)
  // The 256 ms counted during output carry over; one more frame makes 384, enough for the 280 that
  // hold once the system is silent.
  hear(0.1, 128)
  expect(events).toEqual(['barge-in', 'start'])
})

test('a mute drops what is being said and waits, unless the system begins to speak', async () => {
  const { hear, events, frames, vad } = await listening()
  hear(0.1, 512)
  vad.muteFor(2500)
  hear(0.1, 1024)
  expect(events).toEqual(['start'])
  // Muted frames still reach `onFrame`: 4 before the mute and 8 during it.
  expect(frames).toHaveLength(12)
  // Cuts the mute from 3012 ms of heard sound down to 2036, so the next 1024 ms hold enough speech
  // for a start.
  vad.setAiSpeaking(true)
  vad.setAiSpeaking(false)
  hear(0.1, 1024)
  expect(events).toEqual(['start', 'start'])
})

test('a clock that is set back makes nobody deaf', async () => {
  const { hear, events, vad } = await listening()
  vad.setAiSpeaking(true)
  vad.setAiSpeaking(false)
  vi.setSystemTime(Date.now() - 3_600_000)
  hear(0.1, 1280)
  expect(events).toEqual(['start'])
})

test('a device that runs at 48 kHz delivers 16 kHz', async () => {
  const { hear, events, frames } = await listening(48_000)
  hear(0.1, 1000)
  hear(0, 1000)
  // 2048 samples at 48 kHz shrink to a third, rounded up to 683.
  expect(new Set(frames)).toEqual(new Set([683]))
  expect(events).toHaveLength(2)
})

test('a microphone that opens after hanging up is let go at once, and two starts open one', async () => {
  const microphone = new FakeMicrophone()
  microphone.waiting = []
  const vad = new CallVad(microphone.open)
  const handlers = { onSpeechStart: () => {}, onUtterance: () => {} }
  const overtaken = vad.start(handlers)
  vad.stop()
  // The second start finds the line already wanted and answers true without opening another
  // microphone.
  const again = [vad.start(handlers), vad.start(handlers)]
  microphone.waiting.forEach((grant) => grant())
  expect([await overtaken, ...(await Promise.all(again))]).toEqual([false, true, true])
  expect([microphone.opened, microphone.live, vad.state.getState().listening]).toEqual([2, 1, true])
  vad.stop()
  expect(microphone.live).toBe(0)
})

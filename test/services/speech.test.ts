/*
 * Checks the generated samples by measuring the sound itself, then feeds one-second pieces to both
 * kinds of listening; the live listener carries its sentence and its silence from one call to the
 * next, so the order of the calls matters.
 */
import { expect, test } from 'vitest'
import { LiveListener, hearRecording, speak } from './speechSamples'

const samplesOf = (wav: Buffer) =>
  Array.from({ length: (wav.length - 44) / 2 }, (_, i) => wav.readInt16LE(44 + i * 2) / 32_768)

test('a text sounds softly, without clipping or clicks, and ends in silence', () => {
  const text = '我们先看题目：小明有十二个苹果，分给三个同学，每人分到几个？'
  const samples = samplesOf(speak(text))
  const peak = samples.reduce((most, value) => Math.max(most, Math.abs(value)), 0)
  const jump = samples.reduce((most, value, i) => Math.max(most, Math.abs(value - (samples[i - 1] ?? 0))), 0)
  expect(peak).toBeGreaterThan(0.15)
  expect(peak).toBeLessThan(0.7)
  expect(jump).toBeLessThan(0.1)
  expect(Math.abs(samples.at(-1)!)).toBeLessThan(0.001)
  // 26 characters of 0.19 s, 4 marks of 0.28 s and 0.55 s around them make 6.61 s, about 0.22 s
  // for each of the 30.
  expect(samples.length / 24_000 / text.length).toBeCloseTo(0.22, 1)
})

test('a voice is understood sentence by sentence, and a quiet room says nothing', () => {
  const voice = speak('一二三四五六七八').subarray(44, 44 + 32_000)
  const quiet = Buffer.alloc(32_000)
  expect(hearRecording(quiet, 16_000)).toBe('')
  expect(hearRecording(voice, 16_000)).toMatch(/[？。]$/)

  const live = new LiveListener()
  expect(live.hear(quiet).text).toBe('')
  // One second of voice at 5 characters a second shows the first 5 characters.
  expect(live.hear(voice)).toMatchObject({
    text: expect.stringMatching(/^.{5}$/) as string,
    utterances: [{ definite: false }],
  })
  // One second of quiet is more than the 0.8 s that end a sentence.
  expect(live.hear(quiet).utterances).toMatchObject([{ definite: true }])
  live.hear(voice)
  // The empty piece completes the second sentence without any silence.
  expect(live.hear(Buffer.alloc(0)).text).toMatch(/^[^？。]+[^]*[？。].+[？。]$/)
})

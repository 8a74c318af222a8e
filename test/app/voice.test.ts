/*
 * Tries the voice surface inside the real page: its source is bundled in memory, added as a
 * script, and driven through `window.surface`. The first test records one sentence between two
 * presses, the second holds a call with turns, answers and an interruption. Both use the same
 * surface and the same `told` array in the page, which the tests read from outside. The microphone
 * is a sound file, and the device watch is set up before the surface is made, so that open devices
 * can be listed afterwards.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'esbuild'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { VoiceSurface } from '../../src/voice/VoiceSurface'
import { ROOT } from '../../scripts/setup/root.mjs'
import { speak } from '../services/speechSamples'
import { openDevices, speaks, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

declare global {
  interface Window {
    /**
     * The bundle puts its exports into a global of this name, so it must match `globalName` in the
     * build below.
     */
    voice: { VoiceSurface: typeof VoiceSurface }
    surface: VoiceSurface
    /** What the surface handed to its screen. */
    told: string[]
  }
}

const folder = mkdtempSync(join(tmpdir(), 'voice-'))
let pupil: Pupil

beforeAll(async () => {
  // Talks without a pause, until a test silences him.
  const microphone = join(folder, 'microphone.wav')
  writeFileSync(microphone, speak('这道题我不太会能给我一点提示吗'))
  const { outputFiles } = await build({
    entryPoints: [join(ROOT, 'src/voice/VoiceSurface.ts')],
    bundle: true,
    write: false,
    outdir: folder,
    format: 'iife',
    globalName: 'voice',
    jsx: 'automatic',
    target: 'chrome140',
    resolveExtensions: ['.ts', '.tsx', '.js'],
  })
  pupil = await startPupil({
    week: false,
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
  // The build may yield more than one file, such as a style sheet; the page needs the script.
  await pupil.page.addScriptTag({ content: outputFiles.find(({ path }) => path.endsWith('.js'))!.text })
  await watchDevices(pupil.page)
  await pupil.page.evaluate(() => {
    window.told = []
    window.surface = new window.voice.VoiceSurface('kb:test')
    window.surface.update({ onUtterance: (text) => void window.told.push(text) })
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const told = () => pupil.page.evaluate(() => window.told)

test('a sentence between two presses is recognised, and the microphone is off again', async () => {
  const { page, speech } = pupil
  await page.evaluate(() => window.surface.toggleMic())
  const recorded = () => page.evaluate(() => window.surface.recorder.state.getState())
  await until('the voice to be heard', async () => (await recorded()).level > 5)
  await until('a second of it', async () => (await recorded()).elapsed >= 1)
  await page.evaluate(() => window.surface.toggleMic())
  // Read once without polling: the second press must have handed over its text by the time its
  // promise settles.
  expect(await told()).toHaveLength(1)
  expect([speech.recognitions.at(-1)!.live, await openDevices(page)]).toEqual([false, []])
})

test('a call understands a turn, reads the answer, and falls silent when the pupil speaks again', async () => {
  const { page, speech } = pupil
  await page.evaluate(() => {
    const { surface } = window
    // `course` and `told` are one array, so what is pushed here is what the test reads outside. A
    // fresh one drops the sentence of the test before.
    const course: string[] = (window.told = [])
    const onUtterance = () => {
      course.push('turn')
      surface.speaker.tryBegin('answer')
      // The clause of 5 characters comes 40 times, which makes about 200: long enough that the
      // answer is still being spoken when the pupil cuts in.
      surface.speaker.streamFeed(`先看题目给了什么，${'再想一想，'.repeat(40)}。`)
    }
    surface.update({ onUtterance })
    // Only changes are noted, by comparing the state with the one before; otherwise every update
    // during playback would add a word.
    surface.speaker.state.subscribe((now, before) => {
      if (now.isPlaying && !before.isPlaying) course.push('answer')
      if (!now.speakingId && before.speakingId) course.push('silence')
    })
    // Returned so that the evaluation waits for the call to be set up.
    return surface.toggleCall()
  })
  const course = async () => (await told()).join(' ')
  await until('him to be heard', () =>
    page.evaluate(() => window.surface.call.vad.state.getState().userSpeaking),
  )
  // The pause ends the pupil's turn, which brings the answer; his voice afterwards must silence
  // it.
  await speaks(page, false)
  await expect.poll(course).toMatch(/turn answer/)
  await speaks(page, true)
  // Playback may stop and start between pieces of one answer, so "turn answer answer silence" is
  // as good as "turn answer silence".
  await expect.poll(course).toMatch(/turn (?:answer )+silence/)
  await speaks(page, false)
  await expect.poll(course).toMatch(/turn (?:answer )+silence turn/)
  // Recognition must still be running after the interruption, since the call goes on until it is
  // toggled off.
  expect(speech.recognitions.at(-1)!.live).toBe(true)
  await page.evaluate(() => window.surface.toggleCall())
  expect(await openDevices(page)).toEqual([])
  // Polled, unlike the devices, because the service learns of the closing over its connection.
  await until('recognition to be left alone', () => speech.recognitions.at(-1)!.closed)
})

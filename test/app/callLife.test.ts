/*
 * Follows a call through silence, waking, the loss of its microphone and a rival for the voice.
 * The page gets a microphone made of Web Audio and a clock that the test moves, so neither a
 * device nor real waiting is needed. The tests go in order: the second ends the call that the
 * first began, and the third starts one beside a homework.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { spoken } from '../../main/voice/toneModel'
import { openDevices, speaks } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'
import { applicationThatHears } from './wakeWord'

declare global {
  interface Window {
    /** Lets the microphone hear samples at 16 kHz, again and again. */
    sound(samples: number[]): void
  }
}

let pupil: Pupil
let page: Page

beforeAll(async () => {
  pupil = await startPupil({ main: await applicationThatHears() })
  page = pupil.page
  // The function is sent to the page as text and can use only what exists there. It has to run
  // before the first call asks for a microphone.
  await page.evaluate(giveMicrophone)
  await page.clock.install()
})

/** A microphone in which only the test speaks. */
function giveMicrophone(): void {
  window.tracks = []
  navigator.mediaDevices.getUserMedia = () => {
    const context = new AudioContext({ sampleRate: 16_000 })
    const line = context.createMediaStreamDestination()
    // Kept for the tests, which end a track by hand.
    window.tracks.push(...line.stream.getTracks())
    // Each new microphone replaces `sound`, so samples go to the one opened last.
    window.sound = (samples) => {
      const buffer = context.createBuffer(1, samples.length, 16_000)
      buffer.copyToChannel(Float32Array.from(samples), 0)
      const source = context.createBufferSource()
      source.buffer = buffer
      source.loop = true
      source.connect(line)
      source.start()
    }
    return Promise.resolve(line.stream)
  }
}

const act = (name: string) => page.locator(`[data-act="${name}"]`).first()
const phase = (name: string) => page.locator(`[data-act="call-stage"][data-phase="${name}"]`).waitFor()

test('a call that nobody speaks in dozes off, and wakes up by its name', async () => {
  await act('nav-chat').click()
  await act('chat-call').click()
  await phase('listening')
  // Jumps over 31 seconds of silence, which is long enough for the call to doze off.
  await page.clock.fastForward(31_000)
  await phase('sleeping')
  // On a busy machine a sound may have gaps: then he says it again, with time to be answered in between.
  await page.evaluate((samples) => window.sound(samples), [...spoken(undefined, 8)])
  await page.getByText('收到，需要做什么？').waitFor()
  await speaks(page, false)
  await phase('listening')
  // The end of the phrase is no question.
  expect(pupil.speech.recognitions).toHaveLength(0)
})

test('a microphone that is pulled out ends the call', async () => {
  // Browsers fire `ended` when a device is lost, but not when a page calls `stop()`. Hence the
  // event is sent by hand, to the newest track.
  await page.evaluate(() => window.tracks.at(-1)!.dispatchEvent(new Event('ended')))
  await page.getByText('🎤 麦克风断开了').waitFor()
  expect(await act('call-stage').count()).toBe(0)
  expect(await openDevices(page)).toEqual([])
})

test('reading a selected text aloud takes the voice from a call beside the page only when the pupil agrees', async () => {
  await act('nav-home').click()
  await page.locator(`[data-assign="${pupil.ids.math}"]`).getByRole('heading').click()
  await act('board-ask').click()
  await act('kb-call').click()
  // The call must hold the microphone first, or there would be nothing to take over.
  await until('the call', async () => (await openDevices(page)).length === 1)
  await act('board-tab-content').click()
  await page.getByText('勾股定理').last().click({ clickCount: 3 })
  await act('sel-speak').click()
  await act('sel-takeover').waitFor()
  await act('sel-take-yes').click()
  // The microphone is released only after the pupil has said yes, and then the reading can begin.
  await until('the call to end', async () => (await openDevices(page)).length === 0)
  await page.getByText('⏹ 停止').waitFor()
})

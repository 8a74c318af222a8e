/*
 * Drives a Dictation through fake devices and a fake bridge, whose recognitions stay pending until
 * a test settles them by hand. Both callbacks write into `told`, failures marked with ✕, so one
 * list shows what arrived and in which order. `state()` puts the phase beside the open microphones
 * and the holder of the voice.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { Dictation, withSaid } from './Dictation'
import { FakeMicrophone, settled } from './fakeDevices'

let microphone: FakeMicrophone
let dictation: Dictation
let answers: { resolve: (text: string) => void; reject: (error: Error) => void }[] = []
const told: string[] = []

beforeEach(() => {
  // Only Date is faked, so real timers still run while a test waits for pending work.
  vi.useFakeTimers({ toFake: ['Date'] })
  answers = []
  told.length = 0
  fakeBridge({ transcribeAudio: () => new Promise((resolve, reject) => answers.push({ resolve, reject })) })
  microphone = new FakeMicrophone()
  dictation = new Dictation('field', microphone.open)
  dictation.update({
    onText: (text) => told.push(text),
    onFailure: (error) => told.push(`✕${(error as Error).message}`),
  })
})
afterEach(() => {
  dictation.cancel()
  fakeBridge(null)
  vi.useRealTimers()
})

const state = () => [dictation.state.getState().phase, microphone.live, getChatSessions().voiceHolder()?.key]
async function speak() {
  await dictation.toggle()
  // Four blocks of 4096 samples at 16 kHz last 1.024 s, above the half second under which the
  // recorder gives nothing. The press after it isn't awaited, as it ends only once the recognition
  // is settled.
  microphone.hear(0.3, 4, (ms) => vi.setSystemTime(Date.now() + ms))
  void dictation.toggle()
}

it('hands over what was said, and gives the microphone back', async () => {
  await dictation.toggle()
  expect(state()).toEqual(['recording', 1, 'field'])
  microphone.hear(0.3, 4, (ms) => vi.setSystemTime(Date.now() + ms))
  void dictation.toggle()
  expect(state()).toEqual(['recognising', 0, 'field'])
  // A further press changes nothing while the words are on their way.
  void dictation.toggle()
  answers[0]!.resolve(' 我忘了变号 ')
  await settled()
  expect([told, state()]).toEqual([['我忘了变号'], ['idle', 0, undefined]])
})

it('says why nothing was understood, and is ready again', async () => {
  await speak()
  answers[0]!.reject(new Error('服务没有回应'))
  await settled()
  microphone.failure = new Error('没有麦克风')
  await dictation.toggle()
  expect([told.length, told[0], state()]).toEqual([2, '✕服务没有回应', ['idle', 0, undefined]])
})

it('brings nothing into a field that was left meanwhile', async () => {
  await speak()
  dictation.cancel()
  answers[0]!.resolve('太晚了')
  await settled()
  // From here on an opening waits until it is granted by hand, so the cancel falls between the
  // press and the microphone.
  microphone.waiting = []
  void dictation.toggle()
  await settled()
  dictation.cancel()
  microphone.waiting[0]!()
  await settled()
  expect([told, state()]).toEqual([[], ['idle', 0, undefined]])
})

it('puts words on a line of their own', () => {
  expect([withSaid('', '甲'), withSaid('甲 \n', '乙')]).toEqual(['甲', '甲\n乙'])
})

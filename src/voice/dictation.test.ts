/*
 * Drives a voice surface with the dictation options from the microphone to the text, on a fake
 * device and a fake bridge. A recognition stays open until the test settles its entry in
 * `answers`, so a test decides what happens before the answer. Texts and problems both land in
 * `told`, problems marked with ✕. Each test ends by checking that no recognition, open microphone
 * or holder is left.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { dictation, withSaid } from './dictation'
import { FakeMicrophone, settled } from './fakeDevices'
import { VoiceSurface } from './VoiceSurface'

let microphone: FakeMicrophone
let field: VoiceSurface
let answers: { resolve: (text: string) => void; reject: (error: Error) => void }[] = []
const told: string[] = []

beforeEach(() => {
  // Only the date is held; real timers go on, and `speak` moves the date by the length of each
  // block.
  vi.useFakeTimers({ toFake: ['Date'] })
  answers = []
  told.length = 0
  fakeBridge({ transcribeAudio: () => new Promise((resolve, reject) => answers.push({ resolve, reject })) })
  microphone = new FakeMicrophone()
  field = new VoiceSurface('field', { open: microphone.open })
  field.update(dictation({ onText: (text) => told.push(text), onProblem: (text) => told.push(`✕${text}`) }))
})
afterEach(() => {
  field.stopAll()
  fakeBridge(null)
  vi.useRealTimers()
})

const state = () => [
  field.state.getState().recognizing,
  microphone.live,
  getChatSessions().voiceHolder()?.key,
]
/**
 * Leaves one recognition pending, with the microphone closed but the field still its holder.
 */
async function speak() {
  await field.toggleMic()
  expect(state()).toEqual([0, 1, 'field'])
  microphone.hear(0.3, 4, (ms) => vi.setSystemTime(Date.now() + ms))
  void field.toggleMic()
  await settled()
  expect(state()).toEqual([1, 0, 'field'])
}

it.each(['我忘了变号', '停', '嗯', ''])(
  'hands over %j as it was said, and gives the microphone back',
  async (said) => {
    await speak()
    // The added spaces must be gone from what is told, and an empty text is still handed over.
    answers[0]!.resolve(` ${said} `)
    await settled()
    expect([told, state()]).toEqual([[said], [0, 0, undefined]])
  },
)

it('says why nothing was understood, and is ready again', async () => {
  await speak()
  answers[0]!.reject(new Error('服务没有回应'))
  await settled()
  // Set only now, since `speak` needs a microphone that opens.
  microphone.failure = new Error('没有麦克风')
  await field.toggleMic()
  expect([told, state()]).toEqual([
    [expect.stringContaining('服务没有回应'), expect.stringContaining('✕🎤 麦克风无法开启')],
    [0, 0, undefined],
  ])
})

it('brings nothing into a field that was left meanwhile', async () => {
  await speak()
  field.stopAll()
  answers[0]!.resolve('太晚了')
  await settled()
  // From here opening waits for permission. The field is left first and the grant comes
  // afterwards, so a microphone that opens late must be closed again.
  microphone.waiting = []
  void field.toggleMic()
  await settled()
  field.stopAll()
  microphone.waiting[0]!()
  await settled()
  expect([told, state()]).toEqual([[], [0, 0, undefined]])
})

it('puts words on a line of their own', () => {
  expect([withSaid('', '甲'), withSaid('甲 \n', '乙')]).toEqual(['甲', '甲\n乙'])
})

/*
 * Feeds text to a Speaker and compares what it asked the bridge to synthesise with what the fake
 * loudspeaker played. A clip lasts until `loudspeaker.end()`, so a test can stand still within a
 * sentence and see what is fetched ahead. Other tests follow who holds the voice in the shared
 * chat sessions, and the table at the end covers where sentenceLength cuts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { FakeLoudspeaker, settled, soundOf } from './fakeDevices'
import { sentenceLength } from './sentences'
import { Speaker } from './Speaker'
import { useToast } from '../window/toast'
import { stopAllSpeakers } from './speaking'

const synthesizeSpeech = vi.fn(soundOf)
let loudspeaker: FakeLoudspeaker
let speaker: Speaker
beforeEach(() => {
  synthesizeSpeech.mockClear()
  fakeBridge({ synthesizeSpeech })
  loudspeaker = new FakeLoudspeaker()
  speaker = new Speaker('kb:1::lesson', loudspeaker.play)
})
afterEach(() => {
  speaker.stop()
  fakeBridge(null)
})

const asked = () => synthesizeSpeech.mock.calls.map(([text]) => text)

test('a reply is spoken sentence by sentence while it arrives, the next one ready in time', async () => {
  speaker.streamBegin('m1')
  speaker.streamFeed('先看图。再')
  await settled()
  expect([loudspeaker.played, asked()]).toEqual([['先看图。'], ['先看图。']])
  speaker.streamFeed('算一遍！最后')
  await settled()
  // The second sentence is fetched while the first still plays, but waits for its end.
  expect(asked()).toEqual(['先看图。', '再算一遍！'])
  speaker.streamFeed('检查')
  // The last words have no closing mark, so only the end of the stream queues them.
  speaker.streamEnd()
  await loudspeaker.end()
  expect(loudspeaker.played).toEqual(['先看图。', '再算一遍！'])
  await loudspeaker.end()
  expect([speaker.speakingId, speaker.isPlaying]).toEqual(['m1', true])
  await loudspeaker.end()
  expect(loudspeaker.played).toEqual(['先看图。', '再算一遍！', '最后检查'])
  expect([speaker.speakingId, speaker.isPlaying]).toEqual([null, false])
})

test('a sentence that cannot be made into sound is left out', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The failed request becomes a value with a warning, and the pump goes on to the next sentence.
  // As that one is heard, no toast appears.
  synthesizeSpeech.mockRejectedValueOnce(new Error('语音合成超时，已自动终止'))
  speaker.speak('一。二。', 'm1')
  await settled()
  await loudspeaker.end()
  expect([loudspeaker.played, useToast.getState().text]).toEqual([['二。'], null])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})

test('nothing of an old reply is heard once another begins or the page was silenced', async () => {
  let deliver = (_: Uint8Array<ArrayBuffer>) => {}
  synthesizeSpeech.mockReturnValueOnce(new Promise((resolve) => (deliver = resolve)))
  speaker.speak('旧的。还有。', 'old')
  speaker.speak('新的。', 'new')
  // A blank text returns before streamBegin, so it doesn't silence the reading that runs.
  speaker.speak('  ', 'blank')
  // The old pump wakes only now, finds its stream replaced and leaves without playing.
  deliver(await soundOf('旧的。'))
  await settled()
  expect([loudspeaker.played, speaker.speakingId]).toEqual([['新的。'], 'new'])

  speaker.speak('又一句。', 'more')
  stopAllSpeakers()
  await settled()
  expect([loudspeaker.played, speaker.speakingId]).toEqual([['新的。'], null])
})

test('a reading takes the voice and gives it back when it ends in any way', async () => {
  const { voiceHolder, acquireVoice, releaseVoice } = getChatSessions()
  const ways: [string, () => void | Promise<void>][] = [
    ['played out', () => loudspeaker.end()],
    ['button', () => speaker.toggle('读。', 'm1')],
    ['silenced', stopAllSpeakers],
  ]
  for (const [way, end] of ways) {
    await speaker.toggle('读。', 'm1')
    await settled()
    expect(voiceHolder(), way).toEqual({ key: 'kb:1::lesson', mode: 'speak' })
    await end()
    expect(voiceHolder(), way).toBeNull()
  }
  // Within a call the microphone stays the host's.
  acquireVoice('kb:1::lesson', 'call')
  await speaker.toggle('读。', 'm1')
  // Stopping gives the voice back only for the mode `speak`, so a call under the same key keeps
  // it.
  speaker.stop()
  expect(voiceHolder()?.mode).toBe('call')
  releaseVoice('kb:1::lesson')
})

const long = '字'.repeat(60)
// The number says how many characters can be spoken now; 0 means waiting for more. A long text
// without an end is cut at a comma: 20 characters and the comma give 21 once 81 have arrived, but
// not yet at 47, and a comma after a single character comes too early. Marks within formulas and
// entities end nothing.
test.each([
  ['好的。还有', 3],
  [long, 0],
  [`${long.slice(0, 20)}，${long}`.slice(0, 47), 0],
  [`${long.slice(0, 20)}，${long}`, 21],
  [`短，${long}`, 0],
  ['所以 $a\\;b$ 对；', 12],
  [`${long.slice(0, 20)}，算式 $S = a + b + c + d + e + f + g + h + i + j$ 成立`, 21],
  ['在括号里填 3+?=10 中的数？好', 17],
  ['因为 3&gt;2，所以 5!=120；', 20],
  // What comes next decides.
  ['它就是 5!', 0],
  ['看<span style="color:red;', 0],
  // Nothing is cut within a calculation, not even at its blanks.
  [`${long.slice(0, 30)} 100 - 25 + 1,234 - 56 = 7 × 8 + 9 - 10 + 11`, 0],
  [`${long.slice(0, 30)} 我们 100 - 25 + 1,234 - 56 = 7 × 8 + 9 - 10`, 31],
])('%j is cut after %i characters', (text, length) => expect(sentenceLength(text)).toBe(length))

/*
 * Renders the caption on the call of a real VoiceSurface and follows whether the invitation to
 * speak is shown while a call begins, a reply is read, the host is busy and everything stops.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { fakeBridge } from '../bridge'
import { FakeLoudspeaker, FakeMicrophone, settled, soundOf } from './fakeDevices'
import { LiveCaption } from './LiveCaption'
import { VoiceSurface } from './VoiceSurface'

afterEach(() => fakeBridge(null))

test('says that it listens only while nobody reads or thinks', async () => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const loudspeaker = new FakeLoudspeaker()
  const surface = new VoiceSurface('kb:1', { open: new FakeMicrophone().open, play: loudspeaker.play })
  render(<LiveCaption call={surface.call} />)
  const listening = () => screen.queryByText('正在听你说…') !== null
  const after = (change: () => unknown) =>
    act(async () => {
      await change()
      await settled()
      return listening()
    })
  const seen = [listening()]
  // Each change starts from the state the last one left: the sound can end only after `speak`
  // began it, and `update({})` takes back `busy`.
  for (const change of [
    () => surface.toggleCall(),
    () => surface.speaker.speak('先看图。', 'm1'),
    () => loudspeaker.end(),
    () => surface.update({ busy: true }),
    () => surface.update({}),
    () => surface.stopAll(),
  ]) {
    await after(change)
    seen.push(listening())
  }
  expect(seen).toEqual([false, true, false, true, false, true, false])
})

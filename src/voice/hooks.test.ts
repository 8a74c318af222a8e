/*
 * Mounts the voice hooks without a page and checks when they let go of speaker, microphone and
 * voice. The first test follows who holds the voice through a change of key and an unmount. The
 * second keeps the microphone opening for as long as it likes and then refuses it. The bridge is
 * shared by the tests, so it is reset after each of them.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { AppSettings } from '../../common/records/settings'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { applySettings } from '../window/settings'
import { soundOf } from './fakeDevices'
import { useDictation, useVoiceSurface } from './hooks'

afterEach(() => fakeBridge(null))

test('a host that shows something else, or goes, falls silent and gives the voice back', () => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const { voiceHolder } = getChatSessions()
  const { result, rerender, unmount } = renderHook(
    ({ key }) => useVoiceSurface(key, { onUtterance: () => {} }),
    { initialProps: { key: 'kb:1::lesson' } },
  )
  // Kept by hand: after the rerender `result.current` holds the surface of the new key, and the
  // old one could no longer be asked.
  const first = result.current.surface
  first.speaker.tryBegin('m1')
  rerender({ key: 'kb:2::lesson' })
  expect([voiceHolder(), first.speaker.speakingId]).toEqual([null, null])
  result.current.surface.speaker.tryBegin('m2')
  expect(voiceHolder()?.key).toBe('kb:2::lesson')
  unmount()
  expect(voiceHolder()).toBeNull()
})

test('a second press while the microphone is still opening ends nothing, and the button can say why', async () => {
  applySettings({ voiceApiKey: '••••' } as AppSettings)
  let refuse!: (error: Error) => void
  const getUserMedia = () => new Promise((_, reject) => (refuse = reject))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  const problems: string[] = []
  const options = { onText: () => {}, onProblem: (problem: string) => void problems.push(problem) }
  const { result, unmount } = renderHook(() => useDictation('askbag', options))
  // `toggle` closes over the phase of its render, so each press has to take the current one.
  const press = () => act(async () => result.current.toggle())
  await press()
  expect(result.current.phase).toBe('opening')
  await press()
  expect(result.current.phase).toBe('opening')
  // Nobody would hear of it if the press had ended the recording.
  await act(async () => refuse(new DOMException('', 'NotFoundError')))
  // `NotFoundError` is looked up in `SENTENCES`, and the phase falls back to idle.
  expect([result.current.phase, problems]).toEqual(['idle', [expect.stringContaining('没找到麦克风')]])
  unmount()
  vi.unstubAllGlobals()
})

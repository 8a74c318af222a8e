import { renderHook } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { soundOf } from './fakeDevices'
import { useVoiceSurface } from './hooks'

afterEach(() => fakeBridge(null))

test('a host that shows something else, or goes, falls silent and gives the voice back', () => {
  fakeBridge({ synthesizeSpeech: soundOf })
  const { voiceHolder } = getChatSessions()
  const { result, rerender, unmount } = renderHook(
    ({ key }) => useVoiceSurface(key, { onUtterance: () => {} }),
    { initialProps: { key: 'kb:1::lesson' } },
  )
  const first = result.current.surface
  first.speaker.tryBegin('m1')
  rerender({ key: 'kb:2::lesson' })
  expect([voiceHolder(), first.speaker.speakingId]).toEqual([null, null])
  result.current.surface.speaker.tryBegin('m2')
  expect(voiceHolder()?.key).toBe('kb:2::lesson')
  unmount()
  expect(voiceHolder()).toBeNull()
})

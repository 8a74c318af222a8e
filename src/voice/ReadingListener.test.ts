/*
 * Checks when a ReadingListener shows and drops its notice about late words, on a hand-made
 * surface whose stores the test sets itself.
 */
import { expect, it, vi } from 'vitest'
import { createStore } from 'zustand'
import { EMPTY_CAPTION } from './caption'
import { ReadingListener } from './ReadingListener'
import type { VoiceSurface } from './VoiceSurface'

it('says that words come late or not at all while there is no live line, until one comes', () => {
  const stream = createStore(() => ({ caption: EMPTY_CAPTION, degraded: false }))
  const phase = createStore(() => ({ phase: 'off' }))
  const surface = {
    call: { off: true, state: phase, stream: { state: stream, reset: vi.fn() } },
    toggleCall: vi.fn(),
    stopAll: vi.fn(),
  }
  const reading = new ReadingListener({ onHeard: () => {}, onEnd: () => {} })
  reading.attach(surface as unknown as VoiceSurface)
  const notice = () => reading.state.getState().notice
  reading.start()
  expect(notice()).toBe('')
  stream.setState({ degraded: true })
  expect(notice()).toContain('检查一下网络')
  reading.hear('春风')
  expect(notice()).toBe('')
  // The line stays degraded over the restart, so no change reaches the subscription; `start` has
  // to read the state itself to show the notice again.
  reading.stop()
  reading.start()
  expect(notice()).toContain('检查一下网络')
})

/*
 * Runs two draws through the hook against a scripted bridge: the first wins, the second is
 * refused.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { useSpin } from './useSpin'

vi.mock('../ui/cues', () => ({
  playChime: () => {},
  playProgressTick: () => {},
  startProgressTicks: () => () => {},
}))
afterEach(() => fakeBridge(null))

it('says why another draw failed, in place of the earlier win', async () => {
  const replies = [
    { ok: true, state: { balance: 8 } },
    { ok: false, error: '星星不够了' },
  ]
  fakeBridge({ rewardSpin: async () => replies.shift() as never })
  const { result } = renderHook(() => useSpin(['看电影'], 5, 13))
  await act(() => result.current.spin())
  // Called by hand in place of the disc's transition end, which spares the wait for the timer.
  act(() => result.current.finish())
  expect(result.current.result).toEqual({ prize: '看电影', balance: 8 })
  // The balance passed in is still 13, so this draw gets past `canSpin` and reaches the second
  // reply.
  await act(() => result.current.spin())
  expect(result.current).toMatchObject({ result: null, error: '星星不够了' })
})

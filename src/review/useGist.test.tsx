/*
 * Mounts the hook three times against a question that first fails or answers empty: the call
 * counts show that only a gist with text is kept.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useGist } from './useGist'

test.each([
  ['came back empty', () => Promise.resolve('')],
  ['failed', () => Promise.reject(new Error('没有网络'))],
])('a gist that %s is asked for again at the next look, one that came is not', async (key, fail) => {
  const ask = vi.fn<() => Promise<string>>().mockImplementationOnce(fail).mockResolvedValue('移项')
  const look = async (gist: string, asked: number) => {
    // The case name is the key, since answers outlive a mount and the cases would share them.
    const { result, unmount } = renderHook(() => useGist(key, ask))
    await waitFor(() => expect(result.current).toBe(gist))
    expect(ask).toHaveBeenCalledTimes(asked)
    // What follows the answer has run by then.
    await new Promise((resolve) => setTimeout(resolve))
    unmount()
  }
  await look('', 1)
  await look('移项', 2)
  await look('移项', 2)
})

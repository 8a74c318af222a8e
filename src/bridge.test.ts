/*
 * Exercises the bridge with partial fakes behind it: answers pass through, failures lose their
 * wrapping, and absent members still behave in a defined way. The test without a main process
 * installs no fake, so it relies on the reset after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { bridge, canUse, fakeBridge, ONLY_DESKTOP, plainMessage } from './bridge'

afterEach(() => fakeBridge(null))

it('answers what the main process answers', async () => {
  fakeBridge({ getAssignment: (id) => Promise.resolve({ id } as never) })
  expect(await bridge.getAssignment('a1')).toEqual({ id: 'a1' })
})

// The prefix goes with or without an error class after it; a message without the prefix comes
// through untouched.
it.each([
  ["Error invoking remote method 'job:cancel': Error: 已取消", '已取消'],
  ["Error invoking remote method 'assign:patch': TypeError: x is undefined", 'x is undefined'],
  ["Error invoking remote method 'chat:send': 没有连上", '没有连上'],
  ['照片太大了', '照片太大了'],
])('hides how a failure travelled: %s', async (message, shown) => {
  fakeBridge({ listJobs: () => Promise.reject(new Error(message)) })
  await expect(bridge.listJobs()).rejects.toThrow(new Error(shown))
  expect(plainMessage(new Error(message))).toBe(shown)
})

it('is complete where the main process is missing: requests reject, subscriptions and messages do nothing', async () => {
  const callback = vi.fn()
  expect(canUse('listJobs')).toBe(false)
  await expect(bridge.listJobs()).rejects.toThrow(ONLY_DESKTOP)
  expect(() => bridge.onJobEvent(callback)()).not.toThrow()
  expect(() => bridge.logRenderer('error', 'x')).not.toThrow()
})

it('takes and gives sound as the browser has it', async () => {
  const push = vi.fn(() => Promise.resolve(true))
  fakeBridge({ synthesizeSpeech: () => Promise.resolve(new Uint8Array([1, 2])), asrStreamPush: push })
  // Size 2 means that the bytes stayed binary: a plain array [1, 2] would become the text "1,2",
  // of size 3.
  expect(new Blob([await bridge.synthesizeSpeech('你好')]).size).toBe(2)
  expect(await bridge.asrStreamPush('s', new Int16Array([1]))).toBe(true)
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { OpRegistry } from './opRegistry'
import {
  beginAnalysisOp,
  beginOperation,
  beginStreamOperation,
  endOperation,
  ops,
  setAbortReason,
  stopAllOps,
  stopByReqIds,
  toAbortError,
} from './ops'

beforeEach(() => {
  vi.useFakeTimers()
  setAbortReason('')
})
afterEach(() => vi.useRealTimers())

/** What a request gives that watches the handle. */
const failure = (handle: AbortController) => toAbortError(handle.signal.reason)?.message

const streamed = (reqId?: string) =>
  beginStreamOperation({
    reqId,
    idleMs: 5000,
    idleMsg: '太久没有新内容',
    hardMs: 60_000,
    hardMsg: '超过一分钟',
  })

test('a stop reaches its own request, a stop without ids only the dialogue domain', () => {
  const chat = beginOperation(1000, '超时', 'r1')
  const other = beginOperation(1000, '超时', 'r2')
  const merge = beginAnalysisOp({ timeoutMs: 1000, timeoutMsg: '超时', reqId: 'r3' })
  const aborted = () => [chat, other, merge].map((handle) => handle.signal.aborted)

  expect(stopByReqIds(['gone'])).toBe(0)
  expect(stopByReqIds(['r1'])).toBe(1)
  expect(aborted()).toEqual([true, false, false])
  expect(stopByReqIds([])).toBe(2)
  expect(aborted()).toEqual([true, true, false])
  expect(stopByReqIds(['r3'])).toBe(1)
  expect(aborted()).toEqual([true, true, true])
  for (const handle of [chat, other, merge]) endOperation(handle)
  expect([ops.dialogSize, ops.analysisSize, ops.reqIdCount]).toEqual([0, 0, 0])
})

test('a request id belongs to the request that took it last', () => {
  const registry = new OpRegistry()
  const [first, second] = [new AbortController(), new AbortController()]
  registry.add(first, 'dialog', 'r')
  registry.add(second, 'analysis', 'r')
  registry.remove(first)
  expect(registry.abortByReqIds(['r', 'r'])).toBe(2)
  expect([first.signal.aborted, second.signal.aborted]).toEqual([false, true])
})

test('silence ends a stream at most two seconds late, pieces keep it alive until the hard limit', () => {
  const silent = streamed()
  vi.advanceTimersByTime(5000)
  expect(silent.ac.signal.aborted).toBe(false)
  vi.advanceTimersByTime(2000)
  expect(failure(silent.ac)).toBe('太久没有新内容')
  endOperation(silent.ac)

  const lively = streamed()
  for (let ms = 0; ms < 59_000; ms += 1000) {
    vi.advanceTimersByTime(1000)
    lively.touch()
  }
  expect(lively.ac.signal.aborted).toBe(false)
  vi.advanceTimersByTime(1000)
  expect(failure(lively.ac)).toBe('超过一分钟')
  endOperation(lively.ac)
})

test('an ended operation leaves no timer that could reword a later abort', () => {
  const done = beginOperation(1000, '旧的超时')
  endOperation(done)
  endOperation(done)
  const running = beginOperation(60_000, '新的超时')
  stopAllOps()
  vi.advanceTimersByTime(5000)
  expect(failure(running)).toBe('应用已退出')
  endOperation(running)
  expect(vi.getTimerCount()).toBe(0)
})

test('only an abort is reworded', async () => {
  expect(toAbortError(new TypeError('fetch failed'))).toBeUndefined()
  const handle = new AbortController()
  handle.abort()
  const error: unknown = await fetch('http://127.0.0.1:9', { signal: handle.signal }).catch((e: unknown) => e)
  expect(toAbortError(error)?.message).toBe('已终止本次请求')
})

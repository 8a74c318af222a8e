/*
 * Checks how often and after which waits a failed request is tried again, on fake timers, so that
 * minutes pass at once. `run` takes a list of failures through `withRetry` and tells the result,
 * the waits and the number of tries. The sleep of the computer is played by moving the clock ahead
 * while a request runs, with `watchSleep` switched on. The last test covers the wording that
 * decides whether a failure may pass.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { watchSleep } from '../base/awake'
import { isRetryableError, throughSleep, withRetry } from './retry'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Runs a request that fails with each text in turn and then succeeds, and tells the waits between tries. */
async function run(failures: string[], opts: Parameters<typeof withRetry>[1] = {}) {
  const waits: number[] = []
  const request = vi.fn(() => {
    // The mock counts a call before running it, so the first try reads index 0. Past the end of
    // the list the request succeeds.
    const failure = failures[request.mock.calls.length - 1]
    return failure === undefined ? Promise.resolve('好') : Promise.reject(new Error(failure))
  })
  // `opts` comes last, so a caller's own `onRetry` replaces the one that collects waits. The catch
  // is attached before the timers run, so no rejection is left unhandled.
  const result = withRetry(request, { onRetry: (_, __, wait) => waits.push(wait), ...opts }).catch(
    (error: Error) => `✗ ${error.message}`,
  )
  await vi.runAllTimersAsync()
  return { result: await result, waits, tries: request.mock.calls.length }
}

// The wait doubles from 1200 up to a ceiling: the fourth would be 1200 * 8 = 9600 and is held at
// 8000. With `attempts: 0` the request still runs once, as the count is checked only after a
// failure.
test.each([
  [['fetch failed', 'fetch failed'], {}, '好', [1200, 2400]],
  [['HTTP 503 a', 'HTTP 503 b', 'HTTP 503 c'], {}, '✗ HTTP 503 c', [1200, 2400]],
  [['HTTP 400 x'], {}, '✗ HTTP 400 x', []],
  // Nothing is left, so waiting doesn't help.
  [['HTTP 429 {"code":"QuotaExceeded"}'], {}, '✗ HTTP 429 {"code":"QuotaExceeded"}', []],
  [['timeout'], { attempts: 0 }, '✗ timeout', []],
  [Array<string>(5).fill('HTTP 429 '), { attempts: 5 }, '✗ HTTP 429 ', [1200, 2400, 4800, 8000]],
])('%j %j', async (failures, opts, result, waits) => {
  expect(await run(failures, opts)).toMatchObject({ result, waits, tries: waits.length + 1 })
})

test('a cancel before the first try, during a try and during a wait', async () => {
  // The request never runs, so there is no failure to pass on, and the error is the cancel's own.
  expect(await run([], { signal: AbortSignal.abort() })).toMatchObject({ result: '✗ 已取消', tries: 0 })

  const during = new AbortController()
  const request = vi.fn(() => {
    during.abort()
    return Promise.reject(new Error('fetch failed'))
  })
  // "fetch failed" would be tried again by its wording; only the aborted signal prevents it.
  await expect(withRetry(request, { signal: during.signal })).rejects.toThrow('fetch failed')
  expect(request).toHaveBeenCalledTimes(1)

  const waiting = new AbortController()
  const start = Date.now()
  const cancelled = run(['aborted'], {
    signal: waiting.signal,
    onRetry: () => setTimeout(() => waiting.abort(), 100),
  })
  expect(await cancelled).toMatchObject({ result: '✗ aborted', tries: 1 })
  // Exactly 100, not 1200: the abort ends the wait and also clears its timer, which
  // `runAllTimersAsync` would otherwise have run to its end.
  expect(Date.now() - start).toBe(100)
})

test('what fails because the computer slept is asked again until the network is back', async () => {
  onTestFinished(watchSleep())
  // Moves the clock by an hour without firing any timer.
  const asleep = () => void vi.setSystemTime(Date.now() + 3_600_000)
  const asked = async (failures: string[]) => {
    const request = vi.fn(() => {
      if (request.mock.calls.length === 1) asleep()
      const failure = failures[request.mock.calls.length - 1]
      return failure ? Promise.reject(new Error(failure)) : Promise.resolve('好')
    })
    const reply = throughSleep(request).catch((error: Error) => `✗ ${error.message}`)
    await vi.advanceTimersByTimeAsync(60_000)
    return [await reply, request.mock.calls.length]
  }
  // Ten pauses of 2 s take 20 s, within the 30 s granted to the network. With a hundred failures
  // it ends after fifteen pauses, which fill those 30 s, so 16 tries.
  expect(await asked(Array<string>(10).fill('fetch failed'))).toEqual(['好', 11])
  // Nobody waits for ever, and what the service has answered is no matter of the network.
  expect(await asked(Array<string>(100).fill('fetch failed'))).toEqual(['✗ fetch failed', 16])
  expect(await asked(['HTTP 503 x'])).toEqual(['✗ HTTP 503 x', 1])
  // The clock ran ahead and was set right, long after the network came back.
  await vi.advanceTimersByTimeAsync(60_000)
  // A waking noted by the clock time would now lie a year ahead and seem recent all that while.
  vi.setSystemTime(Date.now() - 365 * 24 * 3_600_000)
  await vi.advanceTimersByTimeAsync(60_000)
  // No timer is moved on here, so a further try would leave the test waiting.
  await expect(throughSleep(() => Promise.reject(new Error('fetch failed')))).rejects.toThrow('fetch failed')
})

test('what counts as a passing failure', () => {
  // A bare string has no message and is read through `errorText`. Case is ignored for
  // "terminated", but the HTTP patterns want capitals, as the client writes them.
  const passing = ['ETIMEDOUT', new Error('Body Terminated'), new Error('x HTTP 502')]
  const lasting = [null, undefined, new Error('http 502'), new Error('http 429'), new Error('HTTP 401')]
  expect(passing.map(isRetryableError)).toEqual([true, true, true])
  expect(lasting.map(isRetryableError)).toEqual(lasting.map(() => false))
})

/*
 * Drives keepReading and untilRead on a fake clock, with reads that are refused, answered or left
 * hanging on demand. The cases follow a read through failure, the timed retry and success, and
 * check that nothing more is asked or taken once it is over.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ONLY_DESKTOP } from '../bridge'
import { keepReading, READ_AGAIN_MS, untilRead } from './keepReading'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const busy = () => Promise.reject(new Error('文件正被占用'))

it('keeps what was read, says what is wrong, and reads again until the file is free', async () => {
  const read = vi.fn<() => Promise<string>>(async () => '旧的')
  const take = vi.fn()
  const tell = vi.fn()
  const { refresh } = keepReading({ what: '错题', read, take, tell })
  expect(await refresh()).toBe(true)
  read.mockImplementation(busy)
  expect(await refresh()).toBe(false)
  await vi.advanceTimersByTimeAsync(3 * READ_AGAIN_MS)
  expect(take.mock.calls).toEqual([['旧的']])
  expect(tell.mock.lastCall![0]).toMatch(/^错题暂时没有读出来.*文件正被占用/)

  read.mockImplementation(async () => '新的')
  await vi.advanceTimersByTimeAsync(READ_AGAIN_MS)
  expect(take.mock.lastCall).toEqual(['新的'])
  expect(tell.mock.lastCall).toEqual([''])
  // Success leaves no retry timer behind, so ten more intervals bring no further read.
  const asked = read.mock.calls.length
  await vi.advanceTimersByTimeAsync(10 * READ_AGAIN_MS)
  expect(read.mock.calls.length).toBe(asked)
})

it('ends with what it was told to wait for, and never asks again where nobody can answer', async () => {
  const read = vi.fn<() => Promise<number>>(busy)
  const got = untilRead('设置', read)
  // The first read has been refused already; this lets the refusal arrive and set the retry timer
  // before the answer becomes 7 and the clock moves on.
  await vi.advanceTimersByTimeAsync(0)
  read.mockResolvedValue(7)
  await vi.advanceTimersByTimeAsync(READ_AGAIN_MS)
  expect(await got).toBe(7)

  const nobody = vi.fn(() => Promise.reject(new Error(ONLY_DESKTOP)))
  await keepReading({ what: '设置', read: nobody, take: () => {} }).refresh()
  await vi.advanceTimersByTimeAsync(10 * READ_AGAIN_MS)
  expect(nobody).toHaveBeenCalledOnce()
})

it('says so when an answer takes long, and is over once stopped', async () => {
  let answer!: (value: string) => void
  const take = vi.fn()
  const tell = vi.fn()
  const { refresh, stop } = keepReading({
    what: '收藏',
    read: () => new Promise((done) => (answer = done)),
    tell,
    take,
  })
  const asked = refresh()
  // Long enough to pass the 4000 ms after which a pending read is reported.
  await vi.advanceTimersByTimeAsync(5000)
  expect(tell).toHaveBeenCalledWith(expect.stringMatching(/^收藏还没有读出来/))
  stop()
  // The pending read still ends after the stop, so the refresh resolves; only its value is
  // dropped.
  answer('晚了')
  await asked
  expect(take).not.toHaveBeenCalled()
})

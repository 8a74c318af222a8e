/*
 * Checks how reads and changes of a JSON file behave while another program seems to hold it. A spy
 * on `fs.readFileSync` throws whatever `problem` holds for that one file, and each test clears or
 * swaps it midway. Waiting runs on fake timers, so a retry happens only when a test advances the
 * clock.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { whenFree } from './busy'
import { readJsonFile, replaceJson } from './files'
import { inLine } from './inLine'
import { isSaving } from './saves'

let dir: string
let file: string
let reads = 0
/** What stands in the way of every read, while it is there. */
let problem: Error | undefined

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'busy-'))
  file = path.join(dir, 'table.json')
  replaceJson(file, ['old'])
  reads = 0
  problem = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' })
  // Taken before the spy is set: called through `fs` inside the mock, it would call itself without
  // end.
  const { readFileSync } = fs
  vi.spyOn(fs, 'readFileSync').mockImplementation(((target: string, ...rest: []) => {
    reads++
    if (problem && target === file) throw problem
    return readFileSync(target, ...rest)
  }) as typeof fs.readFileSync)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('work waits for a file that another program holds, and for nothing else', async () => {
  const read = whenFree(() => readJsonFile(file))
  await vi.advanceTimersByTimeAsync(20_000)
  // More than 50 reads in 20 seconds means a retry at least every 400 ms on average.
  expect(reads).toBeGreaterThan(50)
  problem = undefined
  await vi.advanceTimersByTimeAsync(250)
  expect(await read).toEqual({ state: 'ok', value: ['old'] })

  problem = Object.assign(new Error('EIO: i/o error, read'), { code: 'EIO' })
  // The clock isn't advanced here, so an error that was waited out would leave this hanging.
  await expect(whenFree(() => readJsonFile(file))).rejects.toThrow('EIO')
})

test('after half a minute everybody who waits for the file is told at once, and later ones wait anew', async () => {
  const outcomes: string[] = []
  const ask = () => whenFree(() => readJsonFile(file)).catch((error: Error) => outcomes.push(error.message))
  void ask()
  await vi.advanceTimersByTimeAsync(25_000)
  void ask()
  await vi.advanceTimersByTimeAsync(4000)
  expect(outcomes).toEqual([])
  // Now 30.5 seconds after the first call but only 5.5 after the second, and both fail together.
  await vi.advanceTimersByTimeAsync(1500)
  expect(outcomes).toEqual(Array(2).fill(expect.stringMatching(/^数据文件正被.*请稍后再试$/)))

  await vi.advanceTimersByTimeAsync(60_000)
  void ask()
  await vi.advanceTimersByTimeAsync(20_000)
  // The third call has waited 20 seconds without failing, so the earlier deadline doesn't count
  // against it.
  expect(outcomes).toHaveLength(2)
})

test('changes of one line keep their order, and quitting waits for them', async () => {
  const add = (word: string) =>
    inLine('table', () => {
      const read = readJsonFile(file)
      replaceJson(file, [...(read.state === 'ok' ? (read.value as string[]) : []), word], read)
    })
  const both = [add('a')]
  await vi.advanceTimersByTimeAsync(100)
  problem = undefined
  // Finds the file free, and yet comes second.
  both.push(add('b'))
  // The clock has stood still since the file came free, so `a` hasn't retried and `b` is behind
  // it.
  expect([isSaving(), readJsonFile(file)]).toEqual([true, { state: 'ok', value: ['old'] }])
  await vi.advanceTimersByTimeAsync(250)
  await Promise.all(both)
  await vi.advanceTimersByTimeAsync(0)
  expect([isSaving(), readJsonFile(file)]).toEqual([false, { state: 'ok', value: ['old', 'a', 'b'] }])
  void add('c')
  // Nothing is awaited in between: with the line empty and the file free, the change is written
  // before `add` returns.
  expect(readJsonFile(file)).toMatchObject({ value: ['old', 'a', 'b', 'c'] })
})

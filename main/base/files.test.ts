/*
 * Runs the readers and writers of stored files in a real temporary folder, a fresh one for each
 * test. Damage is written there by hand; a full disk and a file held by another program come from
 * spies on the shared `fs` object.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { readJsonFile, replaceJson, writeAtomic } from './files'

let dir: string
beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'files-'))
})
afterEach(() => {
  // A test that fails halfway would otherwise leave its spy on `fs` for the next one.
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('a damaged file survives the write that replaces it', () => {
  const file = path.join(dir, 'table.json')
  fs.writeFileSync(file, '{"data":[{"id":"a1"},{"id"')
  // With no `read` given the file is read here, found damaged and put under a second name, which
  // the rename doesn't touch.
  replaceJson(file, { data: ['new'] })
  expect(readJsonFile(file)).toEqual({ state: 'ok', value: { data: ['new'] } })
  const aside = fs.readdirSync(dir).filter((name) => name.startsWith('table.json.corrupt-'))
  expect(aside).toHaveLength(1)
  expect(fs.readFileSync(path.join(dir, aside[0]!), 'utf8')).toBe('{"data":[{"id":"a1"},{"id"')
})

test('a file that cannot be read is never written over', () => {
  // A folder in the place of the file fails to read with an error other than "does not exist".
  const file = path.join(dir, 'table.json')
  fs.mkdirSync(file)
  expect(() => readJsonFile(file)).toThrow('EISDIR')
  // The read that precedes the write fails first, so not even a `.tmp` file appears beside the
  // folder.
  expect(() => replaceJson(file, { data: [] })).toThrow()
  expect(fs.readdirSync(dir)).toEqual(['table.json'])
})

test('a disk that fills up during a write keeps the old content and gets its room back', () => {
  const file = path.join(dir, 'table.json')
  writeAtomic(file, 'old')
  const { writeFileSync } = fs
  const full = vi.spyOn(fs, 'writeFileSync').mockImplementation((target) => {
    // Part of the text reaches `table.json.tmp` through the real function, so there is something
    // to discard.
    writeFileSync(target, 'ne')
    throw Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
  })
  expect(() => writeAtomic(file, 'new')).toThrow('ENOSPC')
  full.mockRestore()
  expect(fs.readFileSync(file, 'utf8')).toBe('old')
  expect(fs.readdirSync(dir)).toEqual(['table.json'])
})

test('a file that another program holds for an instant is read and replaced all the same', () => {
  const file = path.join(dir, 'users.json')
  writeAtomic(file, '{"a":1}')
  const busy = () => {
    throw Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' })
  }
  // Two refusals fit into the three attempts of `reach`; a third would raise `FileBusy`.
  vi.spyOn(fs, 'readFileSync').mockImplementationOnce(busy).mockImplementationOnce(busy)
  expect(readJsonFile(file)).toEqual({ state: 'ok', value: { a: 1 } })
  vi.spyOn(fs, 'renameSync').mockImplementationOnce(busy)
  writeAtomic(file, '{"a":2}')
  expect(readJsonFile(file)).toEqual({ state: 'ok', value: { a: 2 } })
})

test('a file that an editor saved with a byte-order mark is whole', () => {
  const file = path.join(dir, 'settings.json')
  // `JSON.parse` refuses this mark unless it is taken off first.
  fs.writeFileSync(file, '\uFEFF{"nickname":"小满"}')
  expect(readJsonFile(file)).toEqual({ state: 'ok', value: { nickname: '小满' } })
})

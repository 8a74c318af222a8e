import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writeAtomic } from './files'
import { whileUnchanged } from './unchanged'

let dir: string
beforeEach(() => void (dir = fs.mkdtempSync(path.join(os.tmpdir(), 'unchanged-'))))
afterEach(() => fs.rmSync(dir, { recursive: true }))

test('a file is read again once it was replaced, and a failed read is never kept', () => {
  const file = path.join(dir, 'a')
  const read = vi.fn((name: string) => (fs.existsSync(name) ? fs.readFileSync(name, 'utf8') : ''))
  const kept = whileUnchanged(read, (text) => text !== 'x')
  expect(kept(file)).toBe('')
  writeAtomic(file, '1')
  expect([kept(file), kept(file)]).toEqual(['1', '1'])
  expect(read).toHaveBeenCalledTimes(2)
  writeAtomic(file, '2')
  expect(kept(file)).toBe('2')
  writeAtomic(file, 'x')
  expect([kept(file), kept(file)]).toEqual(['x', 'x'])
  expect(read).toHaveBeenCalledTimes(5)
})

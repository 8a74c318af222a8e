/*
 * Counts how often a file is really read while it is missing, replaced or holds a value that isn't
 * lasting.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writeAtomic } from './files'
import { whileUnchanged } from './unchanged'

let dir: string
beforeEach(() => void (dir = fs.mkdtempSync(path.join(os.tmpdir(), 'unchanged-'))))
afterEach(() => fs.rmSync(dir, { recursive: true }))

test('a file is read again once it was replaced, and a failed read is never kept', async () => {
  const file = path.join(dir, 'a')
  const read = vi.fn(async (name: string) => (fs.existsSync(name) ? fs.readFileSync(name, 'utf8') : ''))
  const kept = whileUnchanged(read, (text) => text !== 'x')
  // A missing file has no stamp, so this value isn't kept although the test for lasting ones
  // accepts it.
  expect(await kept(file)).toBe('')
  writeAtomic(file, '1')
  expect([await kept(file), await kept(file)]).toEqual(['1', '1'])
  // One read for the missing file and one for the two calls after it.
  expect(read).toHaveBeenCalledTimes(2)
  writeAtomic(file, '2')
  expect(await kept(file)).toBe('2')
  writeAtomic(file, 'x')
  expect([await kept(file), await kept(file)]).toEqual(['x', 'x'])
  // The '2' made it three; 'x' isn't lasting, so both of its calls read.
  expect(read).toHaveBeenCalledTimes(5)
})

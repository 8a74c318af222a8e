/*
 * Lets the rename fail once, then for good, and looks at what `writeOut` leaves in a real folder.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeOut } from './writeOut'

test('a file that a scanner looks at for a moment is replaced, one that stays open is left as it was', async () => {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'write-out-'))
  onTestFinished(() => {
    vi.restoreAllMocks()
    fs.rmSync(dir, { recursive: true })
  })
  const file = path.join(dir, '作业.pdf')
  const held = Object.assign(new Error('EPERM: operation not permitted, rename'), { code: 'EPERM' })
  // Only the first rename fails; the spy passes later ones on to the real function.
  const rename = vi.spyOn(fs.promises, 'rename').mockRejectedValueOnce(held)
  await writeOut(file, Buffer.from('one'))
  expect(fs.readFileSync(file, 'utf8')).toBe('one')

  let seconds = 0
  // Each reading moves the clock on by 200 ms, so a patience of 3000 ms is used up within fifteen
  // readings.
  vi.spyOn(performance, 'now').mockImplementation(() => (seconds += 0.2) * 1000)
  rename.mockRejectedValue(held)
  await expect(writeOut(file, Buffer.from('two'))).rejects.toBe(held)
  // The folder's listing also proves that the temporary file was removed.
  expect([fs.readdirSync(dir), fs.readFileSync(file, 'utf8')]).toEqual([['作业.pdf'], 'one'])
})

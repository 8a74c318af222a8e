/*
 * Runs the log against real files in a temporary folder of each test's own. The log module
 * remembers its file's path after the first line, so `freshLog` has to load it anew, once the
 * setup has cleared the module registry.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

let dir: string
beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'log-'))
  vi.resetModules()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

async function freshLog() {
  const { app: freshApp } = await import('electron')
  freshApp.setPath('userData', dir)
  return import('./log')
}

test('the log rolls over only past its limit and keeps one older generation', async () => {
  const { logLine, MAX_BYTES } = await freshLog()
  const file = path.join(dir, 'logs', 'main.log')
  logLine('boot', '第一行')
  expect(fs.readFileSync(file, 'utf8')).toMatch(/^\[\d{4}-\d\d-\d\dT[\d:.]+Z\] \[boot\] 第一行\n$/)
  // Exactly at the limit is not past it, so the next line still joins this file.
  fs.writeFileSync(file, 'x'.repeat(MAX_BYTES))
  logLine('boot', '仍在旧文件')
  expect(fs.existsSync(`${file}.old`)).toBe(false)
  // That line took the file over the limit; the next one renames it onto this older generation,
  // which is lost.
  fs.writeFileSync(`${file}.old`, '更早的一代')
  logLine('boot', '新文件')
  expect(fs.readFileSync(`${file}.old`, 'utf8')).toContain('仍在旧文件')
  expect(fs.readFileSync(file, 'utf8').split('\n')).toHaveLength(2)
})

test('a log that cannot be written still echoes and never throws', async () => {
  // With a file under this name, creating the folder throws inside `logLine`.
  fs.writeFileSync(path.join(dir, 'logs'), 'a file in the place of the folder')
  const { logLine } = await freshLog()
  logLine('boot', '照常')
  expect(vi.mocked(console.log).mock.calls[0]![0]).toContain('照常')
})

test('image sizes are rounded to whole KB', async () => {
  const { imgKB } = await freshLog()
  // 1536 / 1024 is 1.5 and rounds up to 2; 1535 falls just short of the half.
  expect([1536, 1535, 0].map((n) => imgKB('x'.repeat(n)))).toEqual([2, 1, 0])
})

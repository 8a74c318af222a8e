/*
 * Runs the install record against a real file in a temporary folder that each test gets anew and
 * that stands in as userData. Versions go in through checkAndRecordStartup, and history reads them
 * back as short texts.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkAndRecordStartup, loadInstallRecord } from './installRecord'

let dir: string
let file: string
beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'install-'))
  file = path.join(dir, 'install-record.json')
  app.setPath('userData', dir)
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

const history = () => loadInstallRecord().map(({ version, action }) => `${action} ${version}`)

test('each change of version leaves one entry, newer or older', async () => {
  // Only the last entry is compared, so the second 1.0.0 adds nothing while the return to it after
  // 1.1.0 does.
  for (const version of ['1.0.0', '1.0.0', '1.1.0', '1.0.0']) await checkAndRecordStartup(version)
  expect(history()).toEqual(['install 1.0.0', 'update 1.1.0', 'update 1.0.0'])
})

test('entries that are none are dropped by the next write', async () => {
  const good = { version: '1.0.0', action: 'install', ts: 1 }
  // Three ways to fail isEntry: a time that is text, an unknown action, and null.
  const records = [good, { ...good, ts: '2' }, { ...good, action: 'remove' }, null]
  fs.writeFileSync(file, JSON.stringify({ v: 1, records }))
  expect(history()).toEqual(['install 1.0.0'])
  await checkAndRecordStartup('1.1.0')
  expect((JSON.parse(fs.readFileSync(file, 'utf8')) as { records: unknown[] }).records).toHaveLength(2)
})

test('a history that cannot be written does not stop the start', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // A folder under the file's name makes the write fail on every system.
  fs.mkdirSync(file)
  await checkAndRecordStartup('1.0.0')
  expect(warn).toHaveBeenCalledOnce()
})

/*
 * Runs noticeWhatWasCut on real files in a fresh userData folder and looks at the warnings it
 * would show. The tests leave traces of work that was cut short: a backup.tmp folder, an import
 * begun, photos noted as being sent. Then told() gives the titles of a single run, in the order
 * shown.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { beginImport } from '../backup/exchange'
import { noteUnderway } from '../parent/underway'
import { noticeWhatWasCut } from './cutNotice'
import { warn } from './warn'

vi.mock('./warn', () => ({ warn: vi.fn() }))

let data: string

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  data = fs.mkdtempSync(path.join(os.tmpdir(), 'cut-'))
  app.setPath('userData', data)
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(data, { recursive: true, force: true })
})

const told = async () => {
  // Without this a second run would repeat the titles of the first.
  vi.mocked(warn).mockClear()
  await noticeWhatWasCut()
  return vi.mocked(warn).mock.calls.map(([{ title }]) => title)
}

test('what ended with the application is told of, once', async () => {
  expect(await told()).toEqual([])
  fs.mkdirSync(path.join(data, 'backup.tmp'))
  await beginImport('E:\\Pelomi')
  await noteUnderway(['口算', '《春》'])
  expect(await told()).toEqual(['上次导入没有做完', '上次备份没有做完', '照片没有全部发给家长'])
  expect(vi.mocked(warn).mock.lastCall![0].message).toMatch(/^「口算」「《春》」的作答照片/)
  expect(await told()).toEqual([])
})

test('what is left of a backup and can’t be cleared away keeps nothing from being told', async () => {
  fs.mkdirSync(path.join(data, 'backup.tmp'))
  await beginImport('E:\\Pelomi')
  // Taken before the spy goes in, so that every removal but that of backup.tmp is still real.
  const remove = fs.promises.rm
  vi.spyOn(fs.promises, 'rm').mockImplementation((file, options) =>
    String(file).endsWith('backup.tmp') ? Promise.reject(new Error('broken')) : remove(file, options),
  )
  expect(await told()).toEqual(['上次导入没有做完', '上次备份没有做完'])
})

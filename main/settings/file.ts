import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'
import { reportDamaged } from '../base/damaged'
import { copyAside, readJsonFile, writeAtomic, writeLater, type JsonRead } from '../base/files'

/** The record as the file holds it: keys of older versions included, service keys in their disk form. */
export type StoredSettings = Record<string, unknown>

function settingsPath(): string {
  return path.join(app.getPath('userData'), 'settings.json')
}

export function readSettingsFile(): JsonRead {
  const read = readJsonFile(settingsPath())
  if (read.state === 'damaged') reportDamaged(settingsPath())
  return read
}

/** It can hold service keys in plain text, so only its owner may read it. */
const OWNERS = 0o600

const textOf = (record: StoredSettings) => JSON.stringify(record, null, 2)

/** Replaces the file while the main process does other things. */
export const changeSettingsFile = (record: StoredSettings): Promise<void> =>
  writeLater(readyForWrite(), textOf(record), OWNERS)

/** Replaces the file at once, for whoever reads the settings and has to bring them up to date first. */
export const writeSettingsFile = (record: StoredSettings): void =>
  writeAtomic(readyForWrite(), textOf(record), OWNERS)

function readyForWrite(): string {
  const file = settingsPath()
  const mode = fs.statSync(file, { throwIfNoEntry: false })?.mode ?? 0o200
  // Renaming would replace a write-protected file without a word.
  if (!(mode & 0o200)) throw new Error(`设置没有保存：文件是只读的（${file}）`)
  if (readJsonFile(file).state === 'damaged') copyAside(file)
  return file
}

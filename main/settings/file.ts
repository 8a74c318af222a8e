import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'
import { reportDamaged } from '../base/damaged'
import { copyAside, readJsonFile, writeAtomic, type JsonRead } from '../base/files'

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

/** Replaces the file. It can hold service keys in plain text, so only its owner may read it. */
export function writeSettingsFile(record: StoredSettings): void {
  const file = settingsPath()
  const mode = fs.statSync(file, { throwIfNoEntry: false })?.mode ?? 0o200
  // Renaming would replace a write-protected file without a word.
  if (!(mode & 0o200)) throw new Error(`设置没有保存：文件是只读的（${file}）`)
  if (readJsonFile(file).state === 'damaged') copyAside(file)
  writeAtomic(file, JSON.stringify(record, null, 2), 0o600)
}

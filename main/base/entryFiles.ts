import fs from 'node:fs'
import path from 'node:path'
import { todayStr } from '../../common/time/date'
import { readJsonFile, replaceJson, type JsonRead } from './files'
import { whileUnchanged } from './unchanged'

/** Logs that keep their entries as JSON lists, one file per month, share these. */
interface Timed {
  at: number
}

const isTimed = (value: unknown): value is Timed =>
  typeof value === 'object' && value !== null && typeof (value as Timed).at === 'number'

/** A file that parses without being a list is as damaged as one that doesn't parse. */
export function readListFile(file: string): JsonRead & { list: unknown[] } {
  const read = readJsonFile(file)
  if (read.state !== 'ok') return { ...read, list: [] }
  if (Array.isArray(read.value)) return { ...read, list: read.value as unknown[] }
  return { state: 'damaged', error: new Error('文件内容不是列表'), list: [] }
}

/** For readers, since of all months only the newest changes. */
const readMonth = whileUnchanged(readListFile, ({ state }) => state === 'ok')

/** The local month of a moment as YYYY-MM, or nothing for a moment that no calendar year of four digits holds. */
export function monthOf(at: number): string | null {
  return /^\d{4}-\d{2}(?=-\d{2}$)/.exec(todayStr(at))?.[0] ?? null
}

/** Adds entries behind those that stand in the file; raises instead of replacing what could not be read. */
export function appendEntries(file: string, entries: Timed[]): void {
  changeEntries(file, (stored) => [...stored, ...entries])
}

/** Rewrites the entries of one file in a single step that nothing can interrupt. */
export function changeEntries(file: string, change: (stored: Timed[]) => Timed[]): void {
  const read = readListFile(file)
  const next = change(read.list.filter(isTimed))
  replaceJson(file, next, read)
}

/** File names of a folder that fit a pattern, in the order of their text; none when it can't be listed. */
export function namesIn(dir: string, pattern: RegExp): string[] {
  try {
    return fs
      .readdirSync(dir)
      .filter((name) => pattern.test(name))
      .sort()
  } catch {
    return []
  }
}

/** Deletes the files of a folder whose names fit the pattern and begin with an earlier date; answers their number. */
export function removeOlder(dir: string, pattern: RegExp, cutOff: string): number {
  let deleted = 0
  for (const name of namesIn(dir, pattern)) {
    if (name.slice(0, cutOff.length) >= cutOff) continue
    try {
      fs.unlinkSync(path.join(dir, name))
      deleted++
    } catch {
      // The next time tries again.
    }
  }
  return deleted
}

/**
 * The newest entries of month files given oldest first. Each entry stands in the file of its own month, so
 * older files aren't opened once `limit` is reached; 0 means all.
 */
export function newestEntries(
  dir: string,
  names: string[],
  limit: number,
  onSkip: (name: string, error: Error) => void = () => {},
): Timed[] {
  const found: Timed[] = []
  for (const name of [...names].reverse()) {
    const read = readMonth(path.join(dir, name))
    if (read.state === 'damaged' || read.state === 'unreadable') onSkip(name, read.error)
    for (const entry of read.list) if (isTimed(entry)) found.push(entry)
    if (limit > 0 && found.length >= limit) break
  }
  found.sort((a, b) => b.at - a.at)
  return limit > 0 ? found.slice(0, limit) : found
}

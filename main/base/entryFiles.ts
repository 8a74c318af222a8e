import fs from 'node:fs'
import path from 'node:path'
import { todayStr } from '../../common/time/date'
import { FileBusy, whenFree } from './busy'
import { protectBeforeWrite, readJsonFile, readJsonFileLater, replaceFileLater, type JsonRead } from './files'
import { inLine } from './inLine'
import { Saves } from './saves'
import { settledStampOf, stampNew, stampOf } from './stamp'

/** Logs that keep their entries as JSON lists, one file per month, share these. */
interface Timed {
  at: number
}

const isTimed = (value: unknown): value is Timed =>
  typeof value === 'object' && value !== null && typeof (value as Timed).at === 'number'

interface ListFile {
  read: JsonRead
  /** What the file holds. */
  stored: unknown[]
  /** The same, or with changes that the disk is about to get. */
  list: unknown[]
  /** The text of `list`, once it was needed. */
  text?: Buffer | undefined
  stamp: string | null
  readonly saves: Saves
}

const files = new Map<string, ListFile>()

/** Kept in memory for as long as the file stays as it was. */
function open(file: string): ListFile {
  const known = files.get(file)
  if (known && (known.list !== known.stored || (known.stamp && known.stamp === stampOf(file)))) return known
  const stamp = settledStampOf(file)
  const { list, ...read } = readListFile(file)
  const found: ListFile = { read, stored: list, list, stamp, saves: new Saves() }
  files.set(file, found)
  return found
}

export function readListFile(file: string): JsonRead & { list: unknown[] } {
  const read = asList(readJsonFile(file))
  return { ...read, list: read.state === 'ok' ? (read.value as unknown[]) : [] }
}

/** A file that parses without being a list is as damaged as one that doesn't parse. */
function asList(read: JsonRead): JsonRead {
  if (read.state !== 'ok' || Array.isArray(read.value)) return read
  return { state: 'damaged', error: new Error('文件内容不是列表') }
}

/**
 * Reads the files that nobody has needed yet while the main process does other things: a slow disk takes long for a
 * school year. Whoever asks for their entries then has them at once; of a file that can't be read, he learns why.
 */
export async function readEntriesAhead(dir: string, names: readonly string[]): Promise<void> {
  for (const file of names.map((name) => path.join(dir, name))) {
    if (files.has(file)) continue
    const stamp = settledStampOf(file)
    const read = await readJsonFileLater(file).catch(() => undefined)
    if (read?.state !== 'ok' || !Array.isArray(read.value) || !stamp) continue
    const list: unknown[] = read.value
    if (!files.has(file) && stamp === stampOf(file))
      files.set(file, { read, stored: list, list, stamp, saves: new Saves() })
  }
}

/** The local month of a moment as YYYY-MM, or nothing for a moment that no calendar year of four digits holds. */
export function monthOf(at: number): string | null {
  return /^\d{4}-\d{2}(?=-\d{2}$)/.exec(todayStr(at))?.[0] ?? null
}

/** Adds entries behind those that stand in the file. */
export function appendEntries(file: string, entries: Timed[]): Promise<void> {
  return changeEntries(file, (stored) => [...stored, ...entries], textOf(entries))
}

const textOf = (entries: unknown[]): Buffer => Buffer.from(JSON.stringify(entries, null, 2))

/** The text of a list that is continued by another one, both with entries. */
const joined = (text: Buffer, more: Buffer): Buffer =>
  Buffer.concat([text.subarray(0, -'\n]'.length), Buffer.from(','), more.subarray('['.length)])

/**
 * Changes the entries of one file in a single step; ends when the disk has them. `added` is the text of entries that only
 * come behind the others: a month of them grows too long to be turned into text for each new one.
 */
export async function changeEntries(
  file: string,
  change: (stored: Timed[]) => Timed[],
  added?: Buffer,
): Promise<void> {
  const { saves } = await inLine(file, () => changeNow(file, change, added))
  await saves.saved()
}

function changeNow(file: string, change: (stored: Timed[]) => Timed[], added?: Buffer): ListFile {
  const held = open(file)
  const known = held.list.filter(isTimed)
  const list = change(known)
  const text = added && held.text && known.length === held.list.length ? joined(held.text, added) : undefined
  held.list = list
  held.text = text
  const write = async () => {
    const bytes = text ?? textOf(list)
    if (held.list === list && list.length > 0) held.text = bytes
    await whenFree(() => protectBeforeWrite(file, held.read))
    await replaceFileLater(file, async (handle) => {
      await handle.writeFile(bytes)
      held.stamp = (await stampNew(handle)).stamp
      await handle.sync()
    })
    held.stored = list
    held.read = { state: 'ok', value: list }
  }
  held.saves.add(held, write, () => files.delete(file))
  return held
}

/** File names of a folder that fit a pattern, in the order of their text; none when it can't be listed. */
export function namesIn(dir: string, pattern: RegExp): string[] {
  // A file that is about to be made counts already.
  const coming = [...files].filter(
    ([file, { list, stored }]) => list !== stored && path.dirname(file) === dir,
  )
  const names = new Set([...listed(dir), ...coming.map(([file]) => path.basename(file))])
  return [...names].filter((name) => pattern.test(name)).sort()
}

function listed(dir: string): string[] {
  try {
    return fs.readdirSync(dir)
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
    try {
      const { read, list } = open(path.join(dir, name))
      if (read.state === 'damaged') onSkip(name, read.error)
      for (const entry of list) if (isTimed(entry)) found.push(entry)
    } catch (error) {
      // One month on a bad part of the disk hides no other; a busy one is waited for.
      if (error instanceof FileBusy) throw error
      onSkip(name, error as Error)
    }
    if (limit > 0 && found.length >= limit) break
  }
  found.sort((a, b) => b.at - a.at)
  return limit > 0 ? found.slice(0, limit) : found
}

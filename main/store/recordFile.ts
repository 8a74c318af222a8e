import { transcode } from 'node:buffer'
import fs from 'node:fs'
import { discard, protectBeforeWrite, readPatiently, replaceFile, type JsonRead } from '../base/files'
import { flushLater, keepSafeVersion, safeVersion } from './lateFlush'

/**
 * A table file is the two-space-indented JSON of { v: 1, data: [records] }. Some hold hundreds of megabytes
 * and change by one record at a time, so each record remembers the bytes that stand for it in the file and
 * only a changed record is turned into text again.
 */
const HEAD = '{\n  "v": 1,\n  "data": ['
const TAIL = '\n  ]\n}'
const BETWEEN = '\n    },\n    {'
const COMMA = Buffer.from(',')

/** Bytes of the records that were read or written; those records are shared and must never change. */
const bytesOf = new WeakMap<object, Buffer>()

export interface RecordFile {
  read: JsonRead
  /** Of a damaged file, those of the last version that is known to be whole, if there is one. */
  records: unknown[]
  /** Tells this content from any other that may come to stand under the name; null when that is uncertain. */
  stamp: string | null
}

export function readRecordFile(file: string): RecordFile {
  let bytes: Buffer
  let stamp: string | null
  try {
    ;({ bytes, stamp } = readPatiently(file, () => readStamped(file)))
  } catch (error) {
    const missing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    const read: JsonRead = missing ? { state: 'missing' } : { state: 'unreadable', error: error as Error }
    return { read, records: missing ? safeRecords(file) : [], stamp: null }
  }
  try {
    const records = parse(bytes)
    // The application ended before the file was flushed.
    if (fs.existsSync(safeVersion(file))) flushLater(file)
    return { read: { state: 'ok', value: records }, records, stamp }
  } catch (error) {
    return { read: { state: 'damaged', error: error as Error }, records: safeRecords(file), stamp }
  }
}

function readStamped(file: string): { bytes: Buffer; stamp: string | null } {
  const fd = fs.openSync(file, 'r')
  try {
    const stat = fs.fstatSync(fd, { bigint: true })
    return { stamp: isSettled(stat) ? stampText(stat) : null, bytes: fs.readFileSync(fd) }
  } finally {
    fs.closeSync(fd)
  }
}

/** What the file held before the change that a power cut destroyed; usually nothing. */
function safeRecords(file: string): unknown[] {
  try {
    return parse(fs.readFileSync(safeVersion(file)))
  } catch {
    return []
  }
}

const parse = (bytes: Buffer): unknown[] => parseOneByOne(bytes) ?? parseWhole(bytes)

/** Parses a file of our own form record by record; null for any other form. */
function parseOneByOne(bytes: Buffer): unknown[] | null {
  const end = bytes.length - TAIL.length
  if (end <= HEAD.length || bytes.toString('latin1', 0, HEAD.length) !== HEAD) return null
  if (bytes.toString('latin1', end) !== TAIL) return null
  const records: object[] = []
  try {
    // A line feed never stands inside a JSON text, so this can only be a border between two records. In a file
    // that is laid out differently some piece doesn't parse.
    for (let from = HEAD.length; from < end;) {
      const border = bytes.indexOf(BETWEEN, from)
      const to = border < 0 ? end : border + BETWEEN.indexOf(',')
      const record = JSON.parse(decode(bytes.subarray(from, to))) as unknown
      if (typeof record !== 'object' || record === null) return null
      bytesOf.set(record, bytes.subarray(from, to))
      records.push(record)
      from = to + COMMA.length
    }
    return records
  } catch {
    return null
  }
}

/** Several times as fast as `toString` for Chinese text; raises for bytes that are no UTF-8. */
const decode = (bytes: Buffer): string => transcode(bytes, 'utf8', 'utf16le').toString('utf16le')

/** Older files may hold the bare list. */
function parseWhole(bytes: Buffer): unknown[] {
  const value = JSON.parse(bytes.toString('utf8')) as { data?: unknown } | null
  const records = value?.data ?? value ?? []
  if (!Array.isArray(records)) throw new Error('文件内容不是列表')
  return records as unknown[]
}

/**
 * Replaces the records of a file, of which `before` is what was read last. Answers the new content, whose
 * records share nothing with objects that a caller may still hold.
 */
export function writeRecordFile(file: string, records: readonly object[], before: RecordFile): RecordFile {
  const shared = records.map((record) => (bytesOf.has(record) ? record : toShared(record)))
  const parts: Buffer[] = []
  for (const record of shared) parts.push(parts.length ? COMMA : Buffer.from(HEAD), bytesOf.get(record)!)
  parts.push(Buffer.from(parts.length ? TAIL : JSON.stringify({ v: 1, data: [] }, null, 2)))
  protectBeforeWrite(file, before.read)
  const stamp = replaceParts(file, parts)
  return { read: { state: 'ok', value: shared }, records: shared, stamp }
}

function toShared(record: object): object {
  const text = JSON.stringify({ v: 1, data: [record] }, null, 2).slice(HEAD.length, -TAIL.length)
  const shared = JSON.parse(text) as object
  bytesOf.set(shared, Buffer.from(text))
  return shared
}

/** Larger files are flushed late. */
const FLUSH_MAX = 16_000_000

/** As `writeAtomic`, from many parts without joining them first; answers the stamp of the new file. */
function replaceParts(file: string, parts: Buffer[]): string {
  let stamp = ''
  let flushed = false
  replaceFile(file, (fd) => {
    writeParts(fd, parts)
    // A time that has passed: whoever changes the file next can't give it the same one.
    const past = Date.now() / 1000 - 1
    fs.futimesSync(fd, past, past)
    const stat = fs.fstatSync(fd, { bigint: true })
    stamp = stampText(stat)
    flushed = stat.size <= FLUSH_MAX || !keepSafeVersion(file)
    if (flushed) fs.fsyncSync(fd)
  })
  if (flushed) discard(safeVersion(file))
  else flushLater(file)
  return stamp
}

function writeParts(fd: number, parts: Buffer[]): void {
  for (let i = 0; i < parts.length; i += 1000) {
    const batch = parts.slice(i, i + 1000)
    const size = batch.reduce((sum, part) => sum + part.length, 0)
    const written = fs.writevSync(fd, batch)
    if (written < size) fs.writeFileSync(fd, Buffer.concat(batch).subarray(written))
  }
}

/** The stamp of what stands under the name now; null when there is nothing or it can't be told. */
export function stampOf(file: string): string | null {
  try {
    const stat = fs.statSync(file, { bigint: true, throwIfNoEntry: false })
    return stat ? stampText(stat) : null
  } catch {
    return null
  }
}

const stampText = (stat: fs.BigIntStats) => `${stat.ino}:${stat.size}:${stat.mtimeNs}`

/** A file changed just now can change again within the same tick of its clock, unseen. */
const isSettled = (stat: fs.BigIntStats) => Math.abs(Date.now() - Number(stat.mtimeMs)) > 100

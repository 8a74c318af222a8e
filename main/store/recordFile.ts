import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { crc32 } from 'node:zlib'
import { FileBusy, reach, reachLater, whenFree } from '../base/busy'
import {
  discard,
  isMissing,
  protectBeforeWrite,
  replaceFileLater,
  syncName,
  type JsonRead,
} from '../base/files'
import { errorText, logLine } from '../base/log'
import type { Members } from '../base/shape'
import { settledStamp, stampNew, stampOf } from '../base/stamp'
import { clearJournal, isTakenUp, Journal, journalOf } from './journal'
import { changesIn, contentOf, named, replay, type TableFile } from './journalText'
import { isWhole, parseRecords, parseWhole, partsOf, recordsIn, rescue } from './recordText'

/*
 * A table stands in its file, and the latest changes of a large one in a journal beside it. Both are read together. The
 * table takes them up by being written whole and put in the place of the old one, and only then the journal goes. So at
 * any moment the file alone, or the file with its journal, holds everything that was reported as stored.
 */

export interface RecordFile {
  read: JsonRead
  /** Of a damaged file, those of the last version that is known to be whole, else what can still be read of it. */
  records: unknown[]
  /** Some of what was stored is missing in them. */
  lost: boolean
  /** Tells this content from any other that may come to stand under the name; null when that is uncertain. */
  stamp: string | null
  /** A part that was left for later turned out to be damaged. */
  broken: boolean
  /** Takes the next changes; without one the table has to be written whole. */
  journal: Journal | null
}

const nothingYet = (stamp: string | null): RecordFile => ({
  read: { state: 'missing' },
  records: [],
  lost: false,
  stamp,
  broken: false,
  journal: null,
})

/**
 * The version that earlier ones of the application kept beside a large table until the disk surely had the new one. After
 * a power cut any part of that may be missing, so it has to be read through before it is trusted.
 */
const safeVersion = (file: string): string => `${file}.safe.tmp`

const isDoubtful = (file: string): boolean => fs.existsSync(safeVersion(file))

/** `thorough` leaves nothing for later. Raises `FileBusy` while the file or its journal can't be read. */
export function readRecordFile(file: string, shape: Members = {}, thorough = false): RecordFile {
  // Before the table: whatever has left the journal by then, the table holds.
  const beside = readIfThere(journalOf(file))
  const content = readIfThere(file)
  const result = nothingYet(content?.stamp ?? null)
  if (!content) {
    result.records = withRescued(safeRecords(file, shape) ?? [], beside, 0, shape)
    result.lost = beside !== undefined
    return result
  }
  const { bytes } = content
  try {
    const reading = { shape, complain: () => (result.broken = true) }
    result.records = parseRecords(bytes, reading, thorough || isDoubtful(file))
    if (!follow({ file, size: bytes.length, sum: crc32(bytes) }, result, beside, shape)) {
      // This table is damaged where nobody has looked yet, or somebody has put it there who knew nothing of the changes.
      parseRecords(bytes, reading, true)
      result.lost = true
    }
    result.read = { state: 'ok', value: result.records }
  } catch (error) {
    if (error instanceof FileBusy) throw error
    result.read = { state: 'damaged', error: error as Error }
    const safe = safeRecords(file, shape)
    result.lost = !safe
    result.records = withRescued(safe ?? rescue(bytes, shape), beside, bytes.length, shape)
  }
  return result
}

/** What a journal still holds of a table that was `size` long and has lost some of its records, or all. */
function withRescued(
  records: unknown[],
  beside: Content | undefined,
  size: number,
  shape: Members,
): unknown[] {
  const changes = beside && changesIn(beside.bytes)
  if (!changes) return records
  if (changes.of.startsWith(`${size}-`)) return replay(records, changes, shape)
  // They may be older than the table.
  const known = named(records)
  const others = [...named(replay([], changes, shape))].filter(([name]) => !known.has(name))
  return [...records, ...others.map(([, record]) => record)]
}

/** Brings in the changes that stand `beside` the table; false when they are those of another one. */
function follow(table: TableFile, result: RecordFile, beside: Content | undefined, shape: Members): boolean {
  if (!beside?.bytes.length) {
    result.journal = new Journal(table, result.records, beside?.stamp ?? null)
    return true
  }
  const changes = changesIn(beside.bytes)
  // The very first one was cut short.
  if (!changes) return true
  // The application ended when the table had just taken them up.
  if (changes.into === contentOf(table) || isTakenUp(beside.stamp, table)) {
    result.journal = new Journal(table, result.records, beside.stamp)
    return true
  }
  if (changes.of !== contentOf(table)) return false
  result.records = replay(result.records, changes, shape)
  result.lost = !changes.isWhole
  if (changes.isWhole) result.journal = new Journal(table, result.records, beside.stamp, changes)
  return true
}

/** For so long the main process may be kept from other things. */
const SLICE_MS = 4
/** Bytes whose checksum takes a part of that. */
const SUMMED = 8_000_000

/**
 * Reads a file of the usual form while the main process does other things, and shows each record to `look`. Raises for
 * whatever else there may be.
 */
export async function readAhead(
  file: string,
  shape: Members,
  look: (record: object) => void,
): Promise<RecordFile> {
  const beside = await readLater(journalOf(file)).catch((error: unknown) => {
    if (!isMissing(error)) throw error
    return undefined
  })
  const { bytes, stamp } = await readLater(file)
  const result = nothingYet(stamp)
  const doubtful = isDoubtful(file)
  const records: object[] = []
  let sum = 0
  let pause = performance.now() + SLICE_MS
  const rest = async () => {
    if (performance.now() < pause) return
    await nextTurn()
    pause = performance.now() + SLICE_MS
  }
  for (let at = 0; at < bytes.length; at += SUMMED) {
    sum = crc32(bytes.subarray(at, at + SUMMED), sum)
    await rest()
  }
  for (const record of recordsIn(bytes, { shape, complain: () => (result.broken = true) })) {
    if (doubtful && !isWhole(record)) throw new Error('The file is damaged')
    look(record)
    records.push(record)
    await rest()
  }
  result.records = records
  if (!follow({ file, size: bytes.length, sum }, result, beside, shape))
    throw new Error('The journal is of another table')
  const known = new Set<unknown>(records)
  for (const record of result.records as object[]) if (!known.has(record)) look(record)
  result.read = { state: 'ok', value: result.records }
  return result
}

interface Content {
  bytes: Buffer
  stamp: string | null
}

function readIfThere(file: string): Content | undefined {
  try {
    return reach(file, () => readStamped(file))
  } catch (error) {
    if (!isMissing(error)) throw error
    return undefined
  }
}

const readLater = (file: string): Promise<Content> => whenFree(() => reachLater(file, () => readBytes(file)))

function readStamped(file: string): Content {
  const fd = fs.openSync(file, 'r')
  try {
    return { stamp: settledStamp(fs.fstatSync(fd, { bigint: true })), bytes: fs.readFileSync(fd) }
  } finally {
    fs.closeSync(fd)
  }
}

/** Getting so much new memory takes longer than the reading, and each thread gets its own part. */
const READERS = 4

async function readPart(handle: FileHandle, bytes: Buffer, from: number, to: number): Promise<void> {
  for (let done = from; done < to;) {
    const { bytesRead } = await handle.read(bytes, done, to - done, done)
    if (bytesRead === 0) throw new Error('The file became shorter')
    done += bytesRead
  }
}

async function readBytes(file: string): Promise<Content> {
  const handle = await fs.promises.open(file, 'r')
  try {
    const stat = await handle.stat({ bigint: true })
    const bytes = Buffer.allocUnsafeSlow(Number(stat.size))
    const step = Math.ceil(bytes.length / READERS)
    const starts = Array.from({ length: READERS }, (_, i) => i * step)
    await Promise.all(
      starts.map((from) => readPart(handle, bytes, from, Math.min(from + step, bytes.length))),
    )
    return { stamp: settledStamp(stat), bytes }
  } finally {
    await handle.close()
  }
}

/** What the file held before the change that a power cut destroyed; usually there is no such version. */
function safeRecords(file: string, shape: Members): unknown[] | undefined {
  const safe = safeVersion(file)
  try {
    return parseWhole(
      reach(safe, () => fs.readFileSync(safe)),
      shape,
    )
  } catch (error) {
    if (error instanceof FileBusy) throw error
    return undefined
  }
}

/** Has the disk hold these records for certain. `held` is what was read or stored last, and is brought up to date. */
export async function storeRecords(
  file: string,
  held: RecordFile,
  records: readonly object[],
): Promise<void> {
  const { journal } = held
  const add = async (always?: boolean): Promise<boolean> => {
    try {
      // Changes of a table that somebody has replaced meanwhile would be worth nothing.
      return ((await journal?.add(records, always)) ?? false) && held.stamp === stampOf(file)
    } catch (error) {
      logLine('store', `改动没能单独存下 ${file}：${errorText(error)}`)
      return false
    }
  }
  if (await add()) return
  try {
    await writeWhole(file, held, records)
  } catch (error) {
    // A disk that is too full for the table may have room for what has changed.
    if (!(await add(true))) throw error
  }
}

/** Puts the records in the place of the file and of all that stands beside it. */
export async function writeWhole(
  file: string,
  held: RecordFile,
  records: readonly object[],
  patienceMs?: number,
): Promise<void> {
  let table: TableFile = { file, size: 0, sum: 0 }
  let stamp = ''
  await replaceFileLater(
    file,
    async (handle) => {
      const sum = await writeParts(handle, partsOf(records))
      const fresh = await stampNew(handle)
      table = { file, size: fresh.size, sum }
      stamp = fresh.stamp
      await handle.sync()
      await whenFree(() => protectBeforeWrite(file, held.read))
      await held.journal?.handOver(table)
    },
    { patienceMs },
  )
  await syncName(file)
  discard(safeVersion(file))
  const left = await clearJournal(file, held.journal?.stamp ?? null)
  held.journal = new Journal(table, records, left)
  held.read = { state: 'ok', value: records }
  held.stamp = stamp
}

/** Answers the checksum of what it has written. */
async function writeParts(handle: FileHandle, parts: Buffer[]): Promise<number> {
  let sum = 0
  for (let i = 0; i < parts.length; i += 200) {
    const batch = parts.slice(i, i + 200)
    const size = batch.reduce((all, part) => all + part.length, 0)
    const { bytesWritten } = await handle.writev(batch)
    if (bytesWritten < size) await handle.writeFile(Buffer.concat(batch).subarray(bytesWritten))
    sum = batch.reduce((all, part) => crc32(part, all), sum)
  }
  return sum
}

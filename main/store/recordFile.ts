import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { FileBusy, reach, reachLater, whenFree } from '../base/busy'
import { discard, isMissing, protectBeforeWrite, replaceFileLater, type JsonRead } from '../base/files'
import { settledStamp, stampNew } from '../base/stamp'
import { flushLater, keepSafeVersion, safeVersion } from './lateFlush'
import type { Members } from '../base/shape'
import { isWhole, parseRecords, parseWhole, partsOf, recordsIn, rescue } from './recordText'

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
}

const nothingYet = (stamp: string | null): RecordFile => ({
  read: { state: 'missing' },
  records: [],
  lost: false,
  stamp,
  broken: false,
})

/**
 * A change was on its way to the disk when the application ended. After a power cut any part of the file may be missing,
 * so it has to be read through before it is trusted, and before the version in front of it is given up.
 */
const isDoubtful = (file: string): boolean => fs.existsSync(safeVersion(file))

/** `thorough` leaves nothing for later. Raises `FileBusy` while the file can't be read. */
export function readRecordFile(file: string, shape: Members = {}, thorough = false): RecordFile {
  const result = nothingYet(null)
  let bytes: Buffer
  try {
    ;({ bytes, stamp: result.stamp } = reach(file, () => readStamped(file)))
  } catch (error) {
    if (!isMissing(error)) throw error
    result.records = safeRecords(file, shape) ?? []
    return result
  }
  try {
    const reading = { shape, complain: () => (result.broken = true) }
    found(file, result, parseRecords(bytes, reading, thorough || isDoubtful(file)))
  } catch (error) {
    result.read = { state: 'damaged', error: error as Error }
    const safe = safeRecords(file, shape)
    result.lost = !safe
    result.records = safe ?? rescue(bytes, shape)
  }
  return result
}

function found(file: string, result: RecordFile, records: unknown[]): void {
  result.records = records
  result.read = { state: 'ok', value: records }
  // The application ended before the file was flushed.
  if (fs.existsSync(safeVersion(file))) flushLater(file)
}

/** For so long the main process may be kept from other things. */
const SLICE_MS = 4

/**
 * Reads a file of the usual form while the main process does other things, and shows each record to `look`. Raises for
 * whatever else there may be.
 */
export async function readAhead(
  file: string,
  shape: Members,
  look: (record: object) => void,
): Promise<RecordFile> {
  const { bytes, stamp } = await whenFree(() => reachLater(file, () => readBytes(file)))
  const result = nothingYet(stamp)
  const doubtful = isDoubtful(file)
  const records: object[] = []
  let pause = performance.now() + SLICE_MS
  for (const record of recordsIn(bytes, { shape, complain: () => (result.broken = true) })) {
    if (doubtful && !isWhole(record)) throw new Error('The file is damaged')
    look(record)
    records.push(record)
    if (performance.now() < pause) continue
    await nextTurn()
    pause = performance.now() + SLICE_MS
  }
  found(file, result, records)
  return result
}

interface Content {
  bytes: Buffer
  stamp: string | null
}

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

/** Larger files are flushed late. */
const FLUSH_MAX = 16_000_000

/** Replaces the records of a file, of which `read` is what was found last; answers the stamp of the new file. */
export async function writeRecordFile(
  file: string,
  records: readonly object[],
  read: JsonRead,
): Promise<string> {
  let stamp = ''
  let flushed = false
  await whenFree(() => protectBeforeWrite(file, read))
  await replaceFileLater(file, async (handle) => {
    await writeParts(handle, partsOf(records))
    const fresh = await stampNew(handle)
    stamp = fresh.stamp
    flushed = fresh.size <= FLUSH_MAX || !keepSafeVersion(file)
    if (flushed) await handle.sync()
  })
  if (flushed) discard(safeVersion(file))
  else flushLater(file)
  return stamp
}

async function writeParts(handle: FileHandle, parts: Buffer[]): Promise<void> {
  for (let i = 0; i < parts.length; i += 1000) {
    const batch = parts.slice(i, i + 1000)
    const size = batch.reduce((sum, part) => sum + part.length, 0)
    const { bytesWritten } = await handle.writev(batch)
    if (bytesWritten < size) await handle.writeFile(Buffer.concat(batch).subarray(bytesWritten))
  }
}

import fs from 'node:fs'
import { open, rm } from 'node:fs/promises'
import { tableSaves } from './saves'

/*
 * Waiting until the disk has a large file would stop the window. Such a file takes the place of the old one at
 * once and is flushed a moment later; until then the last version that the disk surely holds stays beside it,
 * since a power cut can leave the new one empty.
 */

const DELAY_MS = 2000
const waiting = new Set<string>()

/** The version beside the file, if there is one. Its ending keeps it out of backups. */
export const safeVersion = (file: string): string => `${file}.safe.tmp`

/** Keeps what is about to be replaced; false when nothing could be kept and the new file can't wait. */
export function keepSafeVersion(file: string): boolean {
  const safe = safeVersion(file)
  // While there is one already, the file itself may not have reached the disk.
  if (fs.existsSync(safe)) return true
  try {
    fs.linkSync(file, safe)
    return true
  } catch {
    return false
  }
}

/** Brings the file to the disk soon, between two saves: some systems can't replace a file that is open. */
export function flushLater(file: string): void {
  if (waiting.has(file)) return
  waiting.add(file)
  setTimeout(() => waiting.has(file) && void flushInTurn(file), DELAY_MS).unref()
}

export const isFlushing = (): boolean => waiting.size > 0

/** For the end of the application: the next start would have to read through a whole table that may be damaged. */
export async function flushNow(): Promise<void> {
  await Promise.all([...waiting].map(flushInTurn))
}

/** After a failure the safe version stays until a later flush. */
const flushInTurn = (file: string): Promise<void> =>
  tableSaves.inTurn(() => flush(file)).catch(() => undefined)

async function flush(file: string): Promise<void> {
  try {
    const handle = await open(file, 'r+')
    try {
      await handle.sync()
    } finally {
      await handle.close()
    }
    await rm(safeVersion(file), { force: true })
  } finally {
    waiting.delete(file)
  }
}

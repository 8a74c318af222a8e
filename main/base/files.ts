import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/**
 * What reading a JSON file gave. The callers that only show data treat everything but `ok` as empty; the
 * callers that write must tell the cases apart, since writing "empty plus one" over a damaged or locked file
 * would lose the rest of it.
 */
export type JsonRead =
  | { state: 'ok'; value: unknown }
  | { state: 'missing' }
  | { state: 'damaged'; error: Error }
  | { state: 'unreadable'; error: Error }

/** Some editors put a byte-order mark in front; it is no damage. */
export function readJsonFile(file: string): JsonRead {
  let text: string
  try {
    text = readPatiently(file, () => fs.readFileSync(file, 'utf8'))
  } catch (error) {
    const code = (error as NodeJS.ErrnoException).code
    return code === 'ENOENT' ? { state: 'missing' } : { state: 'unreadable', error: error as Error }
  }
  try {
    return { state: 'ok', value: JSON.parse(text.replace(/^\uFEFF/, '')) as unknown }
  } catch (error) {
    return { state: 'damaged', error: error as Error }
  }
}

export const isBusy = (error: unknown): boolean =>
  ['EBUSY', 'EPERM', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '')

const ATTEMPTS = 5

/**
 * Tries again while another program holds a file. Virus scanners and backups do so for an instant, and an empty
 * chat, or another pupil's folder, would be a high price for that.
 */
function insist<T>(action: () => T, attempts = ATTEMPTS): T {
  for (let attempt = 1; ; attempt++) {
    try {
      return action()
    } catch (error) {
      if (!isBusy(error) || attempt >= attempts) throw error
      // Blocks for a moment.
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20 * attempt)
    }
  }
}

/** Files that stayed held; nobody waits for them again until they have been free once. */
const held = new Set<string>()

export function readPatiently<T>(file: string, read: () => T): T {
  try {
    const result = insist(read, held.has(file) ? 1 : ATTEMPTS)
    held.delete(file)
    return result
  } catch (error) {
    if (isBusy(error)) held.add(file)
    throw error
  }
}

/** Replaces a file whole: a crash or a power cut leaves the old or the new content, never half of one. */
export function writeAtomic(file: string, content: string | Uint8Array, mode?: number): void {
  const write = (fd: number) => {
    fs.writeFileSync(fd, content)
    fs.fsyncSync(fd)
  }
  replaceFile(file, write, mode)
}

/** Lets `write` fill a new file, which then takes the place of the old one. */
export function replaceFile(file: string, write: (fd: number) => void, mode?: number): void {
  const temporary = `${file}.tmp`
  fs.mkdirSync(path.dirname(file), { recursive: true })
  // One that a crash left behind would keep its own permissions.
  discard(temporary)
  try {
    const fd = fs.openSync(temporary, 'w', mode)
    try {
      write(fd)
    } finally {
      fs.closeSync(fd)
    }
    renameOver(temporary, file)
  } catch (error) {
    // Half a recording would keep a full disk full.
    discard(temporary)
    throw error
  }
}

/** As `replaceFile`, while the main process does other things. Nobody else may write the file meanwhile. */
export async function replaceFileLater(
  file: string,
  write: (handle: FileHandle) => Promise<void>,
): Promise<void> {
  const temporary = `${file}.tmp`
  await fs.promises.mkdir(path.dirname(file), { recursive: true })
  await fs.promises.rm(temporary, { force: true }).catch(() => undefined)
  try {
    const handle = await fs.promises.open(temporary, 'w')
    try {
      await write(handle)
    } finally {
      await handle.close()
    }
    for (let attempt = 1; ; attempt++) {
      try {
        return await fs.promises.rename(temporary, file)
      } catch (error) {
        if (!isBusy(error) || attempt >= ATTEMPTS) throw error
        await wait(20 * attempt)
      }
    }
  } catch (error) {
    discard(temporary)
    throw error
  }
}

/** Removes a file that nobody misses, if that is possible. */
export function discard(file: string): void {
  try {
    fs.rmSync(file, { force: true })
  } catch {
    // The next write replaces it.
  }
}

/** Windows refuses to replace a file that another program has open. */
export function renameOver(from: string, to: string): void {
  insist(() => fs.renameSync(from, to))
}

function freeAsideName(file: string): string {
  const stem = `${file}.corrupt-${Date.now()}`
  let target = stem
  for (let n = 1; fs.existsSync(target); n++) target = `${stem}-${n}`
  return target
}

/** Keeps a copy of a damaged file beside it; answers the copy's path. */
export function copyAside(file: string): string {
  const target = freeAsideName(file)
  fs.copyFileSync(file, target)
  return target
}

/** Moves a damaged file out of the way, keeping its content; answers the new path. */
export function moveAside(file: string): string {
  const target = freeAsideName(file)
  fs.renameSync(file, target)
  return target
}

/**
 * Makes sure that writing over `file` loses nothing: a damaged file is moved aside first, and a file that
 * could not be read (locked, no permission) fails the change. `read` is what the caller's own read gave.
 */
export function protectBeforeWrite(file: string, read: JsonRead = readJsonFile(file)): void {
  if (read.state === 'damaged') moveAside(file)
  if (read.state === 'unreadable') throw read.error
}

/** Writes a JSON file with two-space indentation, after protecting what stands there. */
export function replaceJson(file: string, value: unknown, read?: JsonRead): void {
  protectBeforeWrite(file, read)
  writeAtomic(file, JSON.stringify(value, null, 2))
}

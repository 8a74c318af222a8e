import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import path from 'node:path'
import { FileBusy, reach, reachLater, whenFree } from './busy'

/**
 * What reading a JSON file gave. Whoever writes must tell the cases apart, since "empty plus one" written over a damaged
 * file would lose the rest of it.
 */
export type JsonRead =
  { state: 'ok'; value: unknown } | { state: 'missing' } | { state: 'damaged'; error: Error }

/** The content of a stored file; nothing when there is none. Raises `FileBusy` while it can't be read. */
export function readText(file: string): string | undefined {
  try {
    return reach(file, () => fs.readFileSync(file, 'utf8'))
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}

/** The bytes of a stored file, as soon as no other program holds it. */
export const readBytes = (file: string): Promise<Buffer<ArrayBuffer>> =>
  whenFree(() => reachLater(file, () => fs.promises.readFile(file)))

export const isMissing = (error: unknown): boolean => (error as NodeJS.ErrnoException).code === 'ENOENT'

/** Raises `FileBusy` while the file can't be read. Some editors put a byte-order mark in front; it is no damage. */
export function readJsonFile(file: string): JsonRead {
  const text = readText(file)
  return text === undefined ? { state: 'missing' } : parseJson(text)
}

/** The same while the main process does other things. */
export async function readJsonFileLater(file: string): Promise<JsonRead> {
  try {
    return parseJson(await reachLater(file, () => fs.promises.readFile(file, 'utf8')))
  } catch (error) {
    if (isMissing(error)) return { state: 'missing' }
    throw error
  }
}

function parseJson(text: string): JsonRead {
  try {
    return { state: 'ok', value: JSON.parse(text.replace(/^\uFEFF/, '')) as unknown }
  } catch (error) {
    return { state: 'damaged', error: error as Error }
  }
}

/** So many attempts take a second, longer than a virus scanner looks at a new file. */
const FOR_A_SECOND = 50
/** A page that closes is ended when it has to wait for half a second. */
const FOR_A_CLOSING_PAGE = 10

/** Writes what is to take the place of a file beside it, and answers its name. */
function writeBeside(file: string, content: string | Uint8Array, mode?: number): string {
  const finished = `${file}.tmp`
  fs.mkdirSync(path.dirname(file), { recursive: true })
  // One that a crash left behind would keep its own permissions.
  discard(finished)
  try {
    const fd = reach(finished, () => fs.openSync(finished, 'w', mode))
    try {
      fs.writeFileSync(fd, content)
      fs.fsyncSync(fd)
    } finally {
      fs.closeSync(fd)
    }
    return finished
  } catch (error) {
    // Half a recording would keep a full disk full.
    discard(finished)
    throw error
  }
}

/**
 * Replaces a file whole: a crash or a power cut leaves the old or the new content, never half of one. The whole application
 * stands still meanwhile, also while a virus scanner holds the new file: only for what must be on the disk before anything
 * else happens.
 */
export function writeAtomic(file: string, content: string | Uint8Array, mode?: number): void {
  const finished = writeBeside(file, content, mode)
  try {
    reach(file, () => fs.renameSync(finished, file), FOR_A_SECOND)
  } catch (error) {
    discard(finished)
    throw error
  }
}

/**
 * The same for a page that is closing and waits for it. The disk has the new content when this returns; where a scanner
 * holds it for longer, it comes into its place before the promise ends.
 */
export async function writeForClosing(file: string, content: string | Uint8Array): Promise<void> {
  const finished = writeBeside(file, content)
  try {
    reach(file, () => fs.renameSync(finished, file), FOR_A_CLOSING_PAGE)
  } catch (error) {
    if (error instanceof FileBusy) return putOrDiscard(finished, file)
    discard(finished)
    throw error
  }
}

/** As `writeAtomic`, while the main process does other things. Nobody else may write the file meanwhile. */
export const writeLater = (file: string, content: string | Uint8Array, mode?: number): Promise<void> =>
  replaceFileLater(
    file,
    async (handle) => {
      await handle.writeFile(content)
      await handle.sync()
    },
    { mode },
  )

/** Lets `write` fill a new file, which then takes the place of the old one. Nobody else may write it meanwhile. */
export async function replaceFileLater(
  file: string,
  write: (handle: FileHandle) => Promise<void>,
  { patienceMs, mode }: { patienceMs?: number | undefined; mode?: number | undefined } = {},
): Promise<void> {
  const temporary = `${file}.tmp`
  await fs.promises.mkdir(path.dirname(file), { recursive: true })
  await fs.promises.rm(temporary, { force: true }).catch(() => undefined)
  try {
    const handle = await whenFree(() => reachLater(temporary, () => fs.promises.open(temporary, 'w', mode)))
    try {
      await write(handle)
    } finally {
      await handle.close()
    }
  } catch (error) {
    discard(temporary)
    throw error
  }
  await putOrDiscard(temporary, file, patienceMs)
}

async function putOrDiscard(finished: string, file: string, patienceMs?: number): Promise<void> {
  try {
    await putInPlace(finished, file, patienceMs)
  } catch (error) {
    discard(finished)
    throw error
  }
}

/**
 * Gives a finished new file its name, in the place of the old one; for whatever writes or copies under another name first.
 * A virus scanner opens each new file for a moment, and would open the next one too: only the renaming is tried again,
 * while the main process does other things. The caller removes the new file when this fails.
 */
export const putInPlace = (finished: string, file: string, patienceMs?: number): Promise<void> =>
  whenFree(() => reachLater(file, () => fs.promises.rename(finished, file)), patienceMs)

/** Ends when the disk holds what was written to a file. */
export async function syncFile(file: string, flags = 'r+'): Promise<void> {
  const handle = await fs.promises.open(file, flags)
  try {
    await handle.sync()
  } finally {
    await handle.close()
  }
}

/** Ends when the disk knows a file under its new name. */
export async function syncName(file: string): Promise<void> {
  try {
    await syncFile(path.dirname(file), 'r')
  } catch {
    // Windows refuses that for a folder; there the name goes with the file.
    await syncFile(file).catch(() => undefined)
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
  reach(to, () => fs.renameSync(from, to))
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
  reach(file, () => fs.copyFileSync(file, target))
  return target
}

/** Moves a damaged file out of the way, keeping its content; answers the new path. */
export function moveAside(file: string): string {
  const target = freeAsideName(file)
  reach(file, () => fs.renameSync(file, target))
  return target
}

/**
 * Keeps a damaged file that is about to be replaced. `read` is what the caller's own read gave. What can still be read of
 * it must not be gone if the new file never comes, so it stays in its place until then.
 */
export function protectBeforeWrite(file: string, read: JsonRead = readJsonFile(file)): void {
  if (read.state !== 'damaged') return
  try {
    fs.linkSync(file, freeAsideName(file))
  } catch {
    // Not every kind of disk knows links.
    copyAside(file)
  }
}

/** Writes a JSON file with two-space indentation, after protecting what stands there. */
export function replaceJson(file: string, value: unknown, read?: JsonRead): void {
  protectBeforeWrite(file, read)
  writeAtomic(file, JSON.stringify(value, null, 2))
}

/** The same while the main process does other things. Nobody else may write the file meanwhile. */
export async function replaceJsonLater(file: string, value: unknown, read?: JsonRead): Promise<void> {
  protectBeforeWrite(file, read)
  await writeLater(file, JSON.stringify(value, null, 2))
}

import fs from 'node:fs'
import path from 'node:path'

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

export function readJsonFile(file: string): JsonRead {
  let text: string
  try {
    text = fs.readFileSync(file, 'utf8')
  } catch (error) {
    const code = (error as NodeJS.ErrnoException).code
    return code === 'ENOENT' ? { state: 'missing' } : { state: 'unreadable', error: error as Error }
  }
  try {
    return { state: 'ok', value: JSON.parse(text) as unknown }
  } catch (error) {
    return { state: 'damaged', error: error as Error }
  }
}

/** Replaces a file whole: a crash leaves the old or the new content, never half of one. */
export function writeAtomic(file: string, content: string | Uint8Array): void {
  fs.mkdirSync(path.dirname(file), { recursive: true })
  fs.writeFileSync(`${file}.tmp`, content)
  fs.renameSync(`${file}.tmp`, file)
}

/** Moves a damaged file out of the way, keeping its content; answers the new path. */
export function moveAside(file: string): string {
  const stem = `${file}.corrupt-${Date.now()}`
  let target = stem
  for (let n = 1; fs.existsSync(target); n++) target = `${stem}-${n}`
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

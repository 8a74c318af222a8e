import fs from 'node:fs'
import { inDataRoot } from './dataRoot'
import { writeForClosing, writeLater } from './files'

function makeFolders(): void {
  for (const folder of ['conversations', 'images', 'uploads']) {
    fs.mkdirSync(inDataRoot(folder), { recursive: true })
  }
}

/** Replaces a file of the pupil's own work; it is on the disk when the promise ends. */
export async function writeUserFile(file: string, content: string | Uint8Array): Promise<void> {
  makeFolders()
  await writeLater(file, content)
}

/** The same for a page that is closing: the disk has the content when this returns. */
export async function writeUserFileNow(file: string, content: string | Uint8Array): Promise<void> {
  makeFolders()
  await writeForClosing(file, content)
}

/** The last component of a name from outside, with either separator; empty when that names no file. */
export function baseName(name: unknown): string {
  const last = String(name ?? '')
    .split(/[\\/]/)
    .at(-1)!
  return last === '.' || last === '..' ? '' : last
}

export function isFile(file: string): boolean {
  try {
    return fs.statSync(file).isFile()
  } catch {
    return false
  }
}

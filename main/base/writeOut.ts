import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { FileBusy } from './busy'
import { putInPlace } from './files'
import { randomChars } from './ids'

/** Longer than a scanner looks at a new file; whoever has the old one open is to be told soon. */
const PATIENCE_MS = 3000

/** Writes a file of the user's; a failure leaves the one that stood there before, and nothing beside it. */
export async function writeOut(file: string, bytes: Uint8Array): Promise<void> {
  // A short name of its own: the user's may already be as long as the system allows.
  const temporary = path.join(path.dirname(file), `.${randomChars(10)}.tmp`)
  try {
    await writeFile(temporary, bytes)
    await putInPlace(temporary, file, PATIENCE_MS)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined)
    throw error instanceof FileBusy ? error.cause : error
  }
}

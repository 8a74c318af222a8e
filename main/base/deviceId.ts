import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { machineRoot } from './dataRoot'
import { readPatiently, writeAtomic } from './files'
import { errorText, logLine } from './log'

let id = ''

/**
 * The random id by which this computer is known. It lies in a file of its own that no backup takes, so that a
 * second computer restored from a backup is not taken for the first. Obtaining it never fails.
 */
export function deviceId(): string {
  if (id) return id
  try {
    const file = path.join(machineRoot(), 'device-id')
    if (fs.existsSync(file)) id = readPatiently(file, () => fs.readFileSync(file, 'utf8')).trim()
    if (!id) {
      id = randomUUID()
      writeAtomic(file, id)
    }
  } catch (error) {
    id ||= randomUUID()
    logLine('boot', `设备标识没能存下来，本次运行用临时的：${errorText(error)}`)
  }
  return id
}

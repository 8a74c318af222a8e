import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { machineRoot } from './dataRoot'
import { readText, writeAtomic } from './files'
import { errorText, logLine } from './log'

let id = ''

/**
 * The random id by which this computer is known. It lies in a file of its own that no backup takes, so that a
 * second computer restored from a backup is not taken for the first. Raises `FileBusy` while the file can't be read:
 * with another id the parents would lose this computer.
 */
export function deviceId(): string {
  if (id) return id
  const file = path.join(machineRoot(), 'device-id')
  id = readText(file)?.trim() ?? ''
  if (id) return id
  id = randomUUID()
  try {
    writeAtomic(file, id)
  } catch (error) {
    logLine('boot', `设备标识没能存下来，本次运行用临时的：${errorText(error)}`)
  }
  return id
}

import fs from 'node:fs'
import path from 'node:path'
import { inDataRoot, machineRoot } from '../base/dataRoot'
import { baseName, isFile } from '../base/userFiles'

/** The folder of the files that parents sent to the current user; it exists afterwards if that is possible. */
export function inboxDir(): string {
  const dir = inDataRoot('parent-inbox')
  if (fs.existsSync(dir)) return dir
  // Earlier versions kept one inbox for the whole machine.
  const old = path.join(machineRoot(), 'parent-inbox')
  try {
    fs.mkdirSync(path.dirname(dir), { recursive: true })
    if (fs.existsSync(old)) fs.renameSync(old, dir)
  } catch {
    // It stays where it is; the user starts with an empty inbox.
  }
  try {
    fs.mkdirSync(dir, { recursive: true })
  } catch {
    // The download that needs the folder fails and is repeated.
  }
  return dir
}

export const inboxFilePath = (name: string): string => path.join(inboxDir(), baseName(name))

export function inboxFileExists(name: string): boolean {
  return isFile(inboxFilePath(name))
}

import fs from 'node:fs'
import path from 'node:path'
import { timeDigits } from '../../common/time/labels'
import { machineRoot } from '../base/dataRoot'

/** Entries at the top of the data folder that belong to the user. */
const BACKUP_KEEP_DIRS = new Set([
  'users',
  'users.json',
  'settings.json',
  'usagelog',
  'kws',
  // Folders of single-user versions that were left in place when users got folders of their own.
  'assignments',
  'images',
  'wrongbook',
  'askbag',
  'jobs',
  'knowledge',
  'kb',
  'conversations',
  'chat',
  'report',
  'uploads',
  // Earlier versions kept one inbox for the whole machine.
  'parent-inbox',
])

/** What the host and the log keep for themselves; never copied, wherever it stands. */
const BACKUP_SKIP_NAMES = new Set([
  'Cache',
  'Code Cache',
  'GPUCache',
  'DawnGraphiteCache',
  'DawnWebGPUCache',
  'Network',
  'Local Storage',
  'Session Storage',
  'blob_storage',
  'Shared Dictionary',
  'SharedStorage',
  'shared_proto_db',
  'VideoDecodeStats',
  'logs',
  'DevToolsActivePort',
  'Local State',
  'Preferences',
  'first.run',
  'lockfile',
  'SingletonLock',
  'SingletonCookie',
  'SingletonSocket',
])

/** Stands among the data for as long as a backup is on its way into them. */
export const IMPORT_MARK = 'import-begun.json'

/** Begins the name of a folder with what an import has replaced. */
const REPLACED = '导入前的数据-'

/** A name that no such folder has; two imports can follow each other within a second. */
export function freeReplacedName(now = new Date()): string {
  const digits = timeDigits(now)
  const name = `${REPLACED}${digits.slice(0, 8)}-${digits.slice(8, 14)}`
  const isTaken = fs.existsSync(path.join(machineRoot(), name))
  return isTaken ? freeReplacedName(new Date(now.getTime() + 1000)) : name
}

/** Whether a folder holds what an import has replaced on this very computer, or is a part of that. */
export const isOwnPast = (folder: string): boolean =>
  path.relative(machineRoot(), folder).startsWith(REPLACED)

/** These are read and merged, never copied over the present ones. */
const MERGED_NAMES = ['users.json', 'settings.json']

/** A file that ends so was caught in the middle of being replaced. */
const isSkipped = (name: string) =>
  BACKUP_SKIP_NAMES.has(name) || name.endsWith('.tmp') || name.startsWith(REPLACED)

/** Photos and recordings: named after what they hold, and only found through a record. */
export const isPhoto = (fullPath: string): boolean =>
  /^(?:users[\\/][^\\/]+[\\/])?(?:images|uploads)[\\/]/.test(path.relative(machineRoot(), fullPath))

export function backupShouldKeep(fullPath: string): boolean {
  const name = path.basename(fullPath)
  if (isSkipped(name)) return false
  if (BACKUP_KEEP_DIRS.has(name) || name.startsWith('settings.json.bak-')) return true
  const top = path.relative(machineRoot(), fullPath).split(path.sep)[0] ?? ''
  return BACKUP_KEEP_DIRS.has(top)
}

/** Everything that an import looks at. */
export const importShouldRead = (fullPath: string): boolean => !isSkipped(path.basename(fullPath))

/**
 * Whether an import brings something to a place among the data: never what makes a computer known, such as its pairing
 * with the parents. Windows takes names that differ in their letter case for the same.
 */
export const importShouldKeep = (place: string): boolean =>
  backupShouldKeep(place) && !MERGED_NAMES.includes(path.basename(place).toLowerCase())

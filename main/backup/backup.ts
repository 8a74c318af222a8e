import fs from 'node:fs'
import path from 'node:path'
import type { DialogReply } from '../../common/records/shell'
import { timeDigits } from '../../common/time/labels'
import { FileBusy, reach, reachLater, whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { diskErrorText } from '../base/diskError'
import { errorText, logLine } from '../base/log'
import { whenFolded } from '../store/folding'
import {
  checkSpace,
  copyFile,
  entriesLater,
  entriesNow,
  forEachOf,
  isWithin,
  progressOf,
  type Entry,
  type Tree,
} from './copyTree'
import { backupShouldKeep, isPhoto } from './rules'
import { markFinished, markUnfinished } from './unfinished'

export const refuse = (message: string) => ({ ok: false, message }) as const

/** Windows has many words for a stick that was pulled out. */
export function whyFailed(error: unknown, folder: string): string {
  if (!fs.existsSync(folder)) return goneText(folder)
  // Of all our files, a family opens only what the parents sent.
  const sheet = error instanceof FileBusy && /parent-inbox[\\/](.+)(?<!\.json)$/.exec(error.file)?.[1]
  return sheet ? `「${sheet}」正被别的程序打开，请先关掉它再试` : diskErrorText(error)
}

export const goneText = (folder: string) => `找不到「${folder}」了。它在 U 盘上的话，请插好 U 盘再试一次`

export const BACKUP_PREFIX = 'Pelomi数据备份-'

function backupName(): string {
  const digits = timeDigits(new Date())
  return `${BACKUP_PREFIX}${digits.slice(0, 8)}-${digits.slice(8, 12)}`
}

/**
 * Copies everything that belongs to the user into a new dated folder inside `chosen`. The medium may be slow and a year
 * has thousands of photos, so nobody waits for it: photos are copied first, and then one moment is held fast that all
 * records agree on.
 */
export async function backupInto(
  chosen: string,
  tell: (percent: number) => void = () => {},
): Promise<DialogReply> {
  const root = machineRoot()
  const target = path.join(chosen, backupName())
  const moment = momentFolder()
  try {
    if (isBeingCopied(chosen, root)) {
      return refuse('不能备份到应用自己的数据里，请换一个文件夹，比如桌面或 U 盘')
    }
    // To count thousands of photos takes a while as well, in which the application may end.
    await forgetBackup()
    await fs.promises.mkdir(moment)
    const tree = { source: root, target, keep: backupShouldKeep }
    let [bytes, growth] = [0, 0]
    for await (const { to, stat } of entriesLater(tree)) {
      if (stat.isDirectory()) continue
      bytes += stat.size
      growth += stat.size - ((await fs.promises.stat(to).catch(() => undefined))?.size ?? 0)
    }
    await checkSpace(growth, chosen)
    await markUnfinished(target)
    const progress = progressOf(bytes, tell)

    const copied = new Map<string, string>()
    await forEachOf(entriesLater(tree), async (file) => {
      if (file.stat.isDirectory() || !isPhoto(file.from)) return
      if (await copyIfThere(file, progress)) copied.set(file.from, versionOf(file.stat))
    })
    const gone = await whenFree(() => whenFolded(() => holdMoment({ ...tree, target: moment }, copied)))
    await forEachOf(entriesLater({ source: moment, target, keep: () => true }), async (entry) => {
      if (entry.stat.isDirectory()) await fs.promises.mkdir(entry.to, { recursive: true })
      else await copyFile(entry, progress)
    })
    for (const from of gone)
      await fs.promises.rm(path.join(target, path.relative(root, from)), { force: true })
    await markFinished(target)
    logLine('backup', `数据已备份到 ${target}`)
    return { ok: true, path: target }
  } catch (error) {
    logLine('backup', `备份失败 ${errorText(error)}`)
    return refuse(whyFailed(error, chosen))
  } finally {
    await forgetBackup().catch(() => undefined)
  }
}

const momentFolder = () => path.join(machineRoot(), 'backup.tmp')

/** Whether the last run of the application ended in the middle of one. */
export const wasBackupCut = (): boolean => fs.existsSync(momentFolder())

/** Lets go of the moment that was held fast, also of one that was cut off. A scanner may still look at its files. */
export const forgetBackup = (): Promise<void> =>
  whenFree(() =>
    reachLater(momentFolder(), () => fs.promises.rm(momentFolder(), { recursive: true, force: true })),
  )

/** False for a file that was deleted meanwhile. */
async function copyIfThere(file: Entry, progress: (bytes: number) => void): Promise<boolean> {
  try {
    await copyFile(file, progress)
    return true
  } catch (error) {
    if (fs.existsSync(file.from)) throw error
    return false
  }
}

/** Tells a file from the one that replaces it. */
const versionOf = ({ ino, size, mtimeMs }: fs.Stats): string => `${ino}:${size}:${mtimeMs}`

/**
 * Keeps all files as they are now, but for those that were `copied` and haven't changed since; answers which of these are
 * gone. That takes no longer for a large file: it is never changed but replaced, so another name is enough to keep it.
 */
function holdMoment(tree: Tree, copied: ReadonlyMap<string, string>): string[] {
  const left = new Set(copied.keys())
  fs.rmSync(tree.target, { recursive: true, force: true })
  fs.mkdirSync(tree.target)
  for (const { from, to, stat } of entriesNow(tree)) {
    left.delete(from)
    if (stat.isDirectory()) fs.mkdirSync(to)
    else if (copied.get(from) !== versionOf(stat)) keepNow(from, to)
  }
  return [...left]
}

function keepNow(from: string, to: string): void {
  // Everything else grows in its place.
  if (from.endsWith('.json') || isPhoto(from)) {
    try {
      return fs.linkSync(from, to)
    } catch {
      // Not every kind of disk knows links.
    }
  }
  reach(from, () => fs.copyFileSync(from, to))
}

/** A backup that lay inside what it copies would copy itself into itself without end. */
function isBeingCopied(chosen: string, root: string): boolean {
  return fs
    .readdirSync(root)
    .map((name) => path.join(root, name))
    .some((entry) => backupShouldKeep(entry) && fs.existsSync(entry) && isWithin(chosen, entry))
}

import fs from 'node:fs'
import path from 'node:path'
import type { DialogReply, ImportReply } from '../../common/records/shell'
import { timeDigits } from '../../common/time/labels'
import { whenFree } from '../base/busy'
import { endDataLife } from '../base/dataLife'
import { machineRoot } from '../base/dataRoot'
import { diskErrorText } from '../base/diskError'
import { readJsonFile } from '../base/files'
import { errorText, logLine } from '../base/log'
import { markPagesStale } from '../base/staleness'
import { DEFAULT_SETTINGS } from '../settings/defaults'
import { writeSettingsFile } from '../settings/file'
import { getSettings, invalidateSettingsCache } from '../settings/store'
import { whenFolded } from '../store/folding'
import { saveUsers } from '../users/users'
import { forgetImport, noteImportBegun } from './begunImport'
import { checkFree, checkSpace, copyUserTree, findLink, findSpoiler, isWithin, type Tree } from './copyTree'
import { layoutOf, withoutUsersFolder } from './layout'
import { mergeRecords, spoiledRecord, usersOf } from './records'
import { backupShouldKeep, importShouldRead } from './rules'
import { isUnfinished, markFinished, markUnfinished } from './unfinished'

/** What other features do before and after data is copied over the present, also when that fails; start-up fills it. */
export const aroundImport: { before: () => Promise<void>; after: () => void }[] = []

const refuse = (message: string) => ({ ok: false, message }) as const

function backupName(): string {
  const digits = timeDigits(new Date())
  return `Pelomi数据备份-${digits.slice(0, 8)}-${digits.slice(8, 12)}`
}

/** Copies everything that belongs to the user into a new dated folder inside `chosen`. */
export async function backupInto(chosen: string): Promise<DialogReply> {
  const root = machineRoot()
  const target = path.join(chosen, backupName())
  try {
    if (isBeingCopied(chosen, root)) {
      return refuse('不能备份到应用自己的数据里，请换一个文件夹，比如桌面或 U 盘')
    }
    const tree = { source: root, target, keep: backupShouldKeep }
    checkSpace([tree])
    await markUnfinished(target)
    await copyWhenFree([tree])
    await markFinished(target)
    logLine('backup', `数据已备份到 ${target}`)
    return { ok: true, path: target }
  } catch (error) {
    logLine('backup', `备份失败 ${errorText(error)}`)
    return refuse(diskErrorText(error))
  }
}

/** A backup that lay inside what it copies would copy itself into itself without end. */
function isBeingCopied(chosen: string, root: string): boolean {
  return fs
    .readdirSync(root)
    .map((name) => path.join(root, name))
    .some((entry) => backupShouldKeep(entry) && fs.existsSync(entry) && isWithin(chosen, entry))
}

/** Copies a backup over the data folder; what the backup lacks stays. */
export async function importFrom(chosen: string): Promise<ImportReply> {
  const root = machineRoot()
  if (!chosen) return refuse('没有收到要导入的文件夹')
  const dir = withoutUsersFolder(chosen)
  let added: string[] = []
  let begun = false
  try {
    if (isUnfinished(dir)) {
      return refuse('这份备份当时没有做完，缺了一部分内容。没有导入任何内容，请选择另一份备份')
    }
    if (!(await whenFree(() => isBackup(dir)))) {
      return refuse('所选文件夹不是有效的Pelomi备份（未找到 assignments 或 settings.json）')
    }
    if (isWithin(root, dir) || isOwnData(dir, root)) {
      return refuse('所选文件夹里就是应用正在使用的数据，请选择「Pelomi数据备份-…」文件夹')
    }
    const link = findLink(dir, importShouldRead)
    if (link) throw new Error(`备份里的 ${link} 只是指向别处的链接，没有导入任何内容，现有数据不变`)
    const known = await whenFree(() => usersOf(root))
    const layout = await whenFree(() => layoutOf(dir, known))
    const { trees } = layout
    await whenFree(() => checkFree(trees))
    const spoiler = await whenFree(() => findSpoiler(trees) ?? spoiledRecord(dir, root))
    if (spoiler) {
      const name = path.relative(dir, spoiler)
      throw new Error(`备份里的 ${name} 已经损坏，没有导入任何内容，现有数据不变`)
    }
    checkSpace(trees)
    const next = await whenFree(() => mergeRecords(dir, known, layout))
    // What still runs was made from the present homework, and would go into that of the backup.
    endDataLife()
    begun = true
    await Promise.allSettled(aroundImport.map(({ before }) => before()))
    try {
      await copyWhenFree(trees, (copy) => {
        noteImportBegun(dir)
        // First, so that nobody's work lies here without him being listed.
        if (next.users) saveUsers(next.users)
        copy()
        if (next.settings) writeSettingsFile(next.settings)
        markPagesStale()
      })
      await forgetImport()
    } finally {
      // Also after a failure: what was copied until then stays.
      invalidateSettingsCache()
      // A scanner may hold the file that has just been written, and everybody else needs the settings.
      await whenFree(getSettings)
    }
    added = next.added
  } catch (error) {
    logLine('backup', `导入失败 ${errorText(error)}`)
    return refuse(diskErrorText(error))
  } finally {
    if (begun) followUp()
  }
  logLine('backup', `数据已从 ${dir} 导入到 ${root}`)
  return { ok: true, path: chosen, ...(added.length > 0 && { added }) }
}

/**
 * Copies at a moment when no change is on its way to the disk. What was written last is what a scanner looks at now, so
 * only then can be told whether every file is free.
 */
function copyWhenFree(trees: Tree[], around = (copy: () => void) => copy()): Promise<void> {
  const work = () => {
    checkFree(trees)
    around(() => trees.forEach(copyUserTree))
  }
  return whenFree(() => whenFolded(work))
}

function followUp(): void {
  for (const { after } of aroundImport) {
    try {
      after()
    } catch (error) {
      logLine('backup', `导入后的收尾没有做完：${errorText(error)}`)
    }
  }
}

/**
 * A machine whose settings were never saved has a backup without them, so the user registry counts too. Many
 * programs have a settings.json: alone it must hold at least one of our settings.
 */
function isBackup(dir: string): boolean {
  if (['assignments', 'users.json'].some((name) => fs.existsSync(path.join(dir, name)))) return true
  const settings = readJsonFile(path.join(dir, 'settings.json'))
  if (settings.state === 'missing') return false
  if (settings.state !== 'ok') return true
  const record = settings.value
  return (
    typeof record === 'object' &&
    record !== null &&
    Object.keys(DEFAULT_SETTINGS).some((key) => key in record)
  )
}

/** The folder of a user of this very computer would be copied over itself, or over somebody else's. */
const isOwnData = (dir: string, root: string): boolean => {
  const users = path.join(root, 'users')
  return fs.existsSync(users) && isWithin(dir, users)
}

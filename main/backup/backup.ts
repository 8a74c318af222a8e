import fs from 'node:fs'
import path from 'node:path'
import type { DialogReply } from '../../common/records/shell'
import { timeDigits } from '../../common/time/labels'
import { whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { diskErrorText } from '../base/diskError'
import { readJsonFile } from '../base/files'
import { errorText, logLine } from '../base/log'
import { whenSaved } from '../base/saves'
import { markPagesStale } from '../base/staleness'
import { DEFAULT_SETTINGS } from '../settings/defaults'
import { changeSettings, getSettings, invalidateSettingsCache } from '../settings/store'
import type { UserState } from '../users/registry'
import { currentUser, keepUsers, loadUsers } from '../users/users'
import { checkFree, checkSpace, copyUserTree, findLink, findSpoiler, isWithin } from './copyTree'
import { backupShouldKeep, importShouldKeep } from './rules'

/** What other features do once imported data has taken the place of the old; start-up fills the list. */
export const onImported: (() => void)[] = []

const refuse = (message: string): DialogReply => ({ ok: false, message })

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
    checkSpace(root, target, backupShouldKeep)
    await whenFree(() => checkFree(root, target, backupShouldKeep))
    await whenSaved(() => copyUserTree(root, target, backupShouldKeep))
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
export async function importFrom(dir: string): Promise<DialogReply> {
  const root = machineRoot()
  if (!dir) return refuse('没有收到要导入的文件夹')
  try {
    if (!(await whenFree(() => isBackup(dir)))) {
      return refuse('所选文件夹不是有效的Pelomi备份（未找到 assignments 或 settings.json）')
    }
    if (isWithin(root, dir)) {
      return refuse('所选文件夹里就是应用正在使用的数据，请选择「Pelomi数据备份-…」文件夹')
    }
    const link = findLink(dir, importShouldKeep)
    if (link) throw new Error(`备份里的 ${link} 只是指向别处的链接，没有导入任何内容，现有数据不变`)
    await whenFree(() => checkFree(dir, root, importShouldKeep))
    const spoiler = await whenFree(() => findSpoiler(dir, root, importShouldKeep))
    if (spoiler) throw new Error(`备份里的 ${spoiler} 已经损坏，没有导入任何内容，现有数据不变`)
    checkSpace(dir, root, importShouldKeep)
    const users = await whenFree(loadUsers)
    try {
      await whenSaved(() => {
        copyUserTree(dir, root, importShouldKeep)
        markPagesStale()
      })
    } finally {
      // Also after a failure: the settings and the users may already be the imported ones.
      invalidateSettingsCache()
      await takeOver(users)
    }
  } catch (error) {
    logLine('backup', `导入失败 ${errorText(error)}`)
    return refuse(diskErrorText(error))
  }
  logLine('backup', `数据已从 ${dir} 导入到 ${root}`)
  for (const follow of onImported) {
    try {
      follow()
    } catch (error) {
      logLine('backup', `导入后的收尾没有做完：${errorText(error)}`)
    }
  }
  return { ok: true, path: dir }
}

/** Waits for the files that have just been written: a scanner may hold them, and everybody else needs the settings. */
async function takeOver(known: UserState): Promise<void> {
  if (await whenFree(() => keepUsers(known))) {
    // The settings hold the nickname of the user who was current when the backup was made.
    const { nickname = '' } = await whenFree(currentUser)
    await changeSettings({ nickname })
  }
  await whenFree(getSettings)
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

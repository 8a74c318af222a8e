import fs from 'node:fs'
import path from 'node:path'
import { whenFree } from '../base/busy'
import { readJsonFile } from '../base/files'
import { DEFAULT_SETTINGS } from '../settings/defaults'
import { BACKUP_PREFIX, goneText } from './backup'
import { findLink, isWithin } from './copyTree'
import { importShouldRead } from './rules'
import { isUnfinished } from './unfinished'

/** Why a folder can't be imported into `root`, for the family; nothing when it can. */
export async function whyNot(dir: string, root: string): Promise<string | undefined> {
  if (!fs.existsSync(dir)) return goneText(dir)
  if (isUnfinished(dir)) {
    return '这份备份当时没有做完，缺了一部分内容。没有导入任何内容，请选择另一份备份'
  }
  if (!(await whenFree(() => isBackup(dir)))) {
    const inside = await whenFree(() => newestIn(dir))
    return `所选文件夹不是有效的Pelomi备份（未找到 assignments 或 settings.json）${inside && `。请选择里面的「${inside}」`}`
  }
  if (isWithin(root, dir) || isOwnData(dir, root)) {
    return '所选文件夹里就是应用正在使用的数据，请选择「Pelomi数据备份-…」文件夹'
  }
  const link = await findLink(dir, importShouldRead)
  return link && `备份里的 ${link} 只是指向别处的链接，没有导入任何内容，现有数据不变`
}

/** Whoever chooses the stick itself means the backup that lies there. */
const newestIn = (dir: string): string =>
  fs
    .readdirSync(dir)
    .filter((name) => name.startsWith(BACKUP_PREFIX) && !isUnfinished(path.join(dir, name)))
    .sort()
    .at(-1) ?? ''

export const spoilerText = (name: string) => `备份里的 ${name} 已经损坏，没有导入任何内容，现有数据不变`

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

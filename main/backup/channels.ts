import { askOpenPaths } from '../base/dialogs'
import type { Asker } from '../base/windows'
import { handle } from '../ipc/handle'
import { backupInto, importFrom } from './backup'

async function pickFolder(from: Asker, title: string): Promise<string | null> {
  const [dir] = await askOpenPaths(from, { title, properties: ['openDirectory', 'createDirectory'] })
  return dir || null
}

export function registerBackupChannels(): void {
  handle('data:backup', async (from) => {
    const chosen = await pickFolder(from, '选择备份保存的文件夹')
    return chosen ? backupInto(chosen) : { ok: false, canceled: true }
  })
  handle('data:pickDir', (from) => pickFolder(from, '选择之前备份的数据文件夹（Pelomi数据备份-…）'))
  handle('data:import', (_from, req) => importFrom(String(req?.dir ?? '').trim()))
}

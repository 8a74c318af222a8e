import { askOpenPaths } from '../base/dialogs'
import type { Asker } from '../base/windows'
import { handle } from '../ipc/handle'
import { restartSoon } from '../store/restart'
import { backupInto, refuse } from './backup'
import { importFrom } from './import'

/** Time to read why. */
const RESTART_DELAY_MS = 5000

async function pickFolder(from: Asker, title: string): Promise<string | null> {
  const [dir] = await askOpenPaths(from, { title, properties: ['openDirectory', 'createDirectory'] })
  return dir || null
}

let running = false

/** Both work on all files; a page that has loaded anew knows nothing of the one that still runs. */
async function alone<T>(work: () => Promise<T>) {
  if (running) return refuse('上一次备份或导入还在进行，请等它结束再试')
  running = true
  try {
    return await work()
  } finally {
    running = false
  }
}

export function registerBackupChannels(): void {
  handle('data:backup', async (from) => {
    const chosen = await pickFolder(from, '选择备份保存的文件夹')
    if (!chosen) return { ok: false, canceled: true }
    return alone(() => backupInto(chosen, (percent) => from.send('data:progress', percent)))
  })
  handle('data:pickDir', (from) => pickFolder(from, '选择之前备份的数据文件夹（Pelomi数据备份-…）'))
  handle('data:import', async (from, req) => {
    const dir = String(req?.dir ?? '').trim()
    const reply = await alone(() => importFrom(dir, (percent) => from.send('data:progress', percent)))
    if ('partly' in reply) restartSoon(RESTART_DELAY_MS)
    return reply
  })
}

import { askOpenPaths } from '../base/dialogs'
import { present, type Asker } from '../base/windows'
import { handle } from '../ipc/handle'
import { noteCopying, restartSoon, type Copied } from '../store/restart'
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
async function alone<T extends Copied>(work: () => Promise<T>) {
  if (running) return refuse('上一次备份或导入还在进行，请等它结束再试')
  running = true
  try {
    return await noteCopying(work())
  } finally {
    running = false
  }
}

/** Answers how to learn, once, whether the page that asks has been loaded anew since. */
function watchLoading({ window }: Asker): () => boolean {
  let loaded = false
  const note = () => void (loaded = true)
  window?.webContents.once('did-navigate', note)
  return () => {
    present(window)?.webContents.off('did-navigate', note)
    return loaded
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
    const hasLoadedAnew = watchLoading(from)
    const reply = await alone(() => importFrom(dir, (percent) => from.send('data:progress', percent)))
    if ('partly' in reply) {
      // Another one would take the place of what is left of it.
      running = true
      restartSoon(RESTART_DELAY_MS)
    }
    // The page that would do it has gone, and the one in its place shows the homework of before.
    if (hasLoadedAnew() && reply.ok) present(from.window)?.webContents.reload()
    return reply
  })
}

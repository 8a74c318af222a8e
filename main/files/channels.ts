import path from 'node:path'
import type { DialogReply } from '../../common/records/shell'
import { whenFree } from '../base/busy'
import { askSavePath } from '../base/dialogs'
import { diskErrorText, storedFileText } from '../base/diskError'
import { errorText, logLine } from '../base/log'
import { readUploadBytes } from '../images/uploads'
import { handle } from '../ipc/handle'
import { renderPdf } from './pdfExport'
import { cleanName, startPath } from './suggest'
import { writeOut } from '../base/writeOut'

const kb = (bytes: number) => Math.round(bytes / 1024)

/** Runs an export whose place the user has chosen; what fails becomes a sentence beside the button. */
async function exportTo(file: string | null, what: string, write: (file: string) => Promise<number>) {
  if (file === null) return { ok: false, canceled: true } satisfies DialogReply
  try {
    const size = await write(file)
    logLine('export', `${what}已导出 ${file}（${kb(size)}KB）`)
    return { ok: true, path: file } satisfies DialogReply
  } catch (error) {
    logLine('export', `${what}导出失败 ${errorText(error)}`)
    return { ok: false, message: diskErrorText(error) } satisfies DialogReply
  }
}

export function registerFileChannels(): void {
  handle('file:save', async (from, req): Promise<DialogReply> => {
    const name = cleanName(req?.name, 'export')
    const data: unknown = req?.data
    if (!(data instanceof Uint8Array) || data.length === 0) return { ok: false, message: '没有收到文件内容' }
    const extension = path.extname(name).slice(1) || 'bin'
    const file = await askSavePath(from, {
      title: '保存文件',
      defaultPath: startPath('pictures', name),
      filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
    })
    return exportTo(file, '文件', async (target) => {
      await writeOut(target, data)
      return data.length
    })
  })

  handle('file:pdf', async (from, req): Promise<DialogReply> => {
    const name = cleanName(req?.name, '导出.pdf')
    const html = String(req?.html ?? '')
    if (!html.trim()) return { ok: false, message: '没有收到要导出的内容' }
    // Asked first: laying out a long lesson takes seconds that a cancel would waste.
    const file = await askSavePath(from, {
      title: '导出 PDF',
      defaultPath: startPath('documents', name),
      filters: [{ name: 'PDF', extensions: ['pdf'] }],
    })
    return exportTo(file, 'PDF ', (target) => renderPdf(html, target))
  })

  handle('file:read', async (_from, name) => {
    try {
      return { ok: true, data: await whenFree(() => readUploadBytes(String(name ?? ''))) }
    } catch (error) {
      logLine('upload', `附件读取失败 ${name}：${errorText(error)}`)
      return { ok: false, message: storedFileText(error) }
    }
  })
}

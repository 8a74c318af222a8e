import type { DialogReply } from '../../common/records/shell'
import { bridge, canUse, plainMessage } from '../bridge'

export type SaveResult =
  /** Without a path the browser has put the file among its downloads. */
  { kind: 'ok'; name: string; path?: string } | { kind: 'canceled' } | { kind: 'error'; message: string }

/** The address must outlive the click that starts the download. */
const REVOKE_MS = 5000

/** Lets the pupil choose where a file goes. Never fails: the answer says what happened. */
export function saveFile(
  name: string,
  data: Blob | Uint8Array<ArrayBuffer>,
  otherwise = '保存失败',
): Promise<SaveResult> {
  return resultOf(name, otherwise, async () => {
    if (!canUse('saveFile')) return download(name, data)
    const bytes = data instanceof Blob ? new Uint8Array(await data.arrayBuffer()) : data
    return bridge.saveFile({ name, data: bytes })
  })
}

/** Prints a document to a PDF where the pupil chooses. */
export const savePdf = (name: string, html: () => string | Promise<string>): Promise<SaveResult> =>
  resultOf(name, '导出失败', async () => bridge.exportPdf({ name, html: await html() }))

async function resultOf(
  name: string,
  otherwise: string,
  save: () => Promise<DialogReply | undefined>,
): Promise<SaveResult> {
  try {
    const reply = await save()
    if (!reply) return { kind: 'ok', name }
    if (reply.ok) return { kind: 'ok', name, path: reply.path }
    if (reply.canceled) return { kind: 'canceled' }
    return { kind: 'error', message: reply.message || otherwise }
  } catch (error) {
    return { kind: 'error', message: plainMessage(error) || otherwise }
  }
}

function download(name: string, data: Blob | Uint8Array<ArrayBuffer>): undefined {
  const url = URL.createObjectURL(data instanceof Blob ? data : new Blob([data]))
  const link = document.createElement('a')
  link.href = url
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(url), REVOKE_MS)
}

export type SaveNote = { tone: 'right' | 'neutral' | 'wrong'; text: string }

/** The sentence under an export's button. */
export function saveNote(result: SaveResult): SaveNote {
  switch (result.kind) {
    case 'ok':
      return { tone: 'right', text: result.path ? `已保存到 ${result.path}` : `已导出 ${result.name}` }
    case 'canceled':
      return { tone: 'neutral', text: '已取消保存' }
    case 'error':
      return { tone: 'wrong', text: `导出失败：${result.message}` }
  }
}

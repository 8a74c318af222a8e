import type { StoreUploadReply } from '../../common/records/shell'
import { storedFileText } from '../base/diskError'
import { errorText, logLine } from '../base/log'
import { handle, handleChange, handleRead } from '../ipc/handle'
import { editImage } from './editImage'
import { readImageAsDataUrl, replaceImage, saveImage } from './images'
import { turnImage } from './turnImage'
import { saveUpload } from './uploads'

const MIB = 1024 * 1024
const UPLOAD_MAX_BYTES = 200 * MIB

export function registerImageChannels(): void {
  handle('img:save', (_from, dataUrl) => saveImage(dataUrl))
  handleRead('img:read', (_from, name) => readImageAsDataUrl(name))
  handleChange('images', 'img:rotate', (_from, name, dataUrl) => replaceImage(name, dataUrl))
  handle('img:edit', (_from, name, edit) => editImage(name, edit))
  handle('img:turn', (_from, name, direction) => turnImage(name, direction))
  handle('file:store', (_from, req) => storeFile(req))
}

export async function storeFile(
  req: { name?: unknown; data?: unknown } | undefined,
): Promise<StoreUploadReply> {
  const name = String(req?.name ?? '')
  const data = req?.data
  if (!(data instanceof Uint8Array) || data.length === 0) return { ok: false, message: '没有收到文件内容' }
  if (data.length > UPLOAD_MAX_BYTES) {
    return {
      ok: false,
      message: `这个文件有 ${Math.round(data.length / MIB)}MB，超过 ${UPLOAD_MAX_BYTES / MIB}MB 上限`,
    }
  }
  try {
    return { ok: true, ...(await saveUpload(name, data)) }
  } catch (error) {
    logLine('upload', `附件落盘失败 ${name}：${errorText(error)}`)
    return { ok: false, message: storedFileText(error) }
  }
}

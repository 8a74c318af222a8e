import { existsSync, statSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import path from 'node:path'
import type { OkReply, ParentDailySummary, ParentPhotoPush } from '../../common/records/parent'
import { isValidDate } from '../../common/time/date'
import { readBytes } from '../base/files'
import { isOursToReach } from '../base/foreignPaths'
import { errorText, logLine } from '../base/log'
import { baseName, isFile } from '../base/userFiles'
import { imageExists, imagePath } from '../images/images'
import { uploadExists, uploadPath } from '../images/uploads'
import { friendly, mayHaveArrived, refusalOf, textOf } from './answer'
import { GONE } from './files'
import { findLink } from './link'
import { recordSent } from './sent'
import { UPLOAD_TIMEOUT_MS } from './service'
import { ask, refuse, refuseUnlinked, tell } from './tell'

/** The service has the same limit. */
const MAX_UPLOAD_B64 = 4_200_000

const MIME_TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
  bmp: 'image/bmp',
  pdf: 'application/pdf',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
}

export const mimeOf = (name: string): string =>
  MIME_TYPES[name.split('.').at(-1)!.toLowerCase()] ?? 'application/octet-stream'

/** Pages know stored photos by their name alone. */
const storedFile = (name: string) =>
  !imageExists(name) && uploadExists(name) ? uploadPath(name) : imagePath(name)

/** Where the page finds the picture of a sent file again; empty for files from elsewhere on the disk. */
function thumbUrlOf(file: string): string {
  const name = path.basename(file)
  const liesIn = (folder: string) => path.relative(folder, file) === name
  if (liesIn(imagePath(''))) return `appimg://${encodeURIComponent(name)}`
  return liesIn(uploadPath('')) ? `appfile://${encodeURIComponent(name)}` : ''
}

/** Sends a file of this computer, named by its path or by the name of a stored photo. */
export function sendToParent(named: string, note: string): Promise<OkReply> {
  const isPath = path.isAbsolute(named) && isOursToReach(named) && existsSync(named)
  const file = isPath ? named : storedFile(named)
  return sendFileToParent(file, note, thumbUrlOf(file))
}

async function sendFileToParent(file: string, note: string, thumbUrl: string): Promise<OkReply> {
  const link = await findLink()
  if (!link) return refuseUnlinked('，请先在设置页生成配对码')
  if (!isFile(file)) {
    logLine('parent', `发文件异常 ${file}：${GONE}`)
    return refuse(GONE)
  }
  const fileName = baseName(file).slice(0, 120) || '作业文件'
  try {
    const { size } = await stat(file)
    const kb = Math.round(size / 1024)
    const fail = (reason: string, error = reason) => {
      logLine('parent', `发文件失败 ${fileName}（${kb}KB）：${reason}`)
      return refuse(error)
    }
    if (Math.ceil(size / 3) * 4 > MAX_UPLOAD_B64) {
      return fail(`文件过大（约 ${Math.round(size / 1024 / 1024)}MB，上限 3MB），请压缩后重试`)
    }
    const mime = mimeOf(fileName)
    const dataB64 = (await readBytes(file)).toString('base64')
    const fields = { fileName, mime, dataB64, note: note.slice(0, 200) }
    const answer = await ask('/fileupload', link, fields, UPLOAD_TIMEOUT_MS)
    if (answer.ok !== true) {
      return fail(textOf(answer.error) || '服务端没给原因', refusalOf(answer, '发送失败，请稍后再试'))
    }
    await recordSent({ fileName, note, mime, srcPath: file, thumbUrl })
    logLine('parent', `发文件成功 ${fileName}（${kb}KB）`)
    return { ok: true }
  } catch (error) {
    logLine('parent', `发文件异常 ${file}：${errorText(error)}`)
    return mayHaveArrived(error) ? { ...refuse(friendly(error)), unsure: true } : refuse(friendly(error))
  }
}

/** The date in China, where the parents are, whatever the computer's clock is set to. */
const chinaDate = () => new Date(Date.now() + 8 * 3_600_000).toISOString().slice(0, 10)

export const pushParentSummary = (summary: ParentDailySummary, day?: string): Promise<OkReply> =>
  tell('/summarypush', { day: isValidDate(day) ? day : chinaDate(), summary }, '摘要上报失败')

export async function pushWeeklyReview(text: string, generatedAt?: number): Promise<OkReply> {
  if (!(await findLink())) return refuseUnlinked()
  const review = text.trim()
  // An empty one would replace what the parents can read now.
  if (!review) return refuse('周报内容为空')
  return tell('/weeklypush', { text: review, generatedAt: generatedAt ?? Date.now() }, '周报上报失败')
}

export async function pushParentPhoto(photo: ParentPhotoPush): Promise<OkReply> {
  if (!(await findLink())) return refuseUnlinked()
  if (!isValidDate(photo?.day)) return refuse('day 应为 YYYY-MM-DD')
  if (!photo.dataB64) return refuse('缺少照片内容')
  const { day, assignmentId, assignmentTitle, seq, fileName, mime, dataB64 } = photo
  const photoTotal = Math.trunc(Number(photo.photoTotal))
  const fields = {
    day,
    assignmentId,
    assignmentTitle,
    seq,
    ...(photoTotal > 0 && { photoTotal }),
    fileName,
    mime: mime || 'image/jpeg',
    takenAt: takenAt(fileName),
    dataB64,
  }
  return tell('/photopush', fields, '照片上报失败', UPLOAD_TIMEOUT_MS)
}

function takenAt(name: string): number {
  const isStored = imageExists(name) || uploadExists(name)
  const file = isStored && statSync(storedFile(name), { throwIfNoEntry: false })
  return Math.trunc(file ? file.mtimeMs : Date.now())
}

/** Photos on their way into a question: checked, made smaller, and never more than fit. */
import { dataUrlOf, isPhoto } from '../images/dataUrl'
import { compressImage } from '../images/encode'
import { addAttachments, MAX_MESSAGE_IMAGES } from '../images/references'

const MAX_CHAT_IMAGE_MB = 10

/** The list with as many of the photos as fit; the note says when some did not. */
export function attachPhotos(
  current: readonly string[],
  photos: readonly string[],
): { list: string[]; note?: string } {
  const max = MAX_MESSAGE_IMAGES
  const { list, dropped } = addAttachments(current, photos, max)
  if (!dropped) return { list }
  const full = current.length >= max
  return {
    list,
    note: full
      ? `一次最多发 ${max} 张图，先把这几张发出去再加新的`
      : `一次最多发 ${max} 张图，多出来的 ${dropped} 张没带上`,
  }
}

/** The photos among some files, ready to be sent; the note says why the last refused one was. */
export async function readPhotos(files: Iterable<File>): Promise<{ photos: string[]; note?: string }> {
  const photos: string[] = []
  let note: string | undefined
  for (const file of files) {
    if (!isPhoto(file)) {
      note = '目前只支持图片（题目照片、截图）。文档类附件后续版本开放。'
    } else if (file.size > MAX_CHAT_IMAGE_MB * 1024 * 1024) {
      note = `图片过大（超过 ${MAX_CHAT_IMAGE_MB}MB），请压缩后再上传`
    } else {
      try {
        photos.push(await compressImage(await dataUrlOf(file)))
      } catch {
        note = '图片处理失败，请换一张重试'
      }
    }
  }
  return { photos, note }
}

/*
 * Cuts one question out of the corrected photo of its page and returns it as a compressed data URL
 * for a model. The checks run from cheap to costly, and their errors are worded for the user.
 */
import { BUTTONS } from '../../common/names'
import type { Assignment, HomeworkMarkQuestion } from '../../common/records/assignment'
import { FileBusy } from '../base/busy'
import { readBytes } from '../base/files'
import { imagePath } from '../images/images'
import { compressDataUrlForModel } from '../images/modelImage'
import { loadSharp } from '../images/sharp'
import { cropRect } from './cropRect'

const CROP_PAD = 0.06

/** The picture of one question, cut out of the corrected photo, on which its corners were measured. */
export async function cropQuestion(
  { homeworkMark }: Pick<Assignment, 'homeworkMark'>,
  { page, points }: HomeworkMarkQuestion,
): Promise<string> {
  const name = homeworkMark?.pages[page]?.corrected
  if (!name) {
    throw new Error(
      `这张照片没有保存矫正图（当初下载失败），没法裁出这道题。请点上方的「${BUTTONS.markAgain}」，再复核。`,
    )
  }
  // Written as a negation so that missing points are refused too.
  if (!(points?.length >= 3)) throw new Error('这道题没有位置坐标，没法裁图复核。')
  const bytes = await readBytes(imagePath(name)).catch((error: unknown) => {
    // A busy file still exists, so it must not be reported as missing.
    if (error instanceof FileBusy) throw error
    throw new Error(`找不到这道题所在的照片（${name}）。`)
  })
  const unreadable = () => {
    throw new Error('这道题所在的照片读不出来（文件可能已损坏）。')
  }
  const sharp = await loadSharp()
  // A cut photo would come out half grey; mere warnings are common with complete phone photos.
  const photo = sharp(bytes, { failOn: 'truncated' }).autoOrient()
  // The size after turning by the EXIF orientation, which is also the picture that extract cuts
  // from.
  const { width, height } = (await photo.metadata().catch(unreadable)).autoOrient
  if (!width || !height) throw new Error('这道题所在的照片尺寸异常。')
  const rect = cropRect(points, width, height, CROP_PAD)
  if (!rect) throw new Error('这道题的位置太小，裁不出可识别的图。')

  const { x: left, y: top, ...size } = rect
  // JPEG has no transparency, hence the white ground; full quality and unreduced colour lose
  // little before the compression that follows.
  const crop = await photo
    .extract({ left, top, ...size })
    .flatten({ background: 'white' })
    .jpeg({ quality: 100, chromaSubsampling: '4:4:4' })
    .toBuffer()
    .catch(unreadable)
  return compressDataUrlForModel(`data:image/jpeg;base64,${crop.toString('base64')}`)
}

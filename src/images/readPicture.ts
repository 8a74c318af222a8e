import { bridge } from '../bridge'
import { isDataUrl, storedImageName } from './references'

/** The picture as data URL, from whose bytes the page may take pixels; fails with a sentence for the pupil. */
export async function readPicture(reference: string): Promise<string> {
  if (isDataUrl(reference)) return reference
  const name = storedImageName(reference)
  const dataUrl = name && (await bridge.readImage(name))
  if (!dataUrl) throw new Error('这张照片的文件读不出来')
  return dataUrl
}

import fs from 'node:fs'
import { FileBusy, reach } from '../base/busy'
import { inLine } from '../base/inLine'
import { writeUserFile } from '../base/userFiles'
import { extensionOf, isStored, readStored, storeByContent, storedPath } from './stored'

/** Endings that a picture from the disk keeps; every other one becomes jpg. */
const KEPT = ['png', 'webp', 'bmp', 'gif']

/** The parts of a Base64 image data URL, or null for anything else. */
function parseDataUrl(dataUrl: unknown): { subtype: string; bytes: Buffer } | null {
  if (typeof dataUrl !== 'string') return null
  // Only the head is matched: a pattern over megabytes of text could run out of stack.
  const head = /^data:image\/([A-Za-z0-9.+-]+);base64,/.exec(dataUrl.slice(0, 200))
  if (!head) return null
  const bytes = Buffer.from(dataUrl.slice(head[0].length), 'base64')
  return bytes.length > 0 ? { subtype: head[1]!, bytes } : null
}

/** Stores a picture once by its content and answers its name; records hold nothing but that name. */
export async function saveImage(dataUrl: string): Promise<string> {
  const image = parseDataUrl(dataUrl)
  if (!image) throw new Error('图片格式不支持（需要 base64 编码的 data URL）')
  const extension = image.subtype === 'jpeg' ? 'jpg' : image.subtype.toLowerCase()
  return storeByContent('images', image.bytes, extension)
}

/** Stores a file from the disk as a picture, whatever it holds. */
export async function saveImageFromFile(file: string): Promise<string> {
  const extension = extensionOf(file)
  const bytes = reach(file, () => fs.readFileSync(file))
  return storeByContent('images', bytes, KEPT.includes(extension) ? extension : 'jpg')
}

/** Puts a turned picture in the place of the old one; every record that shows it keeps its name. */
export async function replaceImage(name: string, dataUrl: string): Promise<boolean> {
  const image = parseDataUrl(dataUrl)
  if (!image || !imageExists(name)) return false
  try {
    await inLine(imagePath(name), () => writeUserFile(imagePath(name), image.bytes))
    return true
  } catch (error) {
    if (error instanceof FileBusy) throw error
    return false
  }
}

export function readImageAsDataUrl(name: string): string {
  const extension = extensionOf(name)
  const type = extension === '' || extension === 'jpg' ? 'jpeg' : extension
  return `data:image/${type};base64,${readStored('images', name).toString('base64')}`
}

export const imagePath = (name: string): string => storedPath('images', name)
export const imageExists = (name: string): boolean => isStored('images', name)

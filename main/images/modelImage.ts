import { FileBusy } from '../base/busy'
import { readBytes } from '../base/files'
import { imagePath, readImageAsDataUrl } from './images'
import { MODEL_JPEG_QUALITIES, MODEL_MAX_BYTES, modelImageScale, PROVIDER_MAX_PIXELS } from './imageSize'
import { loadSharp, TOLERANT } from './sharp'

/** A stored image as a data URL within the model's limits; fails only when the file can't be read. */
export async function readImageAsModelInput(name: string): Promise<string> {
  const source = await bytesOf(name)
  // An image that we can't handle goes out as it is; the model may still read it.
  const jpeg = await encodeForModel(source, source.length).catch(() => null)
  return jpeg ?? withTrueType(readImageAsDataUrl(name), source)
}

/**
 * The same for a photo among others, which must not suffer from it: nothing when its file is gone or damaged. A file
 * that another program holds is waited for. No side becomes longer than `side`.
 */
export async function readPhotoForModel(name: string, side = Infinity): Promise<string | undefined> {
  const source = await bytesOf(name)
  const jpeg = await encodeForModel(source, source.length, side).catch(() => undefined)
  if (jpeg) return jpeg
  if (jpeg === undefined && !(await isWorthSending(source))) return undefined
  return withTrueType(readImageAsDataUrl(name), source)
}

/** Nothing for a missing file. */
const bytesOf = (name: string): Promise<Buffer> =>
  readBytes(imagePath(name)).catch((error: unknown) => {
    if (error instanceof FileBusy) throw error
    return Buffer.alloc(0)
  })

/** Whether a model may read what we can't: formats of phones and scanners, and photos that lack no more than their end mark. */
async function isWorthSending(source: Buffer): Promise<boolean> {
  if (source.toString('latin1', 0, 2) === 'BM' || source.toString('latin1', 4, 8) === 'ftyp') return true
  try {
    const image = (await loadSharp())(source, { failOn: 'none' })
    const { width, height } = await image.metadata()
    const rows = Math.ceil(height / 20)
    // What is missing of a photo is filled with plain grey.
    const end = image.extract({ left: 0, top: height - rows, width, height: rows })
    const { channels } = await (await loadSharp())(await end.png().toBuffer()).stats()
    return channels.some(({ stdev }) => stdev > 0)
  } catch {
    return false
  }
}

/** The same for an image held as a data URL; answers the input where nothing is gained. Never fails. */
export async function compressDataUrlForModel(dataUrl: string): Promise<string> {
  const source = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
  // Base64 text decodes to three quarters of its length; the rest leaves room for the header.
  const jpeg = await encodeForModel(source, dataUrl.length * 0.73).catch(() => null)
  return jpeg ?? withTrueType(dataUrl, source)
}

/**
 * Names the format that the bytes have: a turned picture is a JPEG whatever its file is called, and models refuse what
 * is not what it says.
 */
async function withTrueType(dataUrl: string, source: Buffer): Promise<string> {
  try {
    const { format } = await (await loadSharp())(source).metadata()
    if (!['jpeg', 'png', 'webp', 'gif'].includes(format)) return dataUrl
    return `data:image/${format}${dataUrl.slice(dataUrl.indexOf(';'))}`
  } catch {
    return dataUrl
  }
}

/** Images for a model from stored names and data URLs, in the given order; nothing for a file that is gone or damaged. */
export function toDataUrls(images: string[]): Promise<(string | undefined)[]> {
  return Promise.all(
    images.map((image) => {
      if (!image) return image
      return image.startsWith('data:') ? compressDataUrlForModel(image) : readPhotoForModel(image)
    }),
  )
}

/** The image as a JPEG data URL, or null when it is not smaller than `sourceBytes`. */
async function encodeForModel(source: Buffer, sourceBytes: number, most = Infinity): Promise<string | null> {
  const sharp = await loadSharp()
  const image = sharp(source, TOLERANT)
  // Encoding drops the mark that says which way up a phone photo is, so the pixels are turned first.
  const { autoOrient, orientation = 1 } = await image.metadata()
  const { width, height } = autoOrient
  const scale = Math.min(modelImageScale(width, height), most / Math.max(width, height))
  const upright = image.autoOrient().flatten({ background: 'white' })
  if (scale < 1) {
    const side = (length: number) => Math.max(1, Math.round(length * scale))
    upright.resize(side(width), side(height), { fit: 'fill' })
  }
  let jpeg = Buffer.alloc(0)
  for (const quality of MODEL_JPEG_QUALITIES) {
    jpeg = await upright.clone().jpeg({ quality }).toBuffer()
    if (jpeg.length <= MODEL_MAX_BYTES) break
  }
  // The provider refuses the one, and sees the other lying on its side.
  const usable = width * height <= PROVIDER_MAX_PIXELS && orientation === 1
  if (jpeg.length >= sourceBytes && usable) return null
  return `data:image/jpeg;base64,${jpeg.toString('base64')}`
}

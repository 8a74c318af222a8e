/** Decoding, shrinking and turning pictures on a canvas in the page. */
import { isDataUrl } from './references'

type Source = HTMLImageElement | HTMLCanvasElement
export type Turn = 1 | -1

/** Fallback steps of the compression: longest side and JPEG quality. */
const COMPRESS_LADDER = [
  [1280, 0.82],
  [1080, 0.75],
  [896, 0.7],
] as const

/** In characters of the data URL. */
export const COMPRESS_LIMIT = 700 * 1024

const TURN_QUALITY = 0.94

export function decodeImage(dataUrl: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('图片解码失败'))
    image.src = dataUrl
  })
}

/** A white canvas, since JPEG would turn what is transparent black. */
function whiteCanvas(width: number, height: number) {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  return { canvas, context }
}

/** The picture as JPEG, its longest side held to `side`; never enlarged. */
export function downscaleToJpeg(image: HTMLImageElement, side: number, quality: number): string {
  const { naturalWidth, naturalHeight } = image
  const scale = Math.min(1, side / Math.max(naturalWidth, naturalHeight))
  const width = Math.max(1, Math.round(naturalWidth * scale))
  const height = Math.max(1, Math.round(naturalHeight * scale))
  const surface = whiteCanvas(width, height)
  if (!surface) throw new Error('无法创建画布')
  surface.context.drawImage(image, 0, 0, width, height)
  return surface.canvas.toDataURL('image/jpeg', quality)
}

/** The largest version within the limit; the smallest one when none is. */
export async function compressImage(
  dataUrl: string,
  side = 1280,
  quality = 0.82,
  limit = COMPRESS_LIMIT,
): Promise<string> {
  const image = await decodeImage(dataUrl)
  let result = downscaleToJpeg(image, side, quality)
  for (const [smaller, lower] of COMPRESS_LADDER) {
    if (result.length <= limit) break
    if (smaller < side) result = downscaleToJpeg(image, smaller, lower)
  }
  return result
}

export function rotatedSize(w: number, h: number, degrees: number): { w: number; h: number } {
  return Math.round(degrees / 90) % 2 === 0 ? { w, h } : { w: h, h: w }
}

/** The picture turned by a quarter, clockwise for 1. */
export function rotateQuarterTurn(
  source: Source,
  w: number,
  h: number,
  direction: Turn,
  type = 'image/jpeg',
): string | undefined {
  const turned = rotatedSize(w, h, 90)
  const surface = whiteCanvas(turned.w, turned.h)
  if (!surface) return undefined
  surface.context.translate(turned.w / 2, turned.h / 2)
  surface.context.rotate((direction * Math.PI) / 2)
  surface.context.drawImage(source, -w / 2, -h / 2, w, h)
  return surface.canvas.toDataURL(type, TURN_QUALITY)
}

const turnedType = (url: string) => (/^data:image\/png[;,]/i.test(url) ? 'image/png' : 'image/jpeg')

/** Turns a picture that lives in the page; none when it can't be decoded. */
export async function rotateDataUrl(
  url: string,
  direction: Turn,
  type = turnedType(url),
): Promise<string | undefined> {
  if (!isDataUrl(url)) return undefined
  try {
    const image = await decodeImage(url)
    const { naturalWidth: w, naturalHeight: h } = image
    return w && h ? rotateQuarterTurn(image, w, h, direction, type) : undefined
  } catch {
    return undefined
  }
}

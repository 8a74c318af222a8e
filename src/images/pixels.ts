/** Cutting, covering, turning, shrinking and encoding a picture in one go; runs in a worker. */
import type { Cover, ImageEdit, Step } from '../../common/images/edit'
import { dataUrlOf } from './dataUrl'

/** Clockwise for 1. */
export type Turn = 1 | -1

export type { Cover, Step }

export interface PixelJob extends ImageEdit {
  /** A string is a data URL. */
  source: string | Blob | ImageBitmap
  turn?: Turn
  type?: string
}

type Painter = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

export function paintCovers(context: Painter, covers: readonly Cover[]): void {
  context.fillStyle = context.strokeStyle = '#fff'
  context.lineCap = context.lineJoin = 'round'
  for (const cover of covers) {
    if (cover.kind === 'area') {
      context.fillRect(cover.x, cover.y, cover.w, cover.h)
      continue
    }
    const [first, ...rest] = cover.points
    if (!first) continue
    context.lineWidth = cover.width
    context.beginPath()
    context.moveTo(first.x, first.y)
    // A line of no length draws its round end: the dot of a short press.
    for (const { x, y } of rest.length ? rest : [first]) context.lineTo(x, y)
    context.stroke()
  }
}

/** `picture` holds the part that stays. */
function draw(picture: ImageBitmap, { covers = [], crop, turn }: PixelJob, side: number): OffscreenCanvas {
  const scale = Math.min(1, side / Math.max(picture.width, picture.height))
  const w = Math.max(1, Math.round(picture.width * scale))
  const h = Math.max(1, Math.round(picture.height * scale))
  const canvas = new OffscreenCanvas(turn ? h : w, turn ? w : h)
  // The pixels are read at once, so they would only travel to the graphics card and back.
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('无法创建画布')
  // JPEG would turn what is transparent black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, canvas.width, canvas.height)
  // In whole numbers: the sine of a quarter turn is a hair beside 1, which makes drawing several times slower.
  if (turn === 1) context.setTransform(0, 1, -1, 0, h, 0)
  if (turn === -1) context.setTransform(0, -1, 1, 0, 0, w)
  context.imageSmoothingEnabled = scale < 1
  context.imageSmoothingQuality = 'high'
  context.scale(w / picture.width, h / picture.height)
  context.drawImage(picture, 0, 0)
  if (crop) context.translate(-crop.x, -crop.y)
  paintCovers(context, covers)
  return canvas
}

/** In the browser for some time, but not yet in the compiler's types. */
const Bytes = Uint8Array as unknown as { fromBase64: (text: string) => Uint8Array<ArrayBuffer> }

/** Several times faster than fetching the address. */
function blobOf(dataUrl: string): Blob {
  const comma = dataUrl.indexOf(',')
  const type = /^data:([^;,]*);base64$/i.exec(dataUrl.slice(0, comma))?.[1]
  if (!type) throw new Error('图片解码失败')
  return new Blob([Bytes.fromBase64(dataUrl.slice(comma + 1))], { type })
}

async function decode({ source, crop }: PixelJob): Promise<ImageBitmap> {
  const image = typeof source === 'string' ? blobOf(source) : source
  if (!crop) return image instanceof Blob ? createImageBitmap(image) : image
  return createImageBitmap(image, crop.x, crop.y, crop.w, crop.h)
}

/** Answers a data URL. */
export async function processPixels(job: PixelJob): Promise<string> {
  const { type = 'image/jpeg', steps, limit = Infinity } = job
  const picture = await decode(job).catch(() => {
    throw new Error('图片解码失败')
  })
  let result = ''
  for (const [side, quality] of steps) {
    result = await dataUrlOf(await draw(picture, job, side).convertToBlob({ type, quality }))
    if (result.length <= limit) break
  }
  picture.close()
  return result
}

/** Shrinking, cutting and turning pictures, beside the page so that it never stands still for it. */
import PixelWorker from './pixelWorker?worker&inline'
import type { PixelJob, Step, Turn } from './pixels'
import { isDataUrl } from './references'

export type { Turn }

/** Fallback steps of the compression. */
const COMPRESS_LADDER: readonly Step[] = [
  [1280, 0.82],
  [1080, 0.75],
  [896, 0.7],
]

/** In characters of the data URL. */
export const COMPRESS_LIMIT = 700 * 1024

const TURN_QUALITY = 0.94

/** Vector pictures can only be drawn by the page itself. */
async function drawnByPage(dataUrl: string): Promise<ImageBitmap> {
  const image = new Image()
  image.src = dataUrl
  await image.decode().catch(() => {
    throw new Error('图片解码失败')
  })
  return createImageBitmap(image)
}

/** Answers a data URL. An `ImageBitmap` is used up by it. */
export async function editPixels({ source, ...job }: PixelJob) {
  const vector = typeof source === 'string' && /^data:image\/svg/i.test(source)
  const pixels = vector ? await drawnByPage(source) : source
  const worker = new PixelWorker()
  try {
    return await new Promise<string>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<{ dataUrl?: string; problem?: string }>) =>
        data.dataUrl ? resolve(data.dataUrl) : reject(new Error(data.problem))
      worker.onerror = () => reject(new Error('图片处理没能开始'))
      worker.postMessage({ ...job, source: pixels }, pixels instanceof ImageBitmap ? [pixels] : [])
    })
  } finally {
    worker.terminate()
  }
}

/** The steps of a compression that begins with this side and quality. */
export const compressSteps = (side: number, quality: number): Step[] => [
  [side, quality],
  ...COMPRESS_LADDER.filter(([smaller]) => smaller < side),
]

/** As JPEG, the largest version within the limit; the smallest one when none is. Never enlarged. */
export const compressImage = (
  source: PixelJob['source'],
  side = 1280,
  quality = 0.82,
  limit = COMPRESS_LIMIT,
): Promise<string> => editPixels({ source, steps: compressSteps(side, quality), limit })

export function rotatedSize(w: number, h: number, degrees: number): { w: number; h: number } {
  return Math.round(degrees / 90) % 2 === 0 ? { w, h } : { w: h, h: w }
}

const turnedType = (url: string) => (/^data:image\/png[;,]/i.test(url) ? 'image/png' : 'image/jpeg')

/** The picture turned by a quarter; none when it can't be decoded. */
export async function rotateDataUrl(
  url: string,
  turn: Turn,
  type = turnedType(url),
): Promise<string | undefined> {
  if (!isDataUrl(url)) return undefined
  return editPixels({ source: url, turn, type, steps: [[Infinity, TURN_QUALITY]] }).catch(() => undefined)
}

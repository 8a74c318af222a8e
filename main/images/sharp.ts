import type { Sharp, SharpOptions } from 'sharp'

/** Half a picture is an error. Mere warnings are common with complete phone photos. */
export const TOLERANT = { failOn: 'truncated' } as const

/** Bytes of a vector picture, also packed, whatever the file is called. */
function isVector(bytes: Buffer): boolean {
  const head = bytes.toString('latin1', 0, 2000)
  if (/^(?:\xff\xd8|\x89PNG|GIF8|RIFF|BM|II|MM)/.test(head)) return false
  return head.startsWith('\x1f\x8b') || /^[\s\xef\xbb\xbf]*</.test(head) || /<svg/i.test(head)
}

/**
 * Loads the image library with the first picture that needs it: the window would otherwise open later. A few lines of a
 * vector picture can keep it busy for minutes, and with it every file that is to be saved, so it opens none from outside.
 */
export async function loadSharp(): Promise<(bytes: Buffer, options?: SharpOptions) => Sharp> {
  const sharp = (await import('sharp')).default
  return (bytes, options) => {
    if (bytes.length === 0) throw new Error('这张照片的文件是空的，请重新拍一张或再选一次')
    if (isVector(bytes)) throw new Error('矢量图不能当照片用')
    return sharp(bytes, options)
  }
}

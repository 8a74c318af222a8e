/** Smaller versions of stored photos: a window that decodes a dozen at full size stands still for half a minute. */
import { readBytes } from '../base/files'
import { settledStampOf } from '../base/stamp'
import { loadSharp } from './sharp'

/** Enough for some days' homework, in a few megabytes. */
const MOST_KEPT = 120
const kept = new Map<string, Promise<Buffer | undefined>>()

/**
 * A stored photo as upright JPEG with no side longer than `side`; nothing where its own file does as well, or is more
 * than we can read.
 */
export async function smallImage(file: string, side: number): Promise<Buffer | undefined> {
  const sharp = await loadSharp()
  const bytes = await readBytes(file)
  try {
    const { width, height } = await sharp(bytes).metadata()
    if (Math.max(width, height) <= side * 1.5) return undefined
    // What there is of a damaged photo is shown, as the page itself does.
    return await sharp(bytes, { failOn: 'none' })
      .autoOrient()
      .resize(side, side, { fit: 'inside' })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 80 })
      .toBuffer()
  } catch {
    return undefined
  }
}

/** The same for pages, which ask again with every look. A photo that was turned since has another stamp. */
export function smallImageToShow(file: string, side: number): Promise<Buffer | undefined> {
  const stamp = settledStampOf(file)
  if (!stamp) return smallImage(file, side)
  const key = `${side} ${file} ${stamp}`
  const small = kept.get(key) ?? smallImage(file, side)
  // The one that was asked for last stays longest.
  kept.delete(key)
  kept.set(key, small)
  small.catch(() => kept.delete(key))
  for (const oldest of kept.keys()) {
    if (kept.size <= MOST_KEPT) break
    kept.delete(oldest)
  }
  return small
}

import { loadSharp } from './sharp'

/** Whether the bytes can be shown: a phone photo in HEIC or a text may be called .jpg too. */
export async function isPicture(bytes: Buffer): Promise<boolean> {
  // The library doesn't know this format, but the windows do.
  if (bytes.subarray(0, 2).toString('latin1') === 'BM') return true
  const sharp = await loadSharp().catch(() => undefined)
  if (!sharp) return true
  try {
    await sharp(bytes, { failOn: 'none' }).resize(16).toBuffer()
    return true
  } catch {
    return false
  }
}

/** Saving a copy of a picture where the pupil chooses. */
import { bridge, canUse, plainMessage } from '../bridge'
import { exportFileName, sanitizeFileName } from './fileNames'
import { isDataUrl } from './references'
import { saveFile, type SaveResult } from './saveFile'

/**
 * The patterns are not anchored and are tried in order, so `image/svg+xml` finds `svg`.
 */
const EXTENSIONS = [
  [/png/, 'png'],
  [/jpe?g/, 'jpg'],
  [/webp/, 'webp'],
  [/gif/, 'gif'],
  [/bmp/, 'bmp'],
  [/svg/, 'svg'],
] as const

/** By the kind of the data, else by the name, else png. */
export function imageFileExtension(source: string, path: string): string {
  // An address that is no data URL gives an empty type, which matches no pattern and leaves the
  // choice to `path`.
  const type = /^data:([^;,]*)/i.exec(source)?.[1]?.toLowerCase() ?? ''
  const known = EXTENSIONS.find(([pattern]) => pattern.test(type))?.[1]
  // At least one character must stand before the dot: `a.PNG` gives `png`, while a bare `.png`
  // falls through to the default.
  return known ?? /.\.([a-z0-9]{2,5})$/i.exec(path)?.[1]?.toLowerCase() ?? 'png'
}

/** What follows the scheme of an address, without its query. */
const urlPath = (text: string): string => /^[a-z][a-z0-9+.-]*:\/\/([^?]*)/i.exec(text)?.[1] ?? ''

export function dataUrlToBytes(dataUrl: string): Uint8Array<ArrayBuffer> | undefined {
  const comma = dataUrl.indexOf(',')
  // Without a comma the head is empty and fails the pattern, so the answer is `undefined`.
  const head = /^data:[^,]*?(;base64)?$/i.exec(dataUrl.slice(0, Math.max(0, comma)))
  if (!head) return undefined
  const payload = dataUrl.slice(comma + 1)
  try {
    // `atob` yields one character per byte, so the character codes are the bytes.
    if (head[1]) return Uint8Array.from(atob(payload), (char) => char.charCodeAt(0))
    // Data without `;base64` is percent-encoded text; a malformed escape throws and ends as
    // `undefined`.
    return new TextEncoder().encode(decodeURIComponent(payload))
  } catch {
    return undefined
  }
}

/** Never fails: the answer says what happened. */
export async function saveImageAs(source: string, name: string): Promise<SaveResult> {
  const path = isDataUrl(source) ? '' : urlPath(source)
  if (!isDataUrl(source) && (!path || !canUse('readImage')))
    return { kind: 'error', message: '这个环境里读不出图片内容，存不了' }
  try {
    const dataUrl = path ? await bridge.readImage(path) : source
    const bytes = dataUrlToBytes(dataUrl)
    // Covers both data that could not be decoded and data of no bytes.
    if (!bytes?.length) return { kind: 'error', message: '读出来的图是空的' }
    const fileName = exportFileName(sanitizeFileName(name) || '图片', imageFileExtension(dataUrl, path))
    return await saveFile(fileName, bytes, '保存没成功')
  } catch (error) {
    return { kind: 'error', message: plainMessage(error) || '保存没成功' }
  }
}

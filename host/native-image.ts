// `nativeImage`: enough of a picture to know whether it is one and how big. It decodes no pixels, so it can neither
// crop nor encode; the application's picture work has libraries for that.
import { readFileSync } from 'node:fs'

type Size = { width: number; height: number }

const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])

function jpegSize(data: Buffer): Size | null {
  let at = 2
  while (at + 9 < data.length && data[at] === 0xff) {
    const marker = data[at + 1] ?? 0
    // The frame headers carry the size; C4, C8 and CC are tables of other kinds in the same range.
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { width: data.readUInt16BE(at + 7), height: data.readUInt16BE(at + 5) }
    at += 2 + data.readUInt16BE(at + 2)
  }
  return null
}

/** An icon file holds a picture in several sizes; the biggest speaks for all. */
function icoSize(data: Buffer): Size | null {
  const count = data.readUInt16LE(4)
  if (count === 0 || data.length < 6 + count * 16) return null
  const sizes = Array.from({ length: count }, (_, i) => data[6 + i * 16] || 256)
  const width = Math.max(...sizes)
  return { width, height: data[7 + sizes.indexOf(width) * 16] || 256 }
}

function sizeOf(data: Buffer): Size | null {
  if (data.length >= 24 && data.subarray(0, 8).equals(PNG)) {
    return { width: data.readUInt32BE(16), height: data.readUInt32BE(20) }
  }
  if (data.length >= 4 && data.readUInt16BE(0) === 0xffd8) return jpegSize(data)
  if (data.length >= 22 && data.readUInt32LE(0) === 0x00010000) return icoSize(data)
  return null
}

class NativeImage {
  constructor(
    private readonly data: Buffer | null,
    private readonly size: Size | null,
  ) {}

  isEmpty = (): boolean => this.size === null
  getSize = (): Size => ({ ...(this.size ?? { width: 0, height: 0 }) })
  getAspectRatio = (): number => (this.size ? this.size.width / this.size.height : 1)

  resize({ width, height }: Partial<Size>): NativeImage {
    if (!this.size) return this
    const ratio = this.getAspectRatio()
    const wide = width ?? Math.round((height ?? this.size.height) * ratio)
    return new NativeImage(null, { width: wide, height: height ?? Math.round(wide / ratio) })
  }

  /** Only a picture that came as PNG, unchanged, can be had as one. */
  toPNG(): Buffer {
    if (!this.size) return Buffer.alloc(0)
    if (this.data?.subarray(0, 8).equals(PNG)) return this.data
    throw new Error('This picture can only be encoded by the real Electron')
  }
}

const fromBuffer = (data: Buffer): NativeImage => {
  const size = sizeOf(data)
  return new NativeImage(size && data, size)
}

export const nativeImage = {
  createEmpty: (): NativeImage => new NativeImage(null, null),
  createFromBuffer: fromBuffer,
  createFromDataURL: (url: string): NativeImage =>
    fromBuffer(Buffer.from(url.replace(/^data:[^,]*,/, ''), 'base64')),
  createFromPath(path: string): NativeImage {
    try {
      return fromBuffer(readFileSync(path))
    } catch {
      return nativeImage.createEmpty()
    }
  },
}

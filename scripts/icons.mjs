// Draws assets/icon.png and assets/icon.ico from the page's logo.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { ROOT } from './setup/root.mjs'

const logo = readFileSync(join(ROOT, 'public/logo.svg'))
/** @param {number} size */
const draw = (size) => sharp(logo, { density: (72 * size) / 64 }).resize(size, size)

/** The picture form that every Windows version and installer reads at small sizes: rows from below, BGRA. @param {number} size */
async function bitmap(size) {
  const pixels = await draw(size).ensureAlpha().raw().toBuffer()
  const header = Buffer.alloc(40)
  header.writeUInt32LE(40, 0)
  header.writeInt32LE(size, 4)
  header.writeInt32LE(size * 2, 8) // colours and the mask below them
  header.writeUInt16LE(1, 12)
  header.writeUInt16LE(32, 14)
  const rows = Buffer.alloc(pixels.length)
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const from = (y * size + x) * 4
      const to = ((size - 1 - y) * size + x) * 4
      const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(from, from + 4)
      rows.set([blue, green, red, alpha], to)
    }
  }
  const mask = Buffer.alloc(Math.ceil(size / 32) * 4 * size)
  return Buffer.concat([header, rows, mask])
}

const sizes = [16, 24, 32, 48, 64, 128, 256]
const pictures = await Promise.all(
  sizes.map((size) => (size === 256 ? draw(size).png().toBuffer() : bitmap(size))),
)

const head = Buffer.alloc(6 + 16 * sizes.length)
head.writeUInt16LE(1, 2)
head.writeUInt16LE(sizes.length, 4)
let offset = head.length
sizes.forEach((size, at) => {
  const entry = 6 + 16 * at
  const { length } = pictures[at] ?? ''
  // One byte for the size: 256 is written as 0.
  head.writeUInt8(size % 256, entry)
  head.writeUInt8(size % 256, entry + 1)
  head.writeUInt16LE(1, entry + 4)
  head.writeUInt16LE(32, entry + 6)
  head.writeUInt32LE(length, entry + 8)
  head.writeUInt32LE(offset, entry + 12)
  offset += length
})
writeFileSync(join(ROOT, 'assets/icon.ico'), Buffer.concat([head, ...pictures]))
await draw(512).png().toFile(join(ROOT, 'assets/icon.png'))

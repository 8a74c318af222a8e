// npm run assets: makes the icons and the sign-up guide in assets/ from their sources.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import sharp from 'sharp'
import { ROOT } from './setup/root.mjs'
import { findBrowser } from './setup/system.mjs'

const ICON = join(ROOT, 'public/logo.svg')
const SIZES = [16, 24, 32, 48, 64, 128, 256]

/** @param {number} size */
const png = (size) => sharp(ICON, { density: 576 }).resize(size, size).png({ compressionLevel: 9 }).toBuffer()

/** An ICO file is a table of contents followed by the pictures. @param {Buffer[]} pictures */
function ico(pictures) {
  const head = Buffer.alloc(6 + 16 * pictures.length)
  head.writeUInt16LE(1, 2)
  head.writeUInt16LE(pictures.length, 4)
  let offset = head.length
  pictures.forEach((picture, i) => {
    const at = 6 + 16 * i
    // One byte for the size: 256 is written as 0.
    head.writeUInt8((SIZES[i] ?? 0) % 256, at)
    head.writeUInt8((SIZES[i] ?? 0) % 256, at + 1)
    head.writeUInt16LE(1, at + 4)
    head.writeUInt16LE(32, at + 6)
    head.writeUInt32LE(picture.length, at + 8)
    head.writeUInt32LE(offset, at + 12)
    offset += picture.length
  })
  return Buffer.concat([head, ...pictures])
}

writeFileSync(join(ROOT, 'assets/icon.ico'), ico(await Promise.all(SIZES.map(png))))
writeFileSync(join(ROOT, 'assets/icon.png'), await png(512))

const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
const page = await browser.newPage()
await page.goto(pathToFileURL(join(ROOT, 'resources/volcano-guide.html')).href)
await page.pdf({
  path: join(ROOT, 'assets/volcano-guide.pdf'),
  preferCSSPageSize: true,
  printBackground: true,
})
await browser.close()

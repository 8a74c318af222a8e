/*
 * Checks that the page can load stored pictures and recordings through the application's own
 * address schemes. Pictures are saved through the API or laid straight into the parents' inbox,
 * then loaded by an image element whose natural size tells which version arrived. That is why the
 * test photos are never square: a quarter turn swaps their sides. The recording is built byte by
 * byte, so its length is known exactly.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { fileAddress } from '../../common/text/fileAddress'
import { launch } from './harness'

let page: Page
let inbox: string

beforeAll(async () => {
  const app = await launch()
  page = await app.page()
  inbox = join(app.dataDir, 'users/u_default/parent-inbox')
  // Files are written here directly, without the application, so the folder has to exist first.
  mkdirSync(inbox, { recursive: true })
})

const photo = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#2a8' } })
    .png()
    .toBuffer()
const dataUrl = (png: Buffer) => `data:image/png;base64,${png.toString('base64')}`

/** Width and height of a picture as the page shows it; nothing when it can't be shown. */
const shown = (address: string) =>
  page.evaluate(async (src) => {
    // A new element for each call, and decode rejects when the address gives no picture, which
    // becomes null.
    const image = Object.assign(new Image(), { src })
    return image.decode().then(
      () => [image.naturalWidth, image.naturalHeight],
      () => null,
    )
  }, address)

test('a stored photo shows in the page, and turned after it was turned', async () => {
  const name = await page.evaluate((url) => window.veskoAPI!.saveImage!(url), dataUrl(await photo(30, 20)))
  expect(await shown(`appimg://${name}`)).toEqual([30, 20])
  // The page sends the turned picture itself, and the call puts it under the same name.
  const turned = dataUrl(await photo(20, 30))
  expect(await page.evaluate(([n, url]) => window.veskoAPI!.rotateImage!(n!, url!), [name, turned])).toBe(
    true,
  )
  // A page keeps the pictures that it shows, so it asks for the turned one by another query.
  expect(await shown(`appimg://${name}?r=1`)).toEqual([20, 30])
  // After a reload the page has to load the picture anew, so the plain address must give the
  // turned one as well.
  await page.reload()
  expect(await shown(`appimg://${name}`)).toEqual([20, 30])
  expect(await shown('appimg://0123456789abcdef.png')).toBeNull()
})

test('a thumbnail is small, and follows when the photo is turned', async () => {
  const big = dataUrl(await photo(2000, 1000))
  const name = await page.evaluate((url) => window.veskoAPI!.saveImage!(url), big)
  // The longer side is brought to 640, so 2000 by 1000 becomes 640 by 320. Asked for 1600, the
  // photo comes in its full size.
  expect(await shown(`appimg://${name}?side=640`)).toEqual([640, 320])
  expect(await shown(`appimg://${name}?side=1600`)).toEqual([2000, 1000])
  expect(await page.evaluate((n) => window.veskoAPI!.turnImage!(n, 1), name)).toBe(true)
  // A thumbnail of this size was already served before the turn, and that one must not come again.
  expect(await shown(`appimg://${name}?r=1&side=640`)).toEqual([320, 640])
  expect(await shown(`appimg://${name}?r=1`)).toEqual([1000, 2000])
})

// Names that are awkward in an address: full-width signs, blanks, a percent sign with no valid
// escape behind it, brackets, capitals in the ending. The last has 65 Chinese characters, which
// take 195 bytes in UTF-8.
test.each([
  '12-数学作业（1）.png',
  '13-语文 第二页 (终稿).PNG',
  '14-第三章：方程.png',
  '15-100%[2].png',
  `16-${'八年级下册期末复习重点难点'.repeat(5)}.png`,
])('the file %s from the parents shows in the page', async (name) => {
  writeFileSync(join(inbox, name), await photo(30, 20))
  expect(await shown(fileAddress(name))).toEqual([30, 20])
})

test('an uploaded recording plays and can be moved to another place', async () => {
  const name = await page.evaluate(
    async (bytes) => {
      // Arguments cross into the page as plain numbers, so the bytes are put together again here.
      const reply = await window.veskoAPI!.storeUpload!({ name: '录音.WAV', data: new Uint8Array(bytes) })
      return reply.ok ? reply.name : reply.message
    },
    [...recording(10)],
  )
  expect(name).toMatch(/\.wav$/)
  const heard = await page.evaluate(async (src) => {
    const audio = Object.assign(new Audio(src), { muted: true })
    const next = (event: string) =>
      new Promise((resolve) => audio.addEventListener(event, resolve, { once: true }))
    await audio.play()
    await next('timeupdate')
    // The listener is set before the jump, as the event could otherwise pass unheard.
    const moved = next('seeked')
    audio.currentTime = 8
    await moved
    audio.pause()
    return { duration: Math.round(audio.duration), at: Math.floor(audio.currentTime) }
  }, `appfile://${name}`)
  expect(heard).toEqual({ duration: 10, at: 8 })
})

/** A tone of some seconds as a wave file: 8 kHz, 8 bits, one channel. */
function recording(seconds: number): Buffer {
  const rate = 8000
  // Eight-bit samples have no sign and rest at 128, so this tone moves between 68 and 188.
  const samples = Buffer.from(
    Array.from({ length: seconds * rate }, (_, i) => 128 + Math.round(60 * Math.sin(i / 3))),
  )
  const head = Buffer.alloc(44)
  head.write('RIFF')
  // Counts everything behind the first eight bytes: ten seconds are 80,000 samples, which gives
  // 80,036.
  head.writeUInt32LE(36 + samples.length, 4)
  head.write('WAVEfmt ', 8)
  head.writeUInt32LE(16, 16)
  head.writeUInt16LE(1, 20)
  head.writeUInt16LE(1, 22)
  head.writeUInt32LE(rate, 24)
  // Bytes per second, equal to the rate because each sample is a single byte.
  head.writeUInt32LE(rate, 28)
  head.writeUInt16LE(1, 32)
  head.writeUInt16LE(8, 34)
  head.write('data', 36)
  head.writeUInt32LE(samples.length, 40)
  return Buffer.concat([head, samples])
}

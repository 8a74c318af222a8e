/*
 * Checks how media reach the page through two schemes that the application serves itself, and
 * whether devices and clipboard work without a prompt. The setup writes a small picture and a long
 * sound file into the data folder, then registers handlers in the main process that turn the host
 * of an address into a file name there. The tests share this one application and page, and one of
 * them overwrites the picture.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { launchHostApp, notesOf, run } from '../fixtures/host-app/drive'
import type { Application } from './harness'

let app: Application
let page: Page
beforeAll(async () => {
  // Chromium then offers an artificial camera and microphone, so the last test needs no hardware.
  app = await launchHostApp({
    args: ['--use-fake-device-for-media-stream'],
  })
  page = await app.page()
  const dir = join(app.dataDir, 'media')
  mkdirSync(dir)
  writeFileSync(
    join(dir, 'photo.png'),
    await sharp({ create: { width: 6, height: 4, channels: 3, background: '#f00' } })
      .png()
      .toBuffer(),
  )
  writeFileSync(join(dir, '录音 (1).wav'), silence(600))
  // The folder arrives as args[0]. A name such as "录音 (1).wav" is no valid domain, for which
  // domainToUnicode gives an empty string; the decoded name is used then. A file that cannot be
  // read becomes a 404 under "shown".
  await run(
    page,
    `
    const { pathToFileURL } = process.getBuiltinModule('node:url')
    const { join } = process.getBuiltinModule('node:path')
    const { domainToUnicode } = process.getBuiltinModule('node:url')
    const open = ({ url, headers }) => {
      note('asked', url, headers.get('range'))
      const name = decodeURIComponent(new URL(url).host)
      return electron.net.fetch(pathToFileURL(join(args[0], domainToUnicode(name) || name)).href)
    }
    electron.protocol.handle('played', open)
    electron.protocol.handle('shown', async (request) => {
      const file = await open(request).catch(() => null)
      return file ? new Response(await file.arrayBuffer(), { headers: { 'Content-Type': 'image/png', 'Cache-Control': 'no-store' } })
        : new Response('not found', { status: 404 })
    })`,
    dir,
  )
})

/** An audio file of so many seconds. */
function silence(seconds: number): Buffer {
  const rate = 16_000
  // A header of 44 bytes, then two bytes for each sample: 600 seconds give 44 + 600 * 16000 * 2 =
  // 19200044 bytes. The zeros of alloc are the silence.
  const data = Buffer.alloc(44 + seconds * rate * 2)
  data.write('RIFF')
  // RIFF sizes leave out the eight bytes of the tag and the size field itself.
  data.writeUInt32LE(data.length - 8, 4)
  data.write('WAVEfmt ', 8)
  data.writeUInt32LE(16, 16)
  data.writeUInt16LE(1, 20)
  data.writeUInt16LE(1, 22)
  data.writeUInt32LE(rate, 24)
  data.writeUInt32LE(rate * 2, 28)
  data.writeUInt16LE(2, 32)
  data.writeUInt16LE(16, 34)
  data.write('data', 36)
  data.writeUInt32LE(data.length - 44, 40)
  return data
}

test('a picture of the application can be shown, drawn on a canvas, and is never kept', async () => {
  const draw = () =>
    page.evaluate(
      () =>
        new Promise((resolve) => {
          const image = new Image()
          image.onerror = () => resolve('missing')
          image.onload = () => {
            const context = document.createElement('canvas').getContext('2d')!
            // Reading pixels throws on a canvas tainted by a foreign picture, so the colours below
            // also prove that this one may be read.
            context.drawImage(image, 0, 0)
            resolve([image.width, image.height, ...context.getImageData(0, 0, 1, 1).data])
          }
          image.src = 'shown://Photo.png'
        }),
    )
  expect(await draw()).toEqual([6, 4, 255, 0, 0, 255])
  const turned = await sharp({ create: { width: 4, height: 6, channels: 3, background: '#00f' } })
    .png()
    .toBuffer()
  // Same address, other shape and colour: a copy kept from the first drawing would still be 6 by 4
  // and red.
  writeFileSync(join(app.dataDir, 'media/photo.png'), turned)
  // Within one document browsers reuse a picture that is still shown.
  await page.reload()
  expect(await draw()).toEqual([4, 6, 0, 0, 255, 255])
  expect(await page.evaluate(() => fetch('shown://none.png').then((answer) => answer.status))).toBe(404)
})

test('a long file arrives whole, whatever part was asked for: parts are the affair of the application', async () => {
  const answer = await page.evaluate(
    async (url) => {
      // The application ignores the range and answers with the whole file, so the status must stay
      // 200 and not become 206.
      const answer = await fetch(url, { headers: { Range: 'bytes=1-3' } })
      const { size } = await answer.blob()
      return { status: answer.status, length: answer.headers.get('Content-Length'), size }
    },
    `played://${encodeURIComponent('录音 (1).wav')}`,
  )
  expect(answer).toEqual({ status: 200, length: null, size: 44 + 600 * 32_000 })
  // The header did reach the handler; the host neither dropped it nor cut the answer itself.
  expect(notesOf(app).findLast(([what]) => what === 'asked')?.[2]).toBe('bytes=1-3')
})

test('camera, microphone, storage and clipboard are there without a question', async () => {
  const found = await page.evaluate(async () => {
    // A refused permission would reject here and fail the test.
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video: true })
    const kinds = stream.getTracks().map(({ kind }) => kind)
    stream.getTracks().forEach((track) => track.stop())
    await navigator.clipboard.writeText('复制')
    return [kinds, await navigator.clipboard.readText(), isSecureContext]
  })
  expect(found).toEqual([['audio', 'video'], '复制', true])
})

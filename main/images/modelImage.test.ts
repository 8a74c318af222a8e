/*
 * Checks what a model is sent for stored photos and for data URLs: upright, within the size
 * limits, labelled with the true format, or nothing when a photo can't be used. The tests share
 * one temporary data root, and `store` writes straight into its images folder, so any bytes can
 * lie under any name. Results are decoded again with the real image library rather than compared
 * with fixed files. No test may store `missing.jpg`, since two of them need it absent.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { gzipSync } from 'node:zlib'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { setDataRoot } from '../base/dataRoot'
import { modelImageScale } from './imageSize'
import { isPicture } from './isPicture'
import { compressDataUrlForModel, readImageAsModelInput, readPhotoForModel, toDataUrls } from './modelImage'

let dir: string
beforeAll(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'model-image-'))
  // `store` creates no folders, so this one has to exist before the first test.
  fs.mkdirSync(path.join(dir, 'images'))
  setDataRoot(dir)
})
afterAll(() => fs.rmSync(dir, { recursive: true, force: true }))

const store = (name: string, bytes: Buffer) => fs.writeFileSync(path.join(dir, 'images', name), bytes)
const dataUrl = (type: string, bytes: Buffer) => `data:image/${type};base64,${bytes.toString('base64')}`
const bytesOf = (url: string) => Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')

/** A photo whose left half is black and whose right half is noise, so that it doesn't compress away. */
function photo(width: number, height: number) {
  const pixels = Buffer.alloc(width * height * 3)
  let seed = 1
  for (let i = 0; i < pixels.length; i++) {
    // The products stay below 2^53, so the arithmetic is exact and the noise is the same in every
    // run.
    seed = (seed * 48271) % 2147483647
    // `i / 3` counts pixels and its remainder by `width` is the column: at width 400, columns 200
    // to 399 get values from 128 to 255.
    if ((i / 3) % width >= width / 2) pixels[i] = 128 + (seed % 128)
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
}

// The longer side is brought down to 4096, as in 4096 / 10000 = 0.4096; zero, NaN and negative
// sizes give 1.
test.each([
  [7000, 10000, 0.4096],
  [4032, 3024, 1],
  [20000, 900, 0.2048],
  [0, 10, 1],
  [NaN, 10, 1],
  [-5, 10, 1],
])('%i × %i pixels are scaled by %f', (w, h, scale) => expect(modelImageScale(w, h)).toBeCloseTo(scale, 10))

test('a phone photo reaches the model the right way up and within its limits', async () => {
  // Only the tag asks for a turn; the pixels lie 5000 wide. Upright they are 600 × 5000, and 4096
  // / 5000 makes that 491.52, rounded to 492, by 4096.
  const lying = await photo(5000, 600).jpeg({ quality: 100 }).withMetadata({ orientation: 6 }).toBuffer()
  store('phone.jpg', lying)
  const sent = bytesOf(await readImageAsModelInput('phone.jpg'))
  const { width, height, orientation, format } = await sharp(sent).metadata()
  expect({ width, height, orientation, format }).toEqual({
    width: 492,
    height: 4096,
    orientation: undefined,
    format: 'jpeg',
  })
  // Turned by a quarter to the right, the black left half comes to lie on top.
  const brightness = async (top: number) => {
    // `stats` reads the original input and ignores pending steps, so the strip is encoded first
    // and opened anew.
    const strip = await sharp(sent).extract({ left: 0, top, width: 492, height: 500 }).png().toBuffer()
    return (await sharp(strip).stats()).channels[0]!.mean
  }
  expect(await brightness(0)).toBeLessThan(10)
  expect(await brightness(3500)).toBeGreaterThan(120)
})

test('a strongly compressed photo is never sent lying on its side', async () => {
  const lying = await photo(1200, 600).jpeg({ quality: 40 }).withMetadata({ orientation: 6 }).toBuffer()
  const sent = bytesOf(await compressDataUrlForModel(dataUrl('jpeg', lying)))
  // A result larger than its source is normally dropped for the source; orientation 6 overrules
  // that.
  expect(sent.length).toBeGreaterThan(lying.length)
  expect(await sharp(sent).metadata()).toMatchObject({ width: 600, height: 1200 })
})

test('a photo whose file only has an oddity is turned like any other', async () => {
  const bytes = await photo(400, 200).jpeg({ quality: 100 }).withMetadata({ orientation: 6 }).toBuffer()
  // The segment length after the marker counts its own two bytes, so `scan` plus that length is
  // the last byte but one: the end of the spectrum.
  const scan = bytes.indexOf(Buffer.from([0xff, 0xda]))
  // Many phones write 0 for the end of the spectrum, which decoders warn of.
  bytes[scan + bytes.readUInt16BE(scan + 2)] = 0
  // Proves that the changed byte does raise a warning, which the tolerance used for models lets
  // pass.
  await expect(sharp(bytes, { failOn: 'warning' }).toBuffer()).rejects.toThrow('Invalid SOS')
  const sent = bytesOf(await compressDataUrlForModel(dataUrl('jpeg', bytes)))
  expect(await sharp(sent).metadata()).toMatchObject({ width: 200, height: 400 })
})

test('dark writing on a transparent ground stays readable', async () => {
  // Every pixel keeps its colour but becomes fully transparent; dropping the alpha channel without
  // a white ground would bring the black half back.
  const clear = photo(400, 400).ensureAlpha(0)
  const sent = await compressDataUrlForModel(dataUrl('png', await clear.png().toBuffer()))
  expect(sent).toMatch(/^data:image\/jpeg;base64,/)
  expect((await sharp(bytesOf(sent)).stats()).channels.map((channel) => channel.min)).toEqual([255, 255, 255])
})

test('an image that gains nothing, or can’t be read, goes out as it came', async () => {
  const flat = await sharp({ create: { width: 60, height: 40, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  store('shot.PNG', flat)
  // Only the last component of the name counts, and the upper-case ending still gives `image/png`.
  expect(await readImageAsModelInput('../x/shot.PNG')).toBe(dataUrl('png', flat))

  // The cut JPEG fails to decode, but its header still names the format, so the label stays as it
  // was.
  const half = (await photo(300, 300).jpeg().toBuffer()).subarray(0, 20_000)
  const inputs = [dataUrl('png', flat), dataUrl('jpeg', half), 'data:image/bmp;base64,Qk0=', 'data:,', '']
  expect(await toDataUrls(inputs)).toEqual(inputs)
  // A missing file is first read as empty bytes; the error comes from the fallback that reads it
  // again.
  await expect(readImageAsModelInput('missing.jpg')).rejects.toThrow()
})

test('among others, a photo that is gone or damaged counts as none', async () => {
  const whole = await photo(300, 300).jpeg().toBuffer()
  const files: [string, Buffer, boolean][] = [
    ['whole', whole, true],
    ['without its end mark', whole.subarray(0, -2), true],
    ['of a scanner', Buffer.from('BM6'), true],
    ['cut off', whole.subarray(0, whole.length / 2), false],
    ['empty', Buffer.alloc(0), false],
    ['lost by a power cut', Buffer.alloc(5000), false],
  ]
  // Where decoding fails, the last twentieth of the rows decides, here 15 of 300: grey filling has
  // no deviation, noise has. `BM` passes by its first two bytes alone.
  for (const [what, bytes, isGiven] of files) {
    store('one.jpg', bytes)
    expect([what, typeof (await readPhotoForModel('one.jpg'))]).toEqual([
      what,
      isGiven ? 'string' : 'undefined',
    ])
  }
  expect(await readPhotoForModel('missing.jpg')).toBeUndefined()
})

test('a photo can be asked for in a smaller size', async () => {
  store('page.jpg', await photo(1600, 1200).jpeg().toBuffer())
  // The longer side sets the scale: 400 / 1600 = 0.25, which makes 1200 rows 300.
  const small = bytesOf((await readPhotoForModel('page.jpg', 400))!)
  expect(await sharp(small).metadata()).toMatchObject({ format: 'jpeg', width: 400, height: 300 })
})

test('a picture whose name says another format is sent as what it is', async () => {
  const flat = await sharp({ create: { width: 60, height: 40, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  store('scan.jpg', flat)
  expect(await readImageAsModelInput('scan.jpg')).toBe(dataUrl('png', flat))
  expect(await compressDataUrlForModel(dataUrl('jpeg', flat))).toBe(dataUrl('png', flat))
})

test('a flat image above the provider’s limit is scaled even if its file grows', async () => {
  const flat = sharp({ create: { width: 7000, height: 5200, channels: 3, background: 'white' } })
  const source = await flat.png({ palette: true }).toBuffer()
  const sent = bytesOf(await compressDataUrlForModel(dataUrl('png', source)))
  // Growth alone would return the source; its 36.4 million pixels forbid that. 4096 / 7000 turns
  // 5200 rows into 3043.
  expect(sent.length).toBeGreaterThan(source.length)
  expect(await sharp(sent).metadata()).toMatchObject({ format: 'jpeg', width: 4096, height: 3043 })
}, 60_000)

test('a vector picture that is called a photo is neither drawn nor sent', async () => {
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9"/></svg>'
  // Plain, behind a byte order mark and a line break, and gzipped: each is refused before the
  // library opens it.
  for (const bytes of [Buffer.from(drawing), Buffer.from(`\uFEFF\n${drawing}`), gzipSync(drawing)]) {
    store('drawing.jpg', bytes)
    expect(await isPicture(bytes)).toBe(false)
    expect(await readPhotoForModel('drawing.jpg')).toBeUndefined()
  }
})

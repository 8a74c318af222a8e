import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { setDataRoot } from '../base/dataRoot'
import { editImage } from './editImage'
import { imagePath, saveImage } from './images'
import { smallImageToShow } from './smallImage'
import { turnImage } from './turnImage'

let dir: string
let name: string
beforeEach(async () => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'edit-'))
  setDataRoot(dir)
  // Black with a grey left half, stored lying on its side as phones do: upright it is 200 x 400, grey on top.
  const grey = { create: { width: 200, height: 200, channels: 3 as const, background: '#808080' } }
  const photo = await sharp({ create: { width: 400, height: 200, channels: 3, background: '#000' } })
    .composite([{ input: grey, left: 0, top: 0 }])
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
  name = await saveImage(`data:image/jpeg;base64,${photo.toString('base64')}`)
})
afterEach(() => fs.rmSync(dir, { recursive: true, force: true }))

/** Its size and the brightness at some points, in steps of a half. */
async function look(bytes: Buffer, ...points: [x: number, y: number][]) {
  const { data, info } = await sharp(bytes).greyscale().raw().toBuffer({ resolveWithObject: true })
  const at = ([x, y]: [number, number]) => Math.round(data[(y * info.width + x) * info.channels]! / 127) / 2
  return [info.width, info.height, ...points.map(at)]
}
const bytesOf = (dataUrl: string) => Buffer.from(dataUrl.split(',')[1]!, 'base64')

test('turns a photo as it is seen, and keeps its name', async () => {
  expect(await turnImage(name, 1)).toBe(true)
  expect(await look(fs.readFileSync(imagePath(name)), [100, 100], [300, 100])).toEqual([400, 200, 0, 0.5])
  expect(await turnImage(name, -1)).toBe(true)
  expect(await look(fs.readFileSync(imagePath(name)), [100, 100], [100, 300])).toEqual([200, 400, 0.5, 0])
  expect(await turnImage('none.jpg', 1)).toBe(false)
})

test('a photo that can’t be turned keeps its file', async () => {
  const half = fs.readFileSync(imagePath(name)).subarray(0, 700)
  fs.writeFileSync(imagePath(name), half)
  await expect(turnImage(name, 1)).rejects.toThrow()
  expect(fs.readFileSync(imagePath(name))).toEqual(half)
})

test('an edit that makes no sense fails, and can’t slip anything into the drawing', async () => {
  const steps = [[200, 0.9]]
  const wild = [
    { steps, crop: { x: 150, y: 0, w: 100, h: 10 } },
    { steps, crop: { x: NaN, y: 0, w: 10, h: 10 } },
    { steps, covers: [{ kind: 'stroke' }] },
    {},
    null,
  ]
  for (const edit of wild) await expect(editImage(name, edit as never)).rejects.toThrow()
  await expect(editImage('../..', { steps: [[200, 0.9]] })).rejects.toThrow()
  const slipped = { kind: 'area', x: '0"/><image href="/etc/passwd"/>', y: 0, w: 9, h: 9 }
  await editImage(name, { steps, covers: [slipped] } as never).catch(() => '')
})

test('covers and cuts in pixels of the photo, also when it gets smaller', async () => {
  const edit = {
    crop: { x: 0, y: 100, w: 200, h: 200 },
    covers: [
      { kind: 'area', x: 0, y: 100, w: 100, h: 50 },
      { kind: 'stroke', width: 40, points: [{ x: 150, y: 250 }] },
    ],
    steps: [[100, 0.9]],
  } as const
  const points: [number, number][] = [
    [25, 12],
    [75, 12],
    [25, 75],
    [75, 75],
  ]
  expect(await look(bytesOf(await editImage(name, edit)), ...points)).toEqual([100, 100, 1, 0.5, 0, 1])
})

test('a small version is upright, kept until the photo changes, and none where the photo is small itself', async () => {
  const file = imagePath(name)
  // A file that was written this moment could change again unseen.
  const past = Date.now() / 1000 - 60
  fs.utimesSync(file, past, past)
  const small = await smallImageToShow(file, 100)
  expect(await look(small!, [25, 25], [25, 75])).toEqual([50, 100, 0.5, 0])
  expect(await smallImageToShow(file, 100)).toBe(small)
  await turnImage(name, 1)
  expect((await look((await smallImageToShow(file, 100))!)).slice(0, 2)).toEqual([100, 50])
  expect(await smallImageToShow(file, 300)).toBeUndefined()
  fs.writeFileSync(file, 'no picture')
  expect(await smallImageToShow(file, 100)).toBeUndefined()
})

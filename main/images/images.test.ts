import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setDataRoot } from '../base/dataRoot'
import { storeFile } from './channels'
import {
  imageExists,
  imagePath,
  readImageAsDataUrl,
  replaceImage,
  saveImage,
  saveImageFromFile,
} from './images'
import { readUploadBytes, saveUpload, uploadExists, uploadPath } from './uploads'

let dir: string
const url = (text: string, type = 'png') =>
  `data:image/${type};base64,${Buffer.from(text).toString('base64')}`
const images = () => fs.readdirSync(path.join(dir, 'images'))

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'images-'))
  setDataRoot(dir)
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('equal bytes are one file, however they come in', async () => {
  const name = await saveImage(url('photo'))
  expect(name).toMatch(/^[0-9a-f]{16}\.png$/)
  const scan = path.join(dir, 'scan.PNG')
  fs.writeFileSync(scan, 'photo')
  const written = fs.statSync(imagePath(name)).mtimeMs
  expect(await saveImageFromFile(scan)).toBe(name)
  expect(images()).toEqual([name])
  expect(fs.statSync(imagePath(name)).mtimeMs).toBe(written)
  expect(readImageAsDataUrl(name)).toBe(url('photo'))

  // What a power cut can leave behind is no picture.
  for (const left of ['', '\0'.repeat(5000)]) {
    fs.writeFileSync(imagePath(name), left)
    expect(await saveImage(url('photo'))).toBe(name)
    expect(readImageAsDataUrl(name)).toBe(url('photo'))
  }
})

test.each([
  ['jpeg', 'jpg', 'jpeg'],
  ['JPEG', 'jpeg', 'jpeg'],
  ['svg+xml', 'svg+xml', 'svg+xml'],
])('a data URL of type %s gets the extension %s', async (type, extension, back) => {
  const name = await saveImage(url('x', type))
  expect(path.extname(name)).toBe(`.${extension}`)
  expect(readImageAsDataUrl(name)).toBe(url('x', back))
})

test('a picked file of unknown type is kept unchanged as jpg', async () => {
  const file = path.join(dir, 'page.heic')
  fs.writeFileSync(file, 'heic')
  const name = await saveImageFromFile(file)
  expect(name).toMatch(/\.jpg$/)
  expect(readImageAsDataUrl(name)).toBe(url('heic', 'jpeg'))
  await expect(saveImageFromFile(path.join(dir, 'none.png'))).rejects.toThrow()
})

test.each(['', 'data:image/png,abc', 'data:text/html;base64,YWJj', 'data:image/png;base64,', url('', 'png')])(
  '%j is no picture',
  async (text) => {
    await expect(saveImage(text)).rejects.toThrow('图片格式不支持（需要 base64 编码的 data URL）')
    const name = await saveImage(url('old'))
    expect(await replaceImage(name, text)).toBe(false)
    expect(readImageAsDataUrl(name)).toBe(url('old'))
  },
)

test('a large picture is taken whole', async () => {
  const bytes = Buffer.alloc(40 * 1024 * 1024, 7)
  const name = await saveImage(`data:image/jpeg;base64,${bytes.toString('base64')}`)
  expect(fs.statSync(imagePath(name)).size).toBe(bytes.length)
})

test('a turned picture keeps its name; turning never makes a new file', async () => {
  const name = await saveImage(url('up'))
  expect(await replaceImage(`x/y/${name}`, url('left', 'jpeg'))).toBe(true)
  expect(readImageAsDataUrl(name)).toBe(url('left'))
  expect(await replaceImage('missing.png', url('left'))).toBe(false)
  expect(images()).toEqual([name])

  vi.spyOn(fs.promises, 'rename').mockRejectedValue(new Error('disk full'))
  expect(await replaceImage(name, url('down'))).toBe(false)
  expect(readImageAsDataUrl(name)).toBe(url('left'))
})

test('names reach only files of their own folder', async () => {
  await saveImage(url('x'))
  fs.writeFileSync(path.join(dir, 'settings.json'), '{}')
  expect(imagePath('')).toBe(path.join(dir, 'images'))
  expect(uploadPath('..\\..\\a.mp3')).toBe(path.join(dir, 'uploads', 'a.mp3'))
  for (const name of ['', '.', '..', '../settings.json', '..\\settings.json', 'x/..', 'none.jpg']) {
    expect([imageExists(name), uploadExists(name), await replaceImage(name, url('y'))]).toEqual([
      false,
      false,
      false,
    ])
    expect(() => readImageAsDataUrl(name)).toThrow()
    expect(() => readUploadBytes(name)).toThrow()
  }
})

test.each([
  ['录音.MP3', 'mp3'],
  ['clip', 'bin'],
  ['.hidden', 'bin'],
  ['notes.verylongext', 'bin'],
  ['archive.tar.gz', 'gz'],
  ['作业.文档', 'bin'],
])('an upload named %s is stored as %s', async (given, extension) => {
  const { name, size } = await saveUpload(given, Buffer.from('声音'))
  expect(name).toMatch(new RegExp(`^[0-9a-f]{16}\\.${extension}$`))
  expect([size, readUploadBytes(name).toString()]).toEqual([6, '声音'])
})

test('a file is refused with a sentence when it is empty or too large', async () => {
  const empty = { ok: false, message: '没有收到文件内容' }
  for (const req of [undefined, { name: 'a' }, { data: 'text' }, { name: 'a', data: new Uint8Array() }]) {
    expect(await storeFile(req)).toEqual(empty)
  }
  const limit = 200 * 1024 * 1024
  const tooLarge = { ok: false, message: '这个文件有 200MB，超过 200MB 上限' }
  expect(await storeFile({ name: 'a.mp4', data: new Uint8Array(limit + 1) })).toEqual(tooLarge)
  expect(await storeFile({ name: 'a.mp4', data: Buffer.from('v') })).toMatchObject({ ok: true, size: 1 })
})

test('a folder that can’t be written and a full disk are told in words that a pupil knows', async () => {
  fs.rmSync(path.join(dir, 'uploads'), { recursive: true, force: true })
  fs.writeFileSync(path.join(dir, 'uploads'), 'no folder')
  const refused = await storeFile({ name: 'a.mp4', data: Buffer.from('新') })
  fs.rmSync(path.join(dir, 'uploads'))
  const noSpace = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  vi.spyOn(fs.promises, 'open').mockRejectedValueOnce(noSpace)
  const full = await storeFile({ name: 'a.mp4', data: Buffer.from('新') })
  expect([refused, full]).toEqual([
    { ok: false, message: '电脑上的文件没能读写，这次没有成功。请过一会儿再试' },
    { ok: false, message: '磁盘空间不够了，请清理一些空间再试' },
  ])
})

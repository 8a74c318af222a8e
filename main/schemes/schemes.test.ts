/*
 * Puts real files into a temporary folder that serves as the data root, then asks the lookups for
 * the picture and file addresses and the answers to range requests about them. Each test gets a
 * new folder and an empty list of log lines, and both the folder and the console mock go
 * afterwards. As a stored file holds its own relative name, reading what a lookup returns tells
 * which file was meant, without comparing paths.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fileAddress } from '../../common/text/fileAddress'
import { setDataRoot } from '../base/dataRoot'
import { answerFile } from './fileAnswer'
import { findFile, findImage } from './lookup'

let dir: string
const put = (...names: string[]) => {
  for (const name of names) {
    fs.mkdirSync(path.dirname(path.join(dir, name)), { recursive: true })
    fs.writeFileSync(path.join(dir, name), name)
  }
}
/** Each holds its name as it was put there; Windows answers also to other letter cases. */
const found = (file: string | null) => file && fs.readFileSync(file, 'utf8')
/**
 * What the current test logged. The first bracketed prefix is cut off, so a line starts with the
 * scheme, as in "[appfile] …".
 */
let logged: string[]

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'schemes-'))
  setDataRoot(dir)
  logged = []
  vi.spyOn(console, 'log').mockImplementation(
    (line: string) => void logged.push(line.replace(/^\[.*?\] /, '')),
  )
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test.each([
  ['appimg://abc.jpg/?r=3#x', 'images/abc.jpg'],
  ['appimg:///abc.jpg', 'images/abc.jpg'],
  ['appimg://..%2Fabc.jpg', 'images/abc.jpg'],
  ['appimg://..%2Fsettings.json', null],
  ['appimg://..', null],
  ['appimg://', null],
  ['appimg://missing.jpg', null],
])('%s is the picture %s', (address, file) => {
  // settings.json lies just outside the images folder, so a lookup that climbed out would find a
  // real file and the null expected for it would fail.
  put('images/abc.jpg', 'settings.json')
  expect(found(findImage(address))).toBe(file)
  expect(logged.at(-1)).toMatch(file ? /^\[appimg\] 题图已送达 / : /^\[appimg\] 题图不存在 /)
})

test('a bad percent sequence is a bad request', () => {
  // The lookups let the error through; the protocol handlers catch it and answer 400 instead of
  // 404.
  expect(() => findImage('appimg://%E6%9')).toThrow()
  expect(() => findFile('appfile://%')).toThrow()
})

// The host names are what Chromium makes of these names.
test.each([
  ['12-数学作业.pdf', 'xn--12--r48dn1dly0b87p.pdf'],
  ['12-数学作业（1）.pdf', 'xn--12-(1)-ks7iz9frs7bjiw.pdf'],
  ['3- 1 作业.pdf', 'xn--3-%201%20-jg6nv4i.pdf'],
  ['12-语文 (1).mp3', 'xn--12-%20(1)-se5s7294a.mp3'],
  ['12-Abc.PDF', '12-abc.pdf'],
  ['12-a b.pdf', '12-a%20b.pdf'],
  ['作业。最终.pdf', 'xn--vhq83a.xn--zov624c.pdf'],
  ['文件😀.pdf', 'xn--5nqy36cto7z.pdf'],
  ['12-①②.pdf', '12-12.pdf'],
  ['12-\u200b作业.pdf', 'xn--12--r48dn1d.pdf'],
])('%s from the parents is found as %s', (name, host) => {
  // The two neighbours give a match that is too loose something wrong to return.
  put(`parent-inbox/${name}`, 'parent-inbox/meta.json', 'parent-inbox/13-别的.pdf')
  expect(found(findFile(`appfile://${host}/`))).toBe(`parent-inbox/${name}`)
  expect(logged.at(-1)!.toLowerCase()).toBe(`[appfile] 附件已送达 ${name}`.toLowerCase())
  // Where the scheme isn't a standard one, the name arrives as it was written.
  expect(found(findFile(fileAddress(name)))).toBe(`parent-inbox/${name}`)
})

test.each([
  '12-第三章：方程.pdf',
  '12-作业[1].pdf',
  '12-100%.pdf',
  '12-a#b？.pdf',
  '12-完…了.pdf',
  '12-x.123',
])('%s can’t stand as a host name and travels in the path', (name) => {
  put(`parent-inbox/${name}`)
  expect(fileAddress(name)).toBe(`appfile://file/${encodeURIComponent(name)}`)
  expect(found(findFile(fileAddress(name)))).toBe(`parent-inbox/${name}`)
})

test('an upload goes before a file from the parents, and nothing else is reached', () => {
  put('uploads/a.mp3', 'parent-inbox/a.mp3', 'settings.json')
  expect(found(findFile('appfile://a.mp3'))).toBe('uploads/a.mp3')
  for (const address of ['appfile://..%2Fsettings.json', 'appfile://file/..%2Fsettings.json', 'appfile://']) {
    expect(findFile(address)).toBeNull()
  }
  // The last address asked for no name at all, hence the blank at the end.
  expect(logged.at(-1)).toBe('[appfile] 附件不存在 ')
})

// The file has ten bytes, so its last position is 9: 8-500 is cut to 8-9, -2 means the last two,
// and 10- starts past the end. A request for two ranges gets the whole file with 200.
test.each<[string | undefined, number, string, string | null]>([
  [undefined, 200, '0123456789', null],
  ['bytes=0-', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=3-5', 206, '345', 'bytes 3-5/10'],
  ['bytes=8-500', 206, '89', 'bytes 8-9/10'],
  ['bytes=-2', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=0-1,5-6', 200, '0123456789', null],
])('a player that asks for %s gets %i with "%s"', async (range, status, text, part) => {
  const file = path.join(dir, 'a.mp3')
  fs.writeFileSync(file, '0123456789')
  const request = new Request('appfile://a.mp3', { headers: range ? { range } : {} })
  const answer = await answerFile(file, 'audio/mpeg', request)
  expect([answer.status, answer.headers.get('Content-Range')]).toEqual([status, part])
  if (status !== 416)
    expect([answer.headers.get('Content-Length'), answer.headers.get('Accept-Ranges')]).toEqual([
      String(text.length),
      'bytes',
    ])
  expect(await answer.text()).toBe(text)
})

/*
 * Puts files through Capture and reads back its values and its message, with no dialog around it.
 * The faked bridge stands in for the disk and names what it saves by a running number, so a name
 * tells which save it came from. Pixels are faked too, and both fakes are taken away after each
 * test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { fakePixels } from '../images/fakePixels'
import { Capture, cropOf } from './Capture'

/**
 * `push` answers with the new length, so the first save is named 1.jpg.
 */
let stored: string[] = []
beforeEach(() => {
  fakePixels()
  stored = []
  fakeBridge({
    saveImage: (dataUrl) => Promise.resolve(`${stored.push(dataUrl)}.jpg`),
    readImage: () => Promise.resolve('data:image/png;base64,AAEC'),
  })
})
afterEach(() => {
  fakeBridge(null)
  vi.unstubAllGlobals()
})

/**
 * The bytes are no real JPEG; these files count as pictures only because of `fakePixels`.
 */
const files = (count: number) =>
  Array.from({ length: count }, () => new File(['x'], 'a.jpg', { type: 'image/jpeg' }))
const message = (capture: Capture) => capture.state.getState().message

// The second call starts with an empty message, so the text file's problem is gone. Two of the
// five files fit beside the first; at the next one `full` ends the loop.
it('takes as many files as there is room for, and says so', async () => {
  const capture = new Capture('save', 3)
  await capture.addFiles([...files(1), new File(['x'], 'a.txt', { type: 'text/plain' })])
  await capture.addFiles(files(5))
  expect(capture.values).toEqual(['1.jpg', '2.jpg', '3.jpg'])
  expect(message(capture)).toBe('最多 3 张，先删掉一张再加')
})

it('says why a file is left out: no picture, or one on a stick that was pulled out', async () => {
  const capture = new Capture('save')
  const untyped = new File(['x'], 'photo')
  const lost = new File(['x'], 'b.jpg', { type: 'image/jpeg' })
  const gone = () => Promise.reject(new DOMException('gone', 'NotFoundError'))
  // Only reading the start of the file fails, which `pictureFrom` turns into null and so into its
  // own sentence.
  lost.slice = () => Object.assign(new Blob(), { arrayBuffer: gone })
  await capture.addFiles([untyped, new File(['x'], 'a.txt', { type: 'text/plain' })])
  expect(capture.values).toEqual(['1.jpg'])
  expect(message(capture)).toMatch(/^选的文件不是图片/)
  vi.stubGlobal('createImageBitmap', gone)
  await capture.addFiles([lost])
  expect(message(capture)).toMatch(/读不到了/)
  await capture.addFiles(files(1))
  expect(message(capture)).toMatch(/HEIC/)
  // The first bytes decide, not the declared type: all three get the same answer.
  for (const type of ['application/pdf', 'image/jpeg', '']) {
    await capture.addFiles([new File(['%PDF-1.7 作业'], 'a', { type })])
    expect(message(capture)).toMatch(/^选的是 PDF.*截图/)
  }
  expect(capture.values).toEqual(['1.jpg'])
})

it('a turned version goes to its picture, wherever that stands by then, and to none that was deleted', async () => {
  const capture = new Capture('save')
  await capture.addFiles(files(3))
  const [first, second] = capture.state.getState().pictures
  // Not awaited, so the removal comes before the new version is stored. That is the fourth save,
  // hence 4.jpg in the second picture's place.
  const turn = capture.turn(second!, 1)
  capture.remove(first!.id)
  await turn
  expect(capture.values).toEqual(['4.jpg', '3.jpg'])
  const late = capture.turn(capture.state.getState().pictures[0]!, 1)
  capture.remove(second!.id)
  await late
  expect(capture.values).toEqual(['3.jpg'])
})

it('keeps everything as it was when the store refuses', async () => {
  const capture = new Capture('save')
  await capture.addFiles(files(1))
  // An empty name makes `#keep` throw before the pile is touched.
  fakeBridge({
    saveImage: () => Promise.resolve(''),
    readImage: () => Promise.resolve('data:image/png;base64,AAEC'),
  })
  await capture.addFiles(files(1))
  expect(message(capture)).toBe('这张图片没加进来，再试一次（落盘没返回文件名）')
  const [picture] = capture.state.getState().pictures
  await capture.turn(picture!, 1)
  expect(message(capture)).toBe('这一转没存住（照片还是转之前那样），再点一次试试')
  await capture.edited(picture!.id, 'data:,')
  expect(message(capture)).toBe('编辑后没存住，再试一次')
  expect(capture.state.getState()).toMatchObject({ pictures: [{ value: '1.jpg' }], busy: false, changing: 0 })
})

it('stores nothing for those who want the data', async () => {
  const capture = new Capture('data')
  await capture.addFiles(files(1))
  expect([stored, capture.values]).toEqual([[], [expect.stringMatching(/^data:image\/jpeg/)]])
})

it('cuts by whole pixels, and not to nothing', () => {
  expect(cropOf({ x: 0.25, y: 0, w: 0.5, h: 1 }, 2048, 1536)).toEqual({ x: 512, y: 0, w: 1024, h: 1536 })
  // 0.02 of 2048 would still be about 41 pixels, but a share of exactly 0.02 is already refused.
  expect(cropOf({ x: 0, y: 0, w: 0.02, h: 1 }, 2048, 1536)).toBeUndefined()
})

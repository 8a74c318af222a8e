/*
 * Tests how pictures are addressed, attached, compressed, turned, saved and handed on. No real
 * pixels are involved: fakePixels replaces the canvas, worker and reader, and logs each encoding
 * as size, type and quality, which the tests compare. Each test that needs the bridge installs
 * just the calls it uses, and afterEach takes the bridge, globals, mocks and clock back, so that
 * nothing leaks into the next test.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { compressImage, rotatedSize } from './encode'
import { injectImage, registerImageInjector } from './injection'
import {
  addAttachments,
  imageUrl,
  stepIndex,
  storeDataUrls,
  storedImageName,
  useImageUrl,
} from './references'
import { fakePixels } from './fakePixels'
import { markImageChanged } from './revisions'
import { dataUrlToBytes, imageFileExtension, saveImageAs } from './saveImage'
import { useImageRotation } from './useImageRotation'

/**
 * Holds just the bytes 0, 1 and 2, which is enough because decoding is faked.
 */
const PNG = 'data:image/png;base64,AAEC'

/**
 * Points to the log of the current fakes; every call of fakePixels begins a new one.
 */
let encoded: string[] = []
/**
 * Stands for a loaded image element; the size matches the default of fakePixels.
 */
const picture = { naturalWidth: 400, naturalHeight: 300 }

beforeEach(() => void (encoded = fakePixels()))
afterEach(() => {
  fakeBridge(null)
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

// Escapes are decoded before the name is judged: %2E becomes a harmless dot, but %2F becomes a
// slash and the name is refused. A lone % can't be decoded and gives undefined instead of
// throwing.
test.each([
  ['appimg://a%2Eb.jpg?r=2', 'a.b.jpg'],
  [' x-1_2.png ', 'x-1_2.png'],
  ['appimg://a%2Fb.jpg', undefined],
  ['appimg://%', undefined],
  ['https://x.cn/a.jpg', undefined],
  ['blob:abc', undefined],
  [PNG, undefined],
  ['a/b.jpg', undefined],
])('"%s" addresses the stored file %s', (address, name) => expect(storedImageName(address)).toBe(name))

it('shows a turned picture everywhere by an address that was never used before', () => {
  const { result } = renderHook(() => [useImageUrl('turned.jpg'), useImageUrl('other.jpg'), useImageUrl(PNG)])
  expect(result.current).toEqual(['appimg://turned.jpg', 'appimg://other.jpg', PNG])
  act(() => markImageChanged('turned.jpg'))
  const once = result.current[0]
  act(() => markImageChanged('turned.jpg'))
  expect(result.current[0]).toMatch(/^appimg:\/\/turned\.jpg\?r=\d+$/)
  expect(result.current[0]).not.toBe(once)
  expect(result.current[1]).toBe('appimg://other.jpg')
  // An address with an old revision is brought up to the current one.
  expect(imageUrl('appimg://turned.jpg?r=1')).toBe(result.current[0])
})

it('shows no picture from the address of another computer', () => {
  for (const named of [
    'file://host/share/a.jpg',
    'FILE:\\\\host\\share\\a.jpg',
    '\\\\host\\a.jpg',
    '//host/a.jpg',
  ])
    expect(imageUrl(named)).toMatch(/^appimg:/)
  expect([PNG, 'blob:x', 'appfile://a.png'].map(imageUrl)).toEqual([PNG, 'blob:x', 'appfile://a.png'])
})

// Six is the most a list takes. The empty string and null are skipped without being counted, 6
// fills the last place, and 7 and 8 are the two dropped.
it('adds what fits and stores what it can', async () => {
  expect(addAttachments(['1', '2', '3', '4', '5'], ['', null, '6', '7', '8'])).toEqual({
    list: ['1', '2', '3', '4', '5', '6'],
    dropped: 2,
  })
  fakeBridge({
    saveImage: (data) => (data === PNG ? Promise.resolve('n.png') : Promise.reject(new Error('满了'))),
  })
  // What is already a name passes through, and a data URL that can't be stored stays in its place,
  // so the order and length are kept.
  expect(await storeDataUrls([PNG, 'a.jpg', 'data:x'])).toEqual(['n.png', 'a.jpg', 'data:x'])
})

// Stepping doesn't wrap round: beyond either end there is no next index.
test.each([
  [0, -1, 3, undefined],
  [2, 1, 3, undefined],
  [0, 1, 1, undefined],
  [1, -1, 3, 0],
])('from %i by %i in %i pictures leads to %s', (index, direction, count, next) =>
  expect(stepIndex(index, direction, count)).toBe(next),
)

// The fake data URL has one character per pixel of width after its prefix. With a limit of 1090,
// 1280 is too long and 1080 fits, so the third step is never tried. Starting from 896 leaves no
// smaller step, and a picture 600 wide is never enlarged, so only its quality falls.
test.each([
  [4000, 1280, 1000, ['1280 0.82', '1080 0.75', '896 0.7']],
  [4000, 1280, 1090, ['1280 0.82', '1080 0.75']],
  [4000, 896, 1, ['896 0.72']],
  [600, 1280, 1, ['600 0.82', '600 0.75', '600 0.7']],
])('compresses %i pixels from side %i to the limit %i', async (width, side, limit, steps) => {
  encoded = fakePixels({ width, height: width })
  // The prefix counts towards the limit, so its length is added to let the table speak of widths
  // alone.
  await compressImage(PNG, side, side === 896 ? 0.72 : undefined, limit + 'data:image/jpeg;base64,'.length)
  expect(encoded.map((entry) => entry.replace(/x\d+ image\/jpeg/, ''))).toEqual(steps)
})

it('turning swaps the sides for odd quarters', () => {
  // -90 divided by 90 leaves a remainder of -1, which isn't 0 and so swaps the sides as 270 does.
  expect([270, -90, 180].map((degrees) => rotatedSize(4, 3, degrees).w)).toEqual([3, 3, 4])
})

/**
 * The hook runs without any markup here, so the ref that an img would fill is set by hand.
 */
function shown(url: string) {
  const view = renderHook(({ given }) => useImageRotation(given), { initialProps: { given: url } })
  view.result.current.imgRef.current = picture as HTMLImageElement
  return view
}

// The 400x300 picture comes out as 300x400, and as JPEG although its bytes are PNG. After the
// write the address carries a new revision.
it('turns a stored picture from its own bytes and writes it back', async () => {
  const rotateImage = vi.fn(() => Promise.resolve(true))
  fakeBridge({ readImage: () => Promise.resolve(PNG), rotateImage })
  const { result } = shown('appimg://page.png')
  await act(() => result.current.rotate(1))
  expect(encoded).toEqual(['300x400 image/jpeg 0.94'])
  expect(rotateImage).toHaveBeenCalledWith('page.png', expect.stringMatching(/^data:image\/jpeg/))
  expect(result.current).toMatchObject({ busy: false, note: '' })
  expect(result.current.url).toMatch(/^appimg:\/\/page\.png\?r=\d+$/)
})

it('keeps the turned picture on the screen when the file refuses it, and says so for a while', async () => {
  // Has to come before the turn, or the timer that clears the note would run on the real clock.
  vi.useFakeTimers()
  fakeBridge({ readImage: () => Promise.resolve(PNG), rotateImage: () => Promise.resolve(false) })
  const { result, rerender } = shown('appimg://locked.jpg')
  await act(() => result.current.rotate(-1))
  expect(result.current.url).toMatch(/^data:image\/jpeg/)
  expect(result.current.note).toBe('没写进文件（图在本次查看里已经转了）')
  act(() => void vi.advanceTimersByTime(3200))
  expect(result.current.note).toBe('')
  // Another picture drops the turned copy that was kept for the refused one.
  rerender({ given: 'appimg://next.jpg' })
  expect(result.current.url).toBe('appimg://next.jpg')
})

// A natural width of 0 means not loaded: the note appears and nothing is encoded.
it('turns nothing that has not loaded, and a picture of the page in its own format', async () => {
  const { result } = shown(PNG)
  result.current.imgRef.current = { naturalWidth: 0 } as HTMLImageElement
  await act(() => result.current.rotate(1))
  expect([result.current.note, encoded]).toEqual(['这张图还没加载好，等一下再转', []])
  result.current.imgRef.current = picture as HTMLImageElement
  await act(() => result.current.rotate(1))
  expect(encoded).toEqual(['300x400 image/png 0.94'])
})

// The type in the data URL decides first, then the ending of the path in lower case, and png when
// neither helps.
test.each([
  ['data:image/jpeg;base64,AA', '', 'jpg'],
  ['data:application/octet-stream,x', 'a/b.WEBP', 'webp'],
  ['data:application/octet-stream,x', 'ab', 'png'],
])('%s from "%s" is saved as .%s', (source, path, extension) =>
  expect(imageFileExtension(source, path)).toBe(extension),
)

// The broken ones are a character outside base64, an incomplete escape, a missing comma and a
// missing scheme.
it('reads the bytes of data URLs, and none of broken ones', () => {
  expect([...(dataUrlToBytes(PNG) ?? [])]).toEqual([0, 1, 2])
  expect([...(dataUrlToBytes('data:,%E4%B8%80') ?? [])]).toEqual([0xe4, 0xb8, 0x80])
  for (const broken of ['data:image/png;base64,*', 'data:,%', 'data:image/png', 'x,AA'])
    expect(dataUrlToBytes(broken), broken).toBeUndefined()
})

it('saves a stored picture by its bytes', async () => {
  const saveFile = vi.fn(() => Promise.resolve({ ok: true, path: '/p' } as never))
  const readImage = vi.fn(() => Promise.resolve(PNG))
  fakeBridge({ saveFile, readImage })
  expect(await saveImageAs('appimg://a.jpg?r=3', '第1页')).toMatchObject({ kind: 'ok', path: '/p' })
  // The bridge is asked for the bare file name, without scheme and revision.
  expect(readImage).toHaveBeenCalledWith('a.jpg')
  expect(saveFile).toHaveBeenCalledWith({
    name: expect.stringMatching(/^第1页-\d{12}\.png$/) as string,
    data: new Uint8Array([0, 1, 2]),
  })
  expect(await saveImageAs('a.jpg', '')).toEqual({
    kind: 'error',
    message: '这个环境里读不出图片内容，存不了',
  })
  expect(await saveImageAs('data:,', '')).toEqual({ kind: 'error', message: '读出来的图是空的' })
})

// Sinks form a stack: when the second leaves, the first gets the images again, and with none left
// injectImage answers false.
it('gives a cut-out to the sink that came last', () => {
  const took: string[] = []
  const leaveFirst = registerImageInjector((image) => took.push(`1 ${image}`))
  const leaveSecond = registerImageInjector((image) => took.push(`2 ${image}`))
  injectImage('a')
  leaveSecond()
  injectImage('b')
  leaveFirst()
  expect([injectImage('c'), took]).toEqual([false, ['2 a', '1 b']])
})

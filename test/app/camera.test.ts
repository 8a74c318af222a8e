/*
 * Drives the camera screen of the running app with a painted picture in place of a real camera,
 * and checks the stored pictures by the colours in them. The browser shows what quarters has
 * painted, and look names the colour in each quarter of a stored picture, so a turn, cut or mirror
 * shows as a changed order. The tests share one pupil, and the pictures are numbered on from 1 to
 * 6 across them, so they have to run in this order.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDevices, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const COLOURS = { red: '#d02020', green: '#20a020', blue: '#2020d0', white: '#f0f0f0' }
type Colour = keyof typeof COLOURS

/** A page with a colour in each quarter: row by row from the top left. */
const quarters = (width: number, height: number, colours: Colour[]) => {
  // The halves meet exactly only for even sizes. At 1280 by 960 the fourth colour, index 3, goes
  // to left 640 and top 480.
  const half = { width: width / 2, height: height / 2, channels: 3 as const }
  return sharp({ create: { width, height, channels: 3, background: '#000' } })
    .composite(
      colours.map((colour, at) => ({
        input: { create: { ...half, background: COLOURS[colour] } },
        left: (at % 2) * half.width,
        top: at > 1 ? half.height : 0,
      })),
    )
    .jpeg()
    .toBuffer()
}

const folder = mkdtempSync(join(tmpdir(), 'camera-'))
let pupil: Pupil
const act = (name: string): Locator => pupil.page.locator(`[data-act="${name}"]`).last()

beforeAll(async () => {
  const video = join(folder, 'desk.mjpeg')
  writeFileSync(video, await quarters(1280, 960, ['red', 'green', 'blue', 'white']))
  pupil = await startPupil({
    week: false,
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-video-capture=${video}`],
  })
  // Has to come before the first test opens the camera, because earlier streams wouldn't be noted.
  await watchDevices(pupil.page)
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** The size of a stored picture and the colour in the middle of each quarter. */
async function look(thumbnail: Locator): Promise<[number, number, ...string[]]> {
  const url = (await thumbnail.getAttribute('src'))!
  const name = /^appimg:\/\/([^?]+)/.exec(url)![1]!
  const dataUrl = await pupil.page.evaluate((name) => window.veskoAPI!.readImage!(name), name)
  const image = sharp(Buffer.from(dataUrl.split(',')[1]!, 'base64'))
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true })
  const colours = [0.25, 0.75].flatMap((y) =>
    [0.25, 0.75].map((x) => {
      // Where the pixel's first channel lies in the raw rows. At 1280 by 960 with three channels,
      // row 240 and column 320 give (240 × 1280 + 320) × 3 = 922560.
      const at = (Math.round(info.height * y) * info.width + Math.round(info.width * x)) * info.channels
      // JPEG shifts the values a little, so the nearest known colour counts. A pixel (200, 40, 35)
      // is 8 + 8 + 3 = 19 away from red (208, 32, 32), but 291 from green (32, 160, 32).
      const distance = (colour: string) =>
        [1, 3, 5].reduce(
          (sum, i, n) => sum + Math.abs(parseInt(colour.slice(i, i + 2), 16) - data[at + n]!),
          0,
        )
      return Object.entries(COLOURS).sort((a, b) => distance(a[1]) - distance(b[1]))[0]![0]
    }),
  )
  return [info.width, info.height, ...colours]
}

async function drag(stage: Locator, [x1, y1]: number[], [x2, y2]: number[]) {
  const { x, y, width, height } = (await stage.boundingBox())!
  const { mouse } = pupil.page
  await mouse.move(x + width * x1!, y + height * y1!)
  await mouse.down()
  await mouse.move(x + width * x2!, y + height * y2!, { steps: 3 })
  await mouse.up()
}

const pending = (number: number) => pupil.page.getByAltText(`第 ${number} 张`, { exact: true })

test('photographs three pages, turns one and cuts one; the stored files hold the right pixels', async () => {
  await act('empty-capture').click()
  for (const number of [1, 2, 3]) {
    await act('cap-take').click()
    await pending(number).waitFor()
  }
  expect(await look(pending(1))).toEqual([1280, 960, 'red', 'green', 'blue', 'white'])

  // The turned picture gets a new address, which tells when it is done. Looking at once could
  // still read the old one.
  const before = await pending(1).getAttribute('src')
  await act('cap-rotr-0').click()
  await until('the turned picture', async () => (await pending(1).getAttribute('src')) !== before)
  // Clockwise, the lower left comes to the upper left: blue and red above white and green, with
  // width and height swapped.
  expect(await look(pending(1))).toEqual([960, 1280, 'blue', 'red', 'white', 'green'])

  // These buttons count from 0 and the alternative texts from 1, so this is picture 2. The cut
  // keeps its right half, green above white.
  await act('cap-edit-1').click()
  await drag(act('cap-pe-overlay'), [0.5, 0.001], [0.999, 0.999])
  await act('cap-pe-mask').click()
  // Covers the green quarter, so that all four samples of the cut picture must be white.
  await drag(act('cap-pe-overlay'), [0.5, 0.001], [0.999, 0.5])
  // The editor keeps Escape to itself, and asks before anything is lost.
  await pupil.page.keyboard.press('Escape')
  await act('confirm-cancel').click()
  const uncut = await pending(2).getAttribute('src')
  await act('cap-pe-ok').click()
  await until('the edited picture', async () => (await pending(2).getAttribute('src')) !== uncut)
  const [width, height, ...colours] = await look(pending(2))
  expect(Math.abs(width - 640) + Math.abs(height - 960)).toBeLessThan(6)
  expect(colours).toEqual(['white', 'white', 'white', 'white'])
})

test('a box in the viewfinder and the camera settings hold for the next shots', async () => {
  await drag(act('cap-crop-overlay'), [0.01, 0.01], [1, 0.5])
  await act('cap-take').click()
  await pending(4).waitFor()
  expect((await look(pending(4))).slice(2)).toEqual(['red', 'green', 'red', 'green'])
  await act('cap-crop-toggle').click()

  // The zoom keeps what lies under the pointer, and is for the eyes only.
  const finder = act('cap-cam-canvas')
  const { x, y } = (await finder.boundingBox())!
  await pupil.page.mouse.move(x + 3, y + 3)
  for (let notch = 0; notch < 5; notch++) await pupil.page.mouse.wheel(0, -100)
  // The corner starts white (240, 240, 240), whose green is too high. Of the four colours only red
  // (208, 32, 32) meets both limits, so the zoom must have pushed the others out of this corner.
  const farCorner = () =>
    finder.evaluate((canvas: HTMLCanvasElement) => {
      const [red, green] = canvas
        .getContext('2d')!
        .getImageData(canvas.width - 9, canvas.height - 9, 1, 1).data
      return red! > 150 && green! < 80
    })
  await until('the red quarter to fill the viewfinder', farCorner)

  await act('cap-camcfg').click()
  await act('set-camera-open').click()
  await act('camset-mirror').click()
  await act('camset-after-90').click()
  await act('camset-save').click()
  await act('camset-dialog').waitFor({ state: 'detached' })
  await pupil.page.keyboard.press('Escape')
  await act('cap-take').click()
  await pending(5).waitFor()
  // Mirrored, the page is green and red above white and blue; turned clockwise, white and green
  // above blue and red. Having all four at full size also shows that the zoom left the picture
  // alone.
  expect(await look(pending(5))).toEqual([960, 1280, 'white', 'green', 'blue', 'red'])
})

test('adds files from the disk, hands everything over and lets the camera go', async () => {
  const scan = {
    name: '卷子.jpg',
    mimeType: 'image/jpeg',
    buffer: await quarters(3000, 4000, ['green', 'red', 'white', 'blue']),
  }
  await act('cap-local-input').setInputFiles([
    scan,
    { name: 'a.txt', mimeType: 'text/plain', buffer: Buffer.from('a') },
  ])
  await pending(6).waitFor()
  // The longer side comes down from 4000 to 2048 and the ratio stays: 3000 × 2048 / 4000 = 1536.
  expect(await look(pending(6))).toEqual([1536, 2048, 'green', 'red', 'white', 'blue'])
  await act('cap-done').click()
  await act('cap-upload-dialog').waitFor({ state: 'detached' })
  await act('import-confirm').waitFor()
  expect(await openDevices(pupil.page)).toEqual([])
})

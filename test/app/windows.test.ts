/*
 * Opens the camera and the history window through the bridge of the main window and looks at them
 * from two sides: `app.control` tells what windows exist and how they are set, while code run in
 * the pages tells what each bridge offers and receives. The two kinds are told apart by a
 * parameter in their address. One application serves both tests, and the first closes its camera
 * window before the second starts.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { launch, until, type Application, type WindowFacts } from './harness'

let app: Application
let main: Page
beforeAll(async () => {
  app = await launch()
  main = await app.page()
})

const isCamera = ({ url }: WindowFacts) => url.includes('camwin=1')
const isHistory = ({ url }: WindowFacts) => url.includes('readonly=1')
const count = async (match: (window: WindowFacts) => boolean) =>
  (await app.control.windows()).filter(match).length

test('the camera window stands over its place, shows frames and tells when it has gone', async () => {
  const api = (label: string, onTop: boolean) =>
    main.evaluate((options) => window.veskoAPI!.camWinOpen!({ x: 20, y: 120, w: 280, h: 260 }, options), {
      label,
      onTop,
    })
  expect(await api('边做边问', false)).toEqual({ ok: true })
  const camera = await app.page(isCamera)
  // While just the main and the camera window are open, the one that isn't the camera is the
  // expected parent.
  const parent = (await app.control.windows()).find((window) => !isCamera(window))!
  const opened = await app.window(isCamera)
  expect(opened).toMatchObject({
    title: '摄像头 · 边做边问',
    parent: parent.id,
    onTop: false,
    skipTaskbar: true,
  })
  // Asked for were 280 by 260; the width is kept, the height comes out 18 smaller.
  expect(opened.bounds).toMatchObject({ width: 280, height: 242 })

  // A second opening takes the window that is there: label and stacking change, the bounds stay,
  // and the count below shows that no second one was made.
  expect(await api('静默', true)).toEqual({ ok: true, reused: true })
  expect(await app.window(isCamera)).toMatchObject({
    title: '摄像头 · 静默',
    onTop: true,
    bounds: opened.bounds,
  })
  expect(await count(isCamera)).toBe(1)

  // The received frame is written into the document's title, where the test can read it. The title
  // of the window itself must not follow, which is checked after the frame has arrived.
  await camera.evaluate(() => {
    window.camAPI!.onFrame!((frame: string) => (document.title = frame))
  })
  const frame = 'data:image/jpeg;base64,AAAA'
  expect(await main.evaluate((data) => window.veskoAPI!.camWinFrame!(data), frame)).toBe(true)
  await until('the frame', async () => (await camera.title()) === frame)
  expect((await app.window(isCamera)).title).toBe('摄像头 · 静默')
  // The camera page gets its own bridge and neither of the other two.
  expect(await camera.evaluate(() => [typeof window.veskoAPI, typeof window.historyAPI])).toEqual([
    'undefined',
    'undefined',
  ])

  await app.control.closeWindow(opened.id)
  await until('the camera window to go', async () => (await count(isCamera)) === 0)
  // With the window closed from outside, a frame has no receiver and there is nothing left to
  // close, so both calls answer false instead of failing.
  expect(await main.evaluate((data) => window.veskoAPI!.camWinFrame!(data), frame)).toBe(false)
  expect(await main.evaluate(() => window.veskoAPI!.camWinClose!())).toBe(false)
})

test('the history window shows one day after another and closes only itself', async () => {
  const open = (date: string) => main.evaluate((day) => window.veskoAPI!.openHistory!(day), date)
  // An empty day is refused with a message before the first real day is opened.
  expect(await open('')).toEqual({ ok: false, message: '缺少日期' })
  expect(await open('2026-03-01')).toEqual({ ok: true })
  const history = await app.page(isHistory)
  // The listener must be in place before the second day is opened, or the message would pass
  // unheard. Until it comes the attribute is null, which keeps the wait going.
  await history.evaluate(() => {
    window.historyAPI!.onGoto!((day: string) => document.body.setAttribute('data-went', day))
  })
  expect(await open('2026-03-02')).toEqual({ ok: true, reused: true })
  await until('the other day', () => history.getAttribute('body', 'data-went'))

  // A link in an old conversation must not bring a foreign page into a window that has our bridge.
  await history.evaluate(() => (location.href = 'https://pelomi.example/lesson'))
  await until('the browser to be asked', async () =>
    JSON.stringify(await app.control.calls()).includes('https://pelomi.example/lesson'),
  )
  // The bridge still being there shows that the page was not replaced by the link.
  expect(await history.evaluate(() => typeof window.historyAPI)).toBe('object')

  await history.evaluate(() => window.historyAPI!.close!())
  await until('the history window to go', async () => (await count(isHistory)) === 0)
  // Evaluating in the main page would throw if it had been closed along with the history window.
  expect(await main.evaluate(() => document.visibilityState)).toBe('visible')
})

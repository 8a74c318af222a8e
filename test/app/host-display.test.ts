/*
 * Runs the host application on a virtual screen under a window manager and treats its window as a
 * taskbar would. The start has a fixed order: the X server reports its display number, the window
 * manager starts on that display, and the application follows once the manager has announced
 * itself. The test leads one window through maximising, minimising, hiding and the final close, so
 * its steps depend on each other.
 */
import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { X11 } from '../../host/windows/x11'
import { launchHostApp, notesOf } from '../fixtures/host-app/drive'
import { until, type Application } from './harness'

const installed = ['Xvfb', 'openbox'].every((name) => spawnSync('which', [name]).status === 0)
const children: ChildProcess[] = []
let x: X11
let app: Application

beforeAll(async () => {
  if (!installed) return
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1280x800x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  children.push(server)
  // The fourth stdio entry is file descriptor 3, where the server writes the number it chose; "99"
  // and a newline become ":99".
  const [number] = (await once(server.stdio[3] as Readable, 'data')) as [Buffer]
  const DISPLAY = `:${String(number).trim()}`
  process.env.DISPLAY = DISPLAY
  children.push(spawn('openbox', { stdio: 'ignore', env: { ...process.env, DISPLAY } }))
  x = await X11.open()
  await until('the window manager', async () => (await x.property(x.root, '_NET_SUPPORTING_WM_CHECK')).length)
  app = await launchHostApp({
    env: {
      DISPLAY,
      HOST_APP_START: `event.on('close', (close) => { if (!shared.closing) { close.preventDefault(); event.hide() } })`,
    },
  })
})
afterAll(async () => {
  await app?.stop()
  // In reverse, so the window manager ends before the server it is connected to.
  for (const child of children.reverse()) child.kill()
  delete process.env.DISPLAY
})

/** The windows that a taskbar would list, by title. */
async function listed(): Promise<Map<string, number>> {
  const list = await x.property(x.root, '_NET_CLIENT_LIST')
  // Each window id takes four bytes, so a property of 8 bytes gives two ids.
  const ids = Array.from({ length: list.length / 4 }, (_, i) => list.readUInt32LE(i * 4))
  return new Map(
    await Promise.all(ids.map(async (id) => [String(await x.property(id, '_NET_WM_NAME')), id] as const)),
  )
}
const appears = (title: string) => until(`the window ${title}`, async () => (await listed()).get(title))

test.skipIf(!installed)('on a screen, a click on the close button asks the application first', async () => {
  const window = await appears('第一页')
  const size = () => app.control.evaluate(1, '[innerWidth, innerHeight]') as Promise<number[]>
  await until('the frame to be counted', async () => {
    const [width = 0, height = 0] = await size()
    return width <= 900 && height < 600 && height > 500
  })

  // Minimised by the taskbar, as its user does it.
  const run = (code: string) =>
    app.control.evaluate(
      1,
      `bridge.invoke('run', ${JSON.stringify(`const window = electron.BrowserWindow.fromId(1); ${code}`)})`,
    )
  const enlarged = () => until('the screen to be filled', async () => (await size())[0]! > 1200)
  await run('window.maximize()')
  await enlarged()
  // The window is still maximised here; minimising must not lose that, so the restore below has to
  // fill the screen again.
  await x.tellManager(window, 'WM_CHANGE_STATE', 3)
  await until('the window to be minimised', () => run('return window.isMinimized()'))
  expect(await run('return window.isMaximized()')).toBe(true)
  await run('window.restore(); window.show()')
  await until('the window to be back', async () => !(await app.control.evaluate(1, 'document.hidden')))
  await enlarged()
  await run('window.unmaximize()')
  await until('the old size', async () => (await size())[0]! <= 900)

  // shared.closing is not set yet, so the close handler prevents the close and hides the window;
  // the page lives on and still answers.
  await x.tellManager(window, '_NET_CLOSE_WINDOW', 0, 1)
  await until('the window to leave the taskbar', async () => (await listed()).size === 0)
  expect(await app.control.evaluate(1, 'document.title')).toBe('第一页')
  expect((await app.window()).visible).toBe(false)

  await app.control.showWindow(1)
  const again = await appears('第一页')
  await app.control.evaluate(1, `bridge.invoke('run', 'shared.closing = true')`)
  // The timer lets this call return before its page goes. The mark on window vanishes with the old
  // document, which therefore cannot satisfy the wait below.
  await app.control.evaluate(1, 'window.old = true; setTimeout(() => location.reload())')
  await until('the page to load anew', () =>
    app.control.evaluate(1, '!window.old && document.readyState === "complete"'),
  )
  // The one close is the prevented one; the reload must not add another.
  expect(notesOf(app).filter(([word]) => word === 'close').length).toBe(1)

  await x.tellManager(again, '_NET_CLOSE_WINDOW', 0, 1)
  expect(await app.exited).toBe(0)
  expect(notesOf(app).slice(-4)).toEqual([['window-all-closed'], ['before-quit'], ['will-quit'], ['quit']])
})

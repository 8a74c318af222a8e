/*
 * Drives a running host application through its windows and checks each effect twice where it can:
 * in what the application's side reports and in what the page itself sees. Source text goes
 * through the page into the application, where it finds `electron`, `shared`, `note` and `event`;
 * whatever must outlive one such run is put on `shared`. Notes pile up for the life of the
 * application, so the later tests filter them by their first word. All tests but the first use one
 * application and run in order, each leaving window 1 open for the next.
 */
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { launchHostApp, notesOf, run as runIn } from '../fixtures/host-app/drive'
import { until, type Application } from './harness'

let app: Application
let page: Page
beforeAll(async () => {
  app = await launchHostApp()
  page = await app.page()
})
/**
 * Bound to the first page, so `event.sender` in the code is window 1. Code that must come from
 * another window calls `runIn` with that window's page instead.
 */
const run = (code: string, ...args: unknown[]) => runIn(page, code, ...args)
/**
 * Put in front of code that works on window 1. It declares `window`, so the code behind it can't
 * declare that name again.
 */
const FIRST = 'const window = electron.BrowserWindow.fromId(1);'
/**
 * This is source text that is evaluated in the application, not here. It turns the address of the
 * asking page into a path, so that `loadFile` can show the same page in another window.
 */
const PAGE = `process.getBuiltinModule('node:url').fileURLToPath(event.senderFrame.url)`

test('a window is shown once painted, hidden and brought back, and its page knows', async () => {
  // Without a debugger on the page, which would make it believe that it is always seen.
  const other = await launchHostApp({
    env: {
      HOST_APP_START: `
        const note_ = (word) => note(word, event.isVisible(), event.isFocused())
        for (const name of ['show', 'hide']) event.on(name, () => setImmediate(note_, name))
        event.once('show', () => setTimeout(() => event.hide(), 500))
        event.once('hide', () => setTimeout(() => event.show(), 1500))`,
    },
  })
  // Because of `once`, the window goes through a single round: shown, hidden after 500 ms, shown
  // again 1500 ms later. That makes three notes of the window, two of the page and one 'ready'.
  const notes = await until('the page to be seen again', () => {
    // The window's own word may come before or after its page's.
    const all = notesOf(other)
    // Anything but exactly six notes keeps the wait going, so a surplus note ends in a timeout and
    // not in a comparison.
    return all.length === 6 ? all : null
  })
  // Notes of the page are a single word, those of the window carry two flags as well: ['hidden']
  // passes, ['show', true, true] doesn't. 'ready' is a single word too and has to be excluded by
  // name.
  const seen = (note: unknown[]) => note.length === 1 && note[0] !== 'ready'
  expect(notes.filter(seen)).toEqual([['hidden'], ['visible']])
  expect(notes.filter((note) => !seen(note))).toEqual([
    ['ready'],
    ['show', true, true],
    ['hide', false, false],
    ['show', true, true],
  ])
})

test('bounds, the smallest size and enlarging hold for the page too', async () => {
  await app.control.setWorkArea({ x: 0, y: 40, width: 1000, height: 700 })
  const size = () => page.evaluate(() => `${innerWidth}x${innerHeight}`)
  // The height of 100 lies below the minimum of 400 and is raised to it, while width and position
  // stay as asked: 640x100 becomes 640x400.
  await run(
    `${FIRST} window.setMinimumSize(500, 400); window.setBounds({ x: 5, y: 50, width: 640, height: 100 })`,
  )
  await until('the new size', async () => (await size()) === '640x400')
  expect(await run(`${FIRST} return window.getBounds()`)).toEqual({ x: 5, y: 50, width: 640, height: 400 })
  await run(`${FIRST} window.maximize()`)
  await until('the work area to be filled', async () => (await size()) === '1000x700')
  await run(`${FIRST} window.minimize()`)
  // Minimizing doesn't end the enlarged state. That is why `restore` leads back to 1000x700, and
  // only `unmaximize` to 640x400.
  expect(await run(`${FIRST} return [window.isMinimized(), window.isMaximized()]`)).toEqual([true, true])
  await run(`${FIRST} window.restore()`)
  await until('the work area to be filled again', async () => (await size()) === '1000x700')
  await run(`${FIRST} window.unmaximize()`)
  await until('the old size', async () => (await size()) === '640x400')
})

test('further windows have pages, titles and bridges of their own', async () => {
  await run(`
    const parent = electron.BrowserWindow.fromId(1)
    const second = openWindow({ width: 300, height: 257, parent, alwaysOnTop: true, title: '自己的标题' })
    second.on('page-title-updated', (event, title) => { event.preventDefault(); note('title', title) })
    return second.loadFile(${PAGE}, { query: { name: '二' } })`)
  const second = await app.page(({ id }) => id === 2)
  const facts = await app.window(({ id }) => id === 2)
  expect(facts).toMatchObject({
    title: '自己的标题',
    parent: 1,
    onTop: true,
    bounds: { width: 300, height: 257 },
  })
  // The page still announces its own title, which the handler notes and refuses; the window keeps
  // the one it was opened with.
  await until('the refused title', () =>
    notesOf(app).some(([word, title]) => word === 'title' && title === '第一页'),
  )
  expect((await app.window(({ id }) => id === 1)).title).toBe('第一页')
  expect(
    await second.evaluate(() => [innerWidth, innerHeight, new URL(location.href).searchParams.get('name')]),
  ).toEqual([300, 257, '二'])
  // Sent through the second page, the same bridge must name window 2 as its sender.
  expect(await runIn(second, 'return electron.BrowserWindow.fromWebContents(event.sender).id')).toBe(2)

  // The wait begins before the window is told to close, otherwise the event could pass unheard.
  const closed = second.waitForEvent('close')
  await app.control.closeWindow(2)
  await closed
  expect(await run('return electron.BrowserWindow.getAllWindows().length')).toBe(1)
  expect(await run('try { args; shared.gone.webContents.send("x") } catch (error) { return "thrown" }')).toBe(
    'thrown',
  )
})

test('a refused close leaves window and application as they were', async () => {
  // `off` needs the very same function, and each run is a piece of code of its own, so the handler
  // is kept on `shared` in between.
  await run(`${FIRST} shared.keep = (event) => event.preventDefault(); window.on('close', shared.keep)`)
  await app.control.closeWindow(1)
  await app.control.quit()
  // The handler comes off in the same run that looks at the window; left on, it would refuse
  // closing in the tests that follow.
  expect(await run(`${FIRST} window.off('close', shared.keep); return window.isDestroyed()`)).toBe(false)
  expect(notesOf(app).filter(([word]) => word === 'will-quit')).toEqual([])
})

test('the page leaves for another address only when the application agrees', async () => {
  const address = page.url()
  // Only a move to the address the frame already has is let through; other moves are noted and
  // stopped. Openings are noted and denied without exception.
  await run(`
    electron.BrowserWindow.fromId(1).webContents.on('will-navigate', (event) => {
      note('leaving', event.url)
      if (event.url !== event.frame.url) event.preventDefault()
    })
    event.sender.setWindowOpenHandler(({ url }) => { note('opening', url); return { action: 'deny' } })`)
  await page.click('#link')
  await page.click('#new')
  // `void` drops what `window.open` returns, so nothing has to be carried back from the page.
  await page.evaluate(() => void window.open('https://example.com/script'))
  const wanted = () => notesOf(app).filter(([word]) => word === 'leaving' || word === 'opening')
  // With `>=` a fourth wish still ends the wait and then shows up in the comparison below.
  await until('all three wishes', () => wanted().length >= 3)
  expect(wanted()).toEqual([
    ['leaving', 'https://example.com/a'],
    ['opening', 'https://example.com/new'],
    ['opening', 'https://example.com/script'],
  ])
  expect(page.url()).toBe(address)
  // A reload asks for the frame's own address, which the handler allows. Both promises start
  // together so that the load isn't missed.
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())])
  expect(page.url()).toBe(address)
  expect(page.context().pages()).toEqual([page])
})

test('load failures, messages and the end of a page process are reported', async () => {
  // The window and its list of reports live on `shared`, because the runs below go on using both.
  const failure = await run(`
    const window = openWindow()
    shared.reports = []
    const report = (...words) => shared.reports.push(words)
    window.webContents.on('did-fail-load', (_event, code, text) => report('failed', code, text))
    window.webContents.on('console-message', ({ level, message, lineNumber }) => report(level, message, lineNumber))
    window.webContents.on('render-process-gone', (_event, { reason }) => report('gone', reason))
    shared.window = window
    return window.loadFile('/no/such/page.html').catch((error) => error.message)`)
  expect(failure).toBe(`ERR_FILE_NOT_FOUND (-6) loading '${pathToFileURL('/no/such/page.html').href}'`)
  // Chromium refuses port 9 by itself, so the result doesn't depend on whether anything listens
  // there.
  expect(await run('return shared.window.loadURL("http://127.0.0.1:9/").catch((error) => error.code)')).toBe(
    'ERR_UNSAFE_PORT',
  )
  // The three values of the warning arrive joined as one text. The error is thrown from a timer,
  // so it is uncaught and reaches the console instead of rejecting `executeJavaScript`.
  await run(`return shared.window.loadFile(${PAGE}).then(() =>
    shared.window.webContents.executeJavaScript("console.warn('小心', 1, {}); setTimeout(() => { throw new Error('坏了') })"))`)
  const reports = () => run('return shared.reports') as Promise<unknown[][]>
  await until('the thrown error', async () => (await reports()).some(([level]) => level === 'error'))
  const code = 'return shared.window.webContents.executeJavaScript("null.x").catch((error) => error.message)'
  expect(await run(code)).toContain("Cannot read properties of null (reading 'x')")
  // The promise isn't returned, so the run doesn't wait for a load that ends with its process.
  await run('shared.window.loadURL("chrome://crash").catch(() => {})')
  await until('the end of the page process', async () => (await reports()).some(([word]) => word === 'gone'))
  // Order and further reports, such as one for the refused port, don't matter here.
  expect(await reports()).toEqual(
    expect.arrayContaining([
      ['failed', -6, 'ERR_FILE_NOT_FOUND'],
      ['warning', '小心 1 [object Object]', 1],
      ['error', 'Uncaught Error: 坏了', 1],
      ['gone', 'crashed'],
    ]),
  )
  await run('shared.window.destroy()')
})

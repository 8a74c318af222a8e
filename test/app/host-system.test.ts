/*
 * Tries the parts of the host that touch the desktop: dialogs, opening files and links, the tray,
 * menus, keys and printing. Code runs in the main process through the page, while a control
 * channel plays the user and records what the system was asked to do. One application serves all
 * the tests, so recorded calls, notes and listeners pile up; the tests therefore filter by kind,
 * look at the end of the list or count from a starting point.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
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
const run = (code: string, ...args: unknown[]) => runIn(page, code, ...args)
const callsOf = async (what: string) => (await app.control.calls()).filter((call) => call.what === what)

test('a dialog waits for its user, and a test can answer before or after', async () => {
  // This answer is given before any dialog exists and has to be kept for the next one.
  await app.control.answerDialog(['/tmp/a.png'])
  const filters = [{ name: 'PNG', extensions: ['png'] }]
  const save = `return electron.dialog.showSaveDialog(electron.BrowserWindow.fromId(1), args[0])`
  expect(await run(save, { title: '保存文件', defaultPath: '/tmp/x.png', filters })).toEqual({
    canceled: false,
    filePath: '/tmp/a.png',
  })
  // Not awaited yet: the promise settles only after the answer below, so waiting here would hang.
  const open = run('return electron.dialog.showOpenDialog({ title: "选择", properties: ["openDirectory"] })')
  // Two, because the save dialog above is still in the record.
  await until('the second dialog', async () => (await callsOf('dialog')).length === 2)
  await app.control.answerDialog(null)
  expect(await open).toEqual({ canceled: true, filePaths: [] })
  expect((await callsOf('dialog')).map(({ detail }) => detail)).toEqual([
    { kind: 'save', title: '保存文件', defaultPath: '/tmp/x.png', filters },
    { kind: 'open', title: '选择', properties: ['openDirectory'] },
  ])
})

test('what the system could not open is never reported as open', async () => {
  const open = `return Promise.all([
    electron.shell.openExternal('https://example.com').then(() => 'opened', () => 'failed'),
    electron.shell.openPath(args[0]), electron.shell.openPath('/no/such/file')])`
  const file = join(app.dataDir, '说明.pdf')
  writeFileSync(file, '')
  // openPath reports failure by resolving to a message and success by an empty string; it does not
  // reject. The message for the existing file is checked only for not being empty.
  const [external, path, missing] = (await run(open, file)) as string[]
  expect([external, path !== '', missing]).toEqual(['failed', true, '文件不存在'])
  await app.control.openerWorks(true)
  // A working opener changes the first two results, but a missing file is still reported as
  // missing.
  expect(await run(open, file)).toEqual(['opened', '', '文件不存在'])
  // Both attempts are on record, the failed one included.
  expect((await callsOf('open-external')).map(({ detail }) => detail)).toEqual(
    Array(2).fill('https://example.com'),
  )
})

test('the tray and its menu can be clicked', async () => {
  await run(`
    const tray = new electron.Tray(electron.nativeImage.createEmpty())
    tray.setToolTip('应用')
    tray.on('click', () => note('tray'))
    tray.setContextMenu(electron.Menu.buildFromTemplate([
      { label: '显示', click: () => note('显示') }, { type: 'separator' }, { label: '退出', enabled: false, click: () => note('退出') }]))`)
  // The empty object stands for the separator and accepts any fields, yet the menu must still have
  // three entries.
  expect(await app.control.tray()).toMatchObject({
    toolTip: '应用',
    menu: [{ label: '显示' }, {}, { label: '退出' }],
  })
  await app.control.clickTray()
  await app.control.clickTrayItem('显示')
  // The item is disabled, so its handler must stay silent; a note from it would displace the two
  // expected below.
  await app.control.clickTrayItem('退出')
  expect(notesOf(app).slice(-2)).toEqual([['tray'], ['显示']])
})

test('a right-click offers what can be done there, and the menu does it', async () => {
  await run(`
    electron.BrowserWindow.fromId(1).webContents.on('context-menu', (_event, { isEditable, editFlags, selectionText }) => {
      note('menu', isEditable, Object.keys(editFlags).filter((flag) => editFlags[flag]), selectionText)
      const roles = ['cut', 'copy', 'paste', 'undo', 'selectAll']
      electron.Menu.buildFromTemplate(roles.map((role) => ({ role, label: role }))).popup()
    })`)
  const menu = async () => {
    // Only notes after this count are considered, so a menu opened earlier is not taken for the
    // new one.
    const count = notesOf(app).length
    return until('the menu', () =>
      notesOf(app)
        .slice(count)
        .find(([word]) => word === 'menu')
        ?.slice(1),
    )
  }
  const clickAt = async (selector: string) => {
    // The call comes before the click on purpose: it runs up to its first await at once, so the
    // count is taken before the click can add a note.
    const opened = menu()
    await page.click(selector, { button: 'right' })
    return opened
  }
  const value = () => page.inputValue('#field')

  // With nothing selected and nothing editable, selecting all is the one thing left to do.
  expect(await clickAt('body')).toEqual([false, ['canSelectAll'], ''])
  await page.locator('#field').selectText()
  // Undo is missing because the field has not been edited yet.
  expect(await clickAt('#field')).toEqual([
    true,
    ['canCut', 'canCopy', 'canPaste', 'canDelete', 'canSelectAll'],
    '可以改的字',
  ])
  await app.control.clickMenu('cut')
  await until('the text to be cut', async () => (await value()) === '')
  await app.control.clickMenu('paste')
  await app.control.clickMenu('paste')
  await until('the text twice', async () => (await value()) === '可以改的字可以改的字')
  // One undo takes back one paste: ten characters become five, not none.
  await app.control.clickMenu('undo')
  await until('the text once', async () => (await value()) === '可以改的字')
})

test('a menu lies over the page and is clicked like any other', async () => {
  await run(
    `electron.Menu.buildFromTemplate([{ label: '只有这项', click: () => note('clicked') }]).popup({ x: 300, y: 300 })`,
  )
  // The point lies 20 right of and 15 below the corner of the menu, so it should hit the first
  // item. The popover must be what is found there, not the page beneath.
  const opened = await page.waitForFunction(() =>
    document.elementFromPoint(320, 315)?.matches(':popover-open'),
  )
  expect(await opened.jsonValue()).toBe(true)
  await page.mouse.click(320, 315)
  await until('the click', () => notesOf(app).at(-1)?.[0] === 'clicked')
  // Checked without waiting: the menu has to be gone by the time its click is noted.
  expect(await page.evaluate(() => document.querySelector(':popover-open'))).toBeNull()
})

test('the application can keep special keys from the page', async () => {
  await run(`
    event.sender.on('before-input-event', (event, input) => {
      note('key', input.key, input.control)
      if (input.key === 'F12') event.preventDefault()
    })`)
  // The wait begins before the reload is asked for, so the event cannot slip by.
  const loaded = page.waitForEvent('load')
  // The page may be gone before it hears the answer.
  run('event.sender.reload()').catch(() => {})
  await loaded
  // Added after the reload, which would have discarded a listener of the old document.
  await page.evaluate(() => addEventListener('keydown', ({ key }) => window.bridge.send('note', 'page', key)))
  for (const key of ['F12', 'Control+k', 'a']) await page.keyboard.press(key)
  await until('the last key', () => notesOf(app).at(-1)?.[1] === 'a')
  // F12 and Control+k are offered to the application first. F12 is prevented there and never gets
  // to the page, while k goes on to it. Control alone and a plain "a" go to the page without the
  // application being asked.
  expect(notesOf(app).filter(([word]) => word === 'key' || word === 'page')).toEqual([
    ['key', 'F12', false],
    ['page', 'Control'],
    ['key', 'k', true],
    ['page', 'k'],
    ['page', 'a'],
  ])
})

test('a hidden window prints a page that can neither run nor load anything', async () => {
  const file = join(app.dataDir, 'print.html')
  writeFileSync(
    file,
    `<script>document.title = 'ran'; document.write('x'.repeat(1e5))</script><img src="https://example.com/x.png">
    <img src="shown://x.png"><meta http-equiv="refresh" content="0;url=https://example.com"><h1>一份讲义</h1>`,
  )
  const address = pathToFileURL(file).href
  // Every request but the one for the file is noted and cancelled. Printing waits until the
  // refresh has tried to navigate and been prevented, otherwise the list could be read too early.
  // Latin-1 turns each byte into one character, so the PDF can be searched as text.
  const [size, head, requests, url] = (await run(
    `
    const requests = []
    const [file, address] = args
    electron.session.fromPartition('print').webRequest.onBeforeRequest(({ url }, answer) => {
      if (url !== address) requests.push(url)
      answer({ cancel: url !== address })
    })
    const window = new electron.BrowserWindow({ show: false, webPreferences: { javascript: false, partition: 'print' } })
    const refreshed = new Promise((resolve) => window.webContents.on('will-navigate', (event, url) => {
      event.preventDefault()
      resolve(requests.push(url))
    }))
    return window.loadFile(file)
      .then(() => refreshed)
      .then(() => window.webContents.printToPDF({ pageSize: 'A4', margins: { top: 0.5 } }))
      .then((pdf) => [pdf.length, pdf.toString('latin1'), requests, window.webContents.getURL()])
      .finally(() => window.destroy())`,
    file,
    address,
  )) as [number, string, string[], string]
  expect(size).toBeGreaterThan(1000)
  // The word boundary keeps "/Pages", the node of the page tree, out of the count.
  expect(head.match(/\/Type ?\/Page\b/g)?.length).toBe(1)
  // A4 is about 595 by 842 points; the pattern leaves room for rounding.
  expect(head).toMatch(/MediaBox ?\[0 0 59[45][.\d]* 84[12]/)
  // Sets, because neither the order of the attempts nor a repetition matters.
  expect(new Set(requests)).toEqual(
    new Set(['https://example.com/x.png', 'shown://x.png', 'https://example.com/']),
  )
  expect(url).toBe(address)
})

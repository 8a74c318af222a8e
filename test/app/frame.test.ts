/*
 * Builds the main page and the gallery into a temporary folder, serves them from a local preview
 * server and tries windows, dialogs and menus in a real browser. Elements are found by their
 * data-act, and much rests on which of them has the focus. Server, browser and page are shared,
 * but the gallery is loaded afresh before each test, so what one leaves open doesn't reach the
 * next.
 */
import { mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type Browser, type Page } from 'playwright-core'
import { build, preview, type PreviewServer } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { findBrowser } from '../../host/browser/find'

const root = fileURLToPath(new URL('../..', import.meta.url))
const outDir = mkdtempSync(join(tmpdir(), 'pelomi-frame-'))
let server: PreviewServer
let browser: Browser
let page: Page

beforeAll(async () => {
  // The folder lies outside the root, where Vite empties it only when emptyOutDir says so.
  await build({
    root,
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: ['index.html', 'gallery.html'] } },
  })
  // Port 0 lets the system pick a free one, so open takes the address from resolvedUrls.
  server = await preview({
    root,
    logLevel: 'error',
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0 },
  })
  browser = await chromium.launch({ executablePath: findBrowser() })
  page = await browser.newPage({ viewport: { width: 1080, height: 700 }, reducedMotion: 'reduce' })
})
afterAll(async () => {
  // Either is still unset when the setup has failed before it.
  await browser?.close()
  await server?.close()
  // The server lets go of its files a moment later.
  await rm(outDir, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * An absolute address such as about:blank passes through new URL unchanged.
 */
const open = (path: string) => page.goto(new URL(path, server.resolvedUrls!.local[0]).href)
const at = (act: string) => page.locator(`[data-act="${act}"]`)
const focused = () =>
  page.evaluate(() => {
    const { dataset, tagName } = document.activeElement as HTMLElement
    return dataset.act ?? tagName
  })

beforeEach(async () => {
  // Without this stop, an address that differs only after the # wouldn't load the page again, and
  // open dialogs would remain.
  await open('about:blank')
  await open('gallery.html#windows')
})

it('the main window shows its first screen in place of the boot screen', async () => {
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  await open('index.html')
  await at('brand').waitFor()
  expect(await page.locator('#boot').count()).toBe(0)
  // The math style sheet finds its fonts beside the page.
  const font = await page.evaluate(() => document.fonts.load('16px KaTeX_Main').then((faces) => faces.length))
  // The list is empty when no style sheet declares the family, so 1 means that it was found.
  expect(font).toBe(1)
  expect(errors).toEqual([])
  // A record may name a picture on somebody's server, which must not hear of it.
  const shown = await page.evaluate(() => {
    const load = (host: string) =>
      new Promise((resolve) => {
        const picture = new Image()
        picture.onload = () => resolve(true)
        picture.onerror = () => resolve(false)
        picture.src = `http://${host}:${location.port}/logo.svg`
      })
    return Promise.all([load(location.hostname), load('127.0.0.1'), load('localhost')])
  })
  // The page's own host is one of the two names, so it counts twice. The other name plays the
  // foreign server and must fail, which leaves two of three.
  expect(shown.filter(Boolean)).toHaveLength(2)
})

it('Escape closes one layer after the other, and each gives the focus back', async () => {
  await at('open-modal').click()
  expect(await focused()).toBe('edit-title')
  await at('edit-delete').click()
  expect(await focused()).toBe('confirm-cancel')

  await page.keyboard.press('Escape')
  expect(await at('confirm-box').count()).toBe(0)
  expect(await focused()).toBe('edit-delete')

  // The list of a select closes alone.
  await page.locator('[data-act=edit-dialog] select').first().click()
  await page.keyboard.press('Escape')
  expect(await at('edit-dialog').count()).toBe(1)

  await page.keyboard.press('Escape')
  expect(await at('edit-dialog').count()).toBe(0)
  expect(await focused()).toBe('open-modal')
})

it('holding Escape down closes no more than the top-most layer', async () => {
  await at('open-modal').click()
  await at('edit-delete').click()
  await page.keyboard.down('Escape')
  // A second press without a release between them arrives as a repeat, like that of a key held
  // down.
  await page.keyboard.down('Escape')
  await page.keyboard.up('Escape')
  expect([await at('confirm-box').count(), await at('edit-dialog').count()]).toEqual([0, 1])
})

it('Tab goes round inside a dialog in both directions', async () => {
  await at('ask-checks').click()
  const round: string[] = []
  // Four places take the focus, so the fifth Tab goes from confirm-cancel round to the first
  // check. Shift+Tab then goes back over the same edge to confirm-cancel, and on to practice.
  for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'Tab', 'Shift+Tab', 'Shift+Tab']) {
    await page.keyboard.press(key)
    round.push(await focused())
  }
  const [map, preview, practice] = ['map', 'preview', 'practice'].map((key) => `confirm-check-${key}`)
  expect(round).toEqual([map, preview, practice, 'confirm-cancel', map, 'confirm-cancel', practice])
})

it('a minimised dialog keeps what was typed and leaves the page usable', async () => {
  await at('open-modal').click()
  await at('edit-title').fill('第三单元测试卷')
  await at('modal-fs').click()
  // The full viewport. It is compared again after the restoring, so the size has to last as well
  // as the text.
  const box = await at('edit-dialog').boundingBox()
  expect(box).toEqual({ x: 0, y: 0, width: 1080, height: 700 })

  await at('modal-min').click()
  // A second dialog can be answered only if the one put away neither covers the page nor holds the
  // focus.
  await at('ask-plain').click()
  await at('confirm-ok').click()
  expect(await at('answer').textContent()).toBe('确定')
  // Escape means what can be seen, not the dialog that is put away.
  await page.keyboard.press('Escape')

  await at('modal-restore').click()
  expect(await at('edit-title').inputValue()).toBe('第三单元测试卷')
  expect(await at('edit-dialog').boundingBox()).toEqual(box)
})

it('a menu is worked with the keyboard and closes before the dialog below', async () => {
  await open('gallery.html#buttons')
  await at('menu-open').focus()
  await page.keyboard.press('Enter')
  // One step up in the freshly opened menu reaches 删除, which Enter then picks.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  expect(await at('menu-last').textContent()).toBe('删除')
  expect(await focused()).toBe('menu-open')
  // Opens the menu again without a click, because the focus has gone back to its button.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  expect(await page.getByRole('menu').count()).toBe(0)
  expect(await focused()).toBe('menu-open')
})

// Prints the sign-up guide, assets/volcano-guide.pdf.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { ROOT } from './setup/root.mjs'
import { findBrowser } from './setup/system.mjs'

/**
 * Where no browser is found, `undefined` leaves the choice of program to Playwright.
 */
const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
const page = await browser.newPage()
await page.goto(pathToFileURL(join(ROOT, 'resources/volcano-guide.html')).href)
// The page's own CSS decides the paper size, and backgrounds, which printing leaves out by
// default, are kept.
await page.pdf({
  path: join(ROOT, 'assets/volcano-guide.pdf'),
  preferCSSPageSize: true,
  printBackground: true,
})
await browser.close()

import { rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { app, BrowserWindow, session, type PrintToPDFOptions } from 'electron'
import { randomChars } from '../base/ids'
import { attachContextMenu } from '../windows/contextMenu'
import { withPrintHead } from './printPolicy'
import { writeOut } from '../base/writeOut'

/** Fonts and images settle after the page has loaded. */
const SETTLE_MS = 350

/** The random part of the name keeps a document from finding another one that is printed at the same time. */
const PRINT_FILE = /^file:.*\/vesko-print-\w+-\w+\.html$/

const PAPER: PrintToPDFOptions = {
  printBackground: true,
  pageSize: 'A4',
  landscape: false,
  preferCSSPageSize: false,
  // Without them the text would run to the edge of the paper.
  margins: { top: 0.5, bottom: 0.5, left: 0.5, right: 0.5 },
}

/** Lays a document out on A4 pages and writes the PDF; answers its size in bytes. */
export async function renderPdf(html: string, outPath: string): Promise<number> {
  const file = path.join(app.getPath('temp'), `vesko-print-${Date.now()}-${randomChars(5)}.html`)
  let window: BrowserWindow | undefined
  try {
    await writeFile(file, withPrintHead(withoutLinks(html), path.parse(outPath).name), 'utf8')
    window = printWindow()
    await window.loadFile(file)
    await wait(SETTLE_MS)
    const pdf = await window.webContents.printToPDF(PAPER)
    await writeOut(outPath, pdf)
    return pdf.length
  } finally {
    if (window && !window.isDestroyed()) window.destroy()
    rm(file, { force: true }).catch(() => undefined)
  }
}

/**
 * The policy lets no linked file through, but a link can still make the browser connect to a server before
 * anything is asked of it. As a meta element it does nothing and stays as invisible.
 */
const withoutLinks = (html: string) => html.replace(/<link(?=[\s/>])/gi, '<meta')

/**
 * A hidden window that shows one file and reaches nothing else. The document comes from a model, and its own
 * policy misses what stands before the head and the refresh that would put another page in its place.
 */
function printWindow(): BrowserWindow {
  // The filter must not touch the other windows.
  const partition = 'print'
  session.fromPartition(partition).webRequest.onBeforeRequest(({ url }, answer) => {
    answer({ cancel: !PRINT_FILE.test(url) && !url.startsWith('data:') })
  })
  const window = new BrowserWindow({
    show: false,
    width: 900,
    height: 1200,
    webPreferences: {
      partition,
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      javascript: false,
    },
  })
  // Loading by `loadFile` raises no such event, so everything that does comes from the document.
  window.webContents.on('will-navigate', (event) => event.preventDefault())
  window.webContents.setWindowOpenHandler(() => ({ action: 'deny' }))
  attachContextMenu(window)
  return window
}

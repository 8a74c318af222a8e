import { bridge } from '../bridge'
import type { ParentFileRow } from './files'
import { pagesOf, release, type PagePicture } from './pages'

/** The document is needed until the system has taken it over, which nobody tells. */
const KEPT_MS = 60_000

/** Each picture on a sheet of its own, as large as the sheet allows. */
const SHEET = `
  @page { margin: 8mm }
  body { margin: 0 }
  img { display: block; max-width: 100%; max-height: 100vh; margin: 0 auto; break-after: page }
  img:last-child { break-after: auto }
`

let endLast = () => {}

/** A hidden document with nothing but the pictures. */
function openFrame(pages: readonly PagePicture[]): Window {
  endLast()
  const frame = document.createElement('iframe')
  frame.dataset.act = 'fs-print-frame'
  frame.setAttribute('aria-hidden', 'true')
  frame.tabIndex = -1
  frame.style.cssText = 'position:fixed;right:0;bottom:0;width:0;height:0;border:0;visibility:hidden'
  document.body.append(frame)
  const timer = setTimeout(() => endLast(), KEPT_MS)
  endLast = () => {
    clearTimeout(timer)
    frame.remove()
    release(pages)
    endLast = () => {}
  }
  return frame.contentWindow!
}

/**
 * Opens the print dialog of the system for one file; `onPage` hears how the preparation goes on. Fails with a sentence
 * for the pupil.
 */
export async function printFile(row: ParentFileRow, onPage: (page: PagePicture) => void): Promise<void> {
  const pages: PagePicture[] = []
  for await (const page of pagesOf(row)) {
    pages.push(page)
    onPage(page)
  }
  const sheet = openFrame(pages)
  const { document: paper } = sheet
  paper.title = row.fileName
  paper.head.append(Object.assign(paper.createElement('style'), { textContent: SHEET }))
  const pictures = pages.map(({ url }) => Object.assign(paper.createElement('img'), { src: url }))
  paper.body.append(...pictures)
  try {
    await Promise.all(pictures.map((picture) => picture.decode()))
  } catch (error) {
    endLast()
    throw new Error('这张图片打不开，没法打印。可以先下载，用别的程序打印', { cause: error })
  }
  if (row.kind === 'inbox') bridge.parentAck(row.id, 'printed').catch(() => {})
  const focused = document.activeElement
  sheet.focus()
  sheet.print()
  // Keys pressed from now on are meant for the page again.
  if (focused instanceof HTMLElement) focused.focus()
}

// Prints a page to PDF. All lengths are inches.
import type { Page } from '../browser/page'

/**
 * Width before height, upright; `landscape` goes to the browser, which does the turning.
 */
const SIZES: Record<string, [number, number]> = {
  A3: [11.7, 16.54],
  A4: [8.27, 11.7],
  A5: [5.83, 8.27],
  A6: [4.13, 5.83],
  Letter: [8.5, 11],
  Legal: [8.5, 14],
  Tabloid: [11, 17],
}

/**
 * Apart from `pageSize` and `margins`, the fields are handed to the browser as they are.
 */
export type PdfOptions = {
  landscape?: boolean
  displayHeaderFooter?: boolean
  printBackground?: boolean
  scale?: number
  pageSize?: string | { width: number; height: number }
  margins?: { top?: number; bottom?: number; left?: number; right?: number }
  pageRanges?: string
  headerTemplate?: string
  footerTemplate?: string
  preferCSSPageSize?: boolean
  generateTaggedPDF?: boolean
  generateDocumentOutline?: boolean
}

/**
 * Names must match exactly: 'A4' gives 8.27 by 11.7, while 'a4' throws. No size means Letter, and
 * an object's numbers are used unchanged.
 */
function paper(size: PdfOptions['pageSize']): { paperWidth: number; paperHeight: number } {
  if (typeof size === 'object') return { paperWidth: size.width, paperHeight: size.height }
  const known = SIZES[size ?? 'Letter']
  if (!known) throw new Error(`Invalid pageSize ${size}`)
  return { paperWidth: known[0], paperHeight: known[1] }
}

export async function printToPdf(page: Page, options: PdfOptions): Promise<Buffer> {
  const { pageSize, margins = {}, ...rest } = options
  // Each side falls back by itself: { top: 1 } leaves the others at 0.4, and a 0 stays 0.
  const { top = 0.4, bottom = 0.4, left = 0.4, right = 0.4 } = margins
  const { data } = await page.send<{ data: string }>('Page.printToPDF', {
    ...rest,
    ...paper(pageSize),
    marginTop: top,
    marginBottom: bottom,
    marginLeft: left,
    marginRight: right,
  })
  return Buffer.from(data, 'base64')
}

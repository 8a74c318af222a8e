/**
 * The pages of a PDF as pictures. Windows without their own PDF viewer show and print them like any photo, and nothing
 * that a file from outside holds is ever run.
 */
import { getDocument, GlobalWorkerOptions, type PDFPageProxy } from 'pdfjs-dist'
import PdfWorker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker&inline'
import type { PagePicture } from './pages'

/** On A4 about 200 dots per inch, which small print needs. */
const WIDTH = 1654

/** Character tables, fonts and decoders that some documents need, each fetched when one does. */
const PARTS = import.meta.glob<string>(
  [
    '/node_modules/pdfjs-dist/cmaps/*.bcmap',
    '/node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '/node_modules/pdfjs-dist/wasm/{jbig2,openjpeg,qcms_bg}.wasm',
  ],
  { query: '?url&inline', import: 'default' },
)

class PackedParts {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const load = Object.entries(PARTS).find(([path]) => path.endsWith(`/${filename}`))?.[1]
    if (!load) throw new Error(`No part ${filename}`)
    return new Uint8Array(await (await fetch(await load())).arrayBuffer())
  }
}

async function pictureOf(page: PDFPageProxy): Promise<string> {
  const canvas = document.createElement('canvas')
  const viewport = page.getViewport({ scale: WIDTH / page.getViewport({ scale: 1 }).width })
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  await page.render({ canvas, viewport, intent: 'print' }).promise
  const picture = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.92))
  if (!picture) throw new Error('这一页画不出来')
  return URL.createObjectURL(picture)
}

/** One page after the other; whoever ends the loop early lets go of the document. */
export async function* pdfPages(data: Uint8Array): AsyncGenerator<PagePicture> {
  GlobalWorkerOptions.workerPort ??= new PdfWorker()
  const parts = { cMapUrl: '/', standardFontDataUrl: '/', wasmUrl: '/' }
  const loading = getDocument({ data, ...parts, BinaryDataFactory: PackedParts, useWorkerFetch: false })
  try {
    const paper = await loading.promise
    for (let number = 1; number <= paper.numPages; number++) {
      const page = await paper.getPage(number)
      yield { url: await pictureOf(page), number, count: paper.numPages }
      page.cleanup()
    }
  } finally {
    await loading.destroy()
  }
}

/** The pages of a file as pictures, for showing and printing it. */
import { bridge } from '../bridge'
import type { ParentFileRow } from './files'

export interface PagePicture {
  url: string
  number: number
  count: number
}

/** One after the other, since a long document takes a while. `release` them when they are needed no more. */
export async function* pagesOf({ kind, id, look, fileUrl }: ParentFileRow): AsyncGenerator<PagePicture> {
  if (look === 'image' && fileUrl) {
    yield { url: fileUrl, number: 1, count: 1 }
    return
  }
  const [reply, { pdfPages }] = await Promise.all([bridge.parentReadFile(kind, id), import('./pdfPages')])
  if (!reply.ok) throw new Error(reply.message)
  if (look === 'image') {
    yield { url: URL.createObjectURL(new Blob([reply.data])), number: 1, count: 1 }
    return
  }
  try {
    yield* pdfPages(reply.data)
  } catch (error) {
    throw new Error('这份 PDF 打不开，可能没有传完整。可以请家长重新发一次', { cause: error })
  }
}

export const release = (pages: readonly PagePicture[]): void =>
  pages.forEach(({ url }) => URL.revokeObjectURL(url))

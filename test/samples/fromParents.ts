// What parents send from their phones: a worksheet to print, a photo, a note.
import { drawPage, drawSheet } from './drawing'
import { PAPERS, SHEETS } from './exercises'
import { pdfOf } from './pdf'

export interface ParentFile {
  fileName: string
  note: string
  mime: string
  body: Buffer
}

export async function filesFromParents(): Promise<ParentFile[]> {
  const [density, words] = await Promise.all([drawPage(PAPERS.density, 0, false), drawSheet(SHEETS.words)])
  return [
    {
      fileName: '密度课后练习（打印版）.pdf',
      note: '老师群里发的，打印出来做，晚上我检查',
      mime: 'application/pdf',
      body: await pdfOf([density]),
    },
    { fileName: '昨天的单词本.jpg', note: 'sweep 那一行再看看', mime: 'image/jpeg', body: words },
    {
      fileName: '周六安排.txt',
      note: '',
      mime: 'text/plain',
      body: Buffer.from('上午 9 点游泳课\n下午先写数学，再去外婆家\n'),
    },
  ]
}

/** The one that comes while the application runs. */
export const newWorksheet = async (): Promise<ParentFile> => ({
  fileName: '勾股定理 补充练习①.pdf',
  note: '不着急，明天之前做完就行',
  mime: 'application/pdf',
  body: await pdfOf(
    await Promise.all(PAPERS.pythagoras.pages.map((_, page) => drawPage(PAPERS.pythagoras, page, false))),
  ),
})

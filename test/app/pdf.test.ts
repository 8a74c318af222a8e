import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { startService } from '../services/service'
import { launch, until, type Application } from './harness'

let app: Application
let page: Page
beforeAll(async () => {
  app = await launch()
  page = await app.page()
})

const exportPdf = (html: string, name?: string) =>
  page.evaluate((req) => window.veskoAPI!.exportPdf!(req), { html, name })

function pagesOf(file: string) {
  const text = readFileSync(file, 'latin1')
  const boxes = [...text.matchAll(/\/MediaBox \[0 0 ([\d.]+) ([\d.]+)\]/g)]
  return boxes.map(([, width, height]) => [Math.round(Number(width)), Math.round(Number(height))])
}
/** Written as hexadecimal UTF-16. */
const titleOf = (file: string) =>
  Buffer.from(/\/Title <FEFF(\w+)>/i.exec(readFileSync(file, 'latin1'))?.[1] ?? '', 'hex')
    .swap16()
    .toString('utf16le')
const A4 = [596, 843]

/** The document lies in a file while it is printed; that file goes a moment after the answer. */
const nothingLeft = () =>
  until(
    'the print file to go',
    () => !readdirSync(join(app.home, '../tmp')).some((name) => name.startsWith('vesko-print-')),
  )

const sheet = (title: string) => `<section style="break-after:page"><h2>${title}</h2></section>`

test('a lesson becomes A4 pages that break where it says', async () => {
  const file = join(app.home, '讲评.pdf')
  await app.control.answerDialog([file])
  const reply = await exportPdf(`${sheet('讲评')}${sheet('练习')}<p>完</p>`, '二次函数:讲评.pdf')
  expect(reply).toEqual({ ok: true, path: file })
  expect(pagesOf(file)).toEqual([A4, A4, A4])
  expect(titleOf(file)).toBe('讲评')
  await nothingLeft()
  const asked = (await app.control.calls()).findLast(({ what }) => what === 'dialog')
  expect(asked?.detail).toMatchObject({ title: '导出 PDF', filters: [{ name: 'PDF', extensions: ['pdf'] }] })
  expect(JSON.stringify(asked)).toContain('二次函数_讲评.pdf')
})

test('a document written by a model reaches no server, runs no script and is not replaced', async () => {
  const server = await startService((_request, response) => void response.end('<h1>另一个网页</h1>'))
  // A hint to connect early asks for nothing, but tells the server of the reader all the same.
  const hinted = await startService((_request, response) => void response.end())
  let connections = 0
  hinted.server.on('connection', () => connections++)
  const { url } = server
  const file = join(app.home, '报告.pdf')
  await app.control.answerDialog([file])
  const reply = await exportPdf(`
    <link rel="preconnect" href="${hinted.url}">
    <script>addEventListener('load', () => (document.body.textContent = ''))</script>
    <img src="${url}/before-head"><iframe src="${url}/frame"></iframe>
    <html><head><meta http-equiv="refresh" content="0;url=${url}/refresh">
    <link rel="stylesheet" href="${url}/style"><style>@import "${url}/import";</style></head>
    <body><img src="${url}/image">
    ${sheet('一')}${sheet('二')}<p>三</p></body></html>`)
  await Promise.all([server.close(), hinted.close()])
  expect(reply).toMatchObject({ ok: true })
  expect(server.requests.map(({ path }) => path)).toEqual([])
  expect(connections).toBe(0)
  expect(pagesOf(file)).toEqual([A4, A4, A4])
})

test('a cancelled or failed export keeps the old file and leaves nothing behind', async () => {
  const file = join(app.home, '旧.pdf')
  writeFileSync(file, 'old')
  await app.control.answerDialog(null)
  expect(await exportPdf('<p>新</p>')).toEqual({ ok: false, canceled: true })
  await app.control.answerDialog([join(app.home, '不存在的文件夹', 'a.pdf')])
  expect(await exportPdf('<p>新</p>')).toMatchObject({
    ok: false,
    message: expect.stringContaining('ENOENT') as string,
  })
  expect(await exportPdf('  ')).toEqual({ ok: false, message: '没有收到要导出的内容' })
  expect(readFileSync(file, 'utf8')).toBe('old')
  await nothingLeft()
  expect(await app.control.windows()).toHaveLength(1)
})

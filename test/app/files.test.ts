/*
 * Saves and reads files through the API that the app gives its page, with the test answering the
 * save dialog. The tests share one app, and asked returns the details of the latest dialog.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { launch, type Application } from './harness'

let app: Application
let page: Page
beforeAll(async () => {
  app = await launch()
  page = await app.page()
  mkdirSync(join(app.home, 'Pictures'), { recursive: true })
})

const save = (name: string | undefined, bytes: number[]) =>
  page.evaluate(([file, data]) => window.veskoAPI!.saveFile!({ name: file, data: new Uint8Array(data) }), [
    name,
    bytes,
  ] as const)
const asked = async () => (await app.control.calls()).findLast(({ what }) => what === 'dialog')?.detail

test('bytes of the page land where the user says', async () => {
  const target = join(app.home, '图.svg')
  // Laid down before the save, because the dialog opens during that call.
  await app.control.answerDialog([target])
  expect(await save('a/b:c?.svg', [1, 2, 255])).toEqual({ ok: true, path: target })
  expect([...readFileSync(target)]).toEqual([1, 2, 255])
  // The characters / : ? become _, so a/b:c?.svg is offered as a_b_c_.svg, and the filter follows
  // the ending.
  expect(await asked()).toMatchObject({
    title: '保存文件',
    defaultPath: join(app.home, 'Pictures', 'a_b_c_.svg'),
    filters: [{ name: 'SVG', extensions: ['svg'] }],
  })

  // Here null cancels the dialog. Without a name the filter falls back to bin.
  await app.control.answerDialog(null)
  expect(await save(undefined, [1])).toEqual({ ok: false, canceled: true })
  expect(await asked()).toMatchObject({ filters: [{ name: 'BIN', extensions: ['bin'] }] })
  expect(await save('a.png', [])).toEqual({ ok: false, message: '没有收到文件内容' })
})

test('an attachment can be read back, and nothing beside the attachments', async () => {
  const read = await page.evaluate(async () => {
    const api = window.veskoAPI!
    const stored = await api.storeUpload!({ name: '录音.mp3', data: new Uint8Array([7, 8]) })
    // The replies keep this order: the stored file gives its bytes, the path leading out and the
    // missing name a message.
    const names = [stored.ok ? stored.name : '', '../../../users.json', 'missing.mp3']
    const replies = await Promise.all(names.map((name) => api.readUpload!(name)))
    return replies.map((reply) => (reply.ok ? [...reply.data] : typeof reply.message))
  })
  expect(read).toEqual([[7, 8], 'string', 'string'])
})

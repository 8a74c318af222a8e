/*
 * Makes a backup, imports it and checks that nothing the old page still saves gets into the
 * imported data. Results are read from the files in the data folder, and folder dialogs are
 * answered through `app.control`. The second test imports the backup that the first one made, and
 * the third builds a small one by hand with a job that was still running. So the tests depend on
 * their order.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { ConversationFile } from '../../common/records/conversation'
import { launch, until, type Application } from './harness'

let app: Application
let page: Page
let usb: string
beforeAll(async () => {
  app = await launch()
  page = await app.page()
  usb = join(app.home, 'usb')
  mkdirSync(usb)
  // It would take the place of the tests' chat.
  await until('the first save of the window', () => existsSync(chatFile()))
})

const chat = (text: string): ConversationFile => ({
  id: 'c1',
  date: '2026-03-01',
  title: text,
  createdAt: 1,
  updatedAt: 2,
  messages: [{ id: 'm1', role: 'user', text }],
})
const chatFile = () => join(app.dataDir, 'users/u_default/chat/session.json')
/**
 * Reads the file and not the page's answer, because a refused save may look like a successful one
 * to the page.
 */
const storedText = () => (JSON.parse(readFileSync(chatFile(), 'utf8')) as ConversationFile).messages[0]?.text
const backups = () =>
  app.control
    .calls()
    .then((calls) => calls.filter(({ what }) => what === 'dialog').map(({ detail }) => detail))

test('an imported chat survives what the page of before still saves while it reloads', async () => {
  await page.evaluate(async (conversation) => {
    await window.veskoAPI!.saveChatConversation!(conversation)
    await window.veskoAPI!.saveSettings!({ nickname: '小明' })
  }, chat('备份里的对话'))
  // The answer has to be ready before the dialog is asked for, as nobody is there to press a
  // button.
  await app.control.answerDialog([usb])
  const backup = await page.evaluate(() => window.veskoAPI!.backupData!())
  if (!backup.ok) throw new Error(JSON.stringify(backup))
  // The backup is a new folder inside the chosen one, and it leaves the logs out.
  expect(dirname(backup.path)).toBe(usb)
  expect(existsSync(join(backup.path, 'logs'))).toBe(false)

  await app.control.answerDialog([backup.path])
  // All of this runs in one go within the old page, so that its late saves fall between the import
  // and the loading of the new page.
  const answers = await page.evaluate(
    async ([old, newer]) => {
      const api = window.veskoAPI!
      // Changes chat and name after the backup, so that the import has something to put back.
      await api.saveChatConversation!(old)
      await api.saveSettings!({ nickname: '后来的名字' })
      const dir = await api.pickDir!()
      const imported = await api.importData!(dir!)
      // The pending timer of the page, and then its last word.
      await api.saveChatConversation!(newer)
      const { nickname } = await api.saveSettings!({ nickname: '旧页面' })
      // `String` turns the refusal into text, which can be returned from the page and compared.
      const late = await api.patchAssignment!('a1', { title: '旧页面' }).catch(String)
      addEventListener('beforeunload', () => api.saveChatConversationSync!(newer))
      return { imported, nickname, late }
    },
    [chat('后来的对话'), chat('旧页面的对话')] as const,
  )
  // The two refusals differ: saving settings succeeds but answers with the imported name, while
  // changing an assignment fails with a sentence.
  expect(answers).toEqual({
    imported: { ok: true, path: backup.path },
    nickname: '小明',
    late: expect.stringContaining('页面还没有重新加载') as string,
  })
  // Leaving the page fires `beforeunload`, whose synchronous save must not reach the file either.
  await page.reload()
  expect(storedText()).toBe('备份里的对话')
  expect((await page.evaluate(() => window.veskoAPI!.getSettings!())).nickname).toBe('小明')

  // The page that has loaded anew works as ever.
  await page.evaluate((next) => window.veskoAPI!.saveChatConversation!(next), chat('继续'))
  expect(storedText()).toBe('继续')
  // Exactly two dialogs since the start, one for each folder that was chosen.
  expect((await backups()).map((asked) => (asked as { title: string }).title)).toEqual([
    '选择备份保存的文件夹',
    '选择之前备份的数据文件夹（Pelomi数据备份-…）',
  ])
})

test('a page that was loaded anew in the middle of an import is not left with the old homework', async () => {
  // The first test left one folder here, its backup, so index 0 is that one.
  const dir = join(usb, readdirSync(usb)[0]!)
  const photos = join(dir, 'users/u_default/images')
  mkdirSync(photos, { recursive: true })
  // Enough for the page to be there first.
  for (let i = 0; i < 200; i++) writeFileSync(join(photos, `${i}.jpg`), String(i))
  await page.evaluate((from) => {
    // Not awaited: the page has to load anew while the files are still being copied.
    void window.veskoAPI!.importData!(from)
    location.reload()
  }, dir)
  await until('the backup', () => storedText() === '备份里的对话')
  await until('a page that can save', async () => {
    // Saved again at each try, since a save from a page that is still to be replaced is dropped
    // without an error.
    await page.evaluate((next) => window.veskoAPI!.saveChatConversation!(next), chat('接着聊'))
    return storedText() === '接着聊'
  })
})

test('a job that was running in a backup does not block its assignment', async () => {
  const jobs = (dir: string) => join(dir, 'users/u_default/jobs/index.json')
  const dir = join(usb, 'while-running')
  // The list of users and one list of jobs are all this backup consists of.
  cpSync(join(app.dataDir, 'users.json'), join(dir, 'users.json'))
  mkdirSync(dirname(jobs(dir)), { recursive: true })
  const job = {
    id: 'j1',
    kind: 'analyze',
    assignmentId: 'gone',
    status: 'running',
    createdAt: 1,
    updatedAt: 1,
  }
  writeFileSync(
    jobs(dir),
    JSON.stringify({ v: 1, data: [{ ...job, progress: { step: 0, total: 1, label: '' } }] }),
  )
  // The import before may still be about to load the page anew, and refuses another one until then.
  await until('the import', async () => {
    const { ok } = await page.evaluate((from) => window.veskoAPI!.importData!(from), dir)
    return ok
  })
  await until('the job to end or go', async () => {
    const list = await page.evaluate(() => window.veskoAPI!.listJobs!())
    // The job may have ended in some way or have vanished; only these two states would count as
    // work in progress.
    return !list.some(({ status }) => status === 'running' || status === 'queued')
  })
})

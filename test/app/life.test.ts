/*
 * Starts, hides, kills, quits and restarts the application and checks what survives in its data
 * folder. A test writes through `window.veskoAPI` in the page, ends the process in one way or
 * another, and then reads the files itself or launches again on the same `dataDir`. The order
 * matters throughout: what is damaged or laid out by hand is written only while no application
 * runs on the folder. Each test launches applications of its own, so none depends on another's
 * data.
 */
import { chmodSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { launch, until, type Application } from './harness'

const log = (app: Application) => readFileSync(join(app.dataDir, 'logs/main.log'), 'utf8')
/**
 * Parsing is part of the check: a file that was cut off while being written throws here.
 */
const file = (app: Application, ...parts: string[]) =>
  JSON.parse(readFileSync(join(app.dataDir, ...parts), 'utf8')) as Record<string, unknown>

/**
 * Goes into the page as an argument, since code handed to `evaluate` can't see the variables of
 * this file. The text is also the title, so its length can be checked later without looking into
 * the messages.
 */
const conversation = (text: string) => ({
  id: 'c1',
  date: '2026-12-24',
  title: text,
  createdAt: 1,
  updatedAt: 2,
  messages: [{ id: 'm1', role: 'user' as const, text }],
})

test('closing hides the window, and the tray or a second start brings it back', async () => {
  const app = await launch()
  // Answers the window once its state is the wanted one. With no window at all the comparison is
  // with undefined, which is neither true nor false, so the wait goes on.
  const shown = (visible: boolean) =>
    until(`the window to be ${visible ? 'shown' : 'hidden'}`, async () => {
      const [window] = await app.control.windows()
      return window?.visible === visible ? window : undefined
    })
  const { id, title, maximized } = await shown(true)
  expect({ title, maximized }).toEqual({ title: 'Pelomi', maximized: true })

  await app.control.closeWindow(id)
  await shown(false)
  await app.control.clickTrayItem('显示主界面')
  await shown(true)
  await app.control.closeWindow(id)
  await shown(false)
  await app.control.clickTray()
  await shown(true)

  // A page whose process has ended comes back by itself.
  const loads = () => app.output.split('[页面加载完成]').length
  await until('the first load', () => loads() > 1)
  const before = loads()
  const page = await app.page()
  const session = await page.context().newCDPSession(page)
  // The process that should answer this command is the one it ends, so the answer isn't waited for
  // and a failure is dropped.
  void session.send('Page.crash').catch(() => undefined)
  await until('the page to be loaded again', () => loads() > before)
  // The dot doesn't match a line break, so the ✓ must stand on the same line as the last mark.
  expect(app.output.slice(app.output.lastIndexOf('[页面加载完成]'))).toMatch(/^.* ✓/)

  await app.control.closeWindow(id)
  await shown(false)
  // A second start on the same folder must end by itself with 0 and leave the showing to the
  // first; the window is hidden beforehand so that this can be seen.
  const second = await launch({ dataDir: app.dataDir })
  expect(await second.exited).toBe(0)
  await shown(true)
  expect(await app.control.windows()).toHaveLength(1)

  await app.control.clickTrayItem('退出')
  expect(await app.exited).toBe(0)
})

test('what the page saves while it goes is on the disk after quitting', async () => {
  const app = await launch()
  const page = await app.page()
  const saved = () => file(app, 'users/u_default/chat/session.json')
  // By then the page listens itself, and whoever listens after it saves last.
  await until('the window’s own save', saved)
  // The saving is synchronous because a page that is going away doesn't live to see a promise
  // settle.
  await page.evaluate((conv) => {
    addEventListener('beforeunload', () => window.veskoAPI!.saveChatConversationSync!(conv))
  }, conversation('退出前的最后一句'))
  expect(await app.quit()).toBe(0)
  expect(saved()).toMatchObject({ title: '退出前的最后一句' })
})

/** So much homework that its table keeps changes beside it. */
async function writeYear(dataDir: string): Promise<void> {
  // 400 entries of 30,000 characters are 12 million characters, at three bytes each in UTF-8 about
  // 36 MB.
  const year = Array.from({ length: 400 }, (_, i) => ({ id: `a${i}`, content: '题'.repeat(30_000) }))
  // Laid down at the top of the folder, where the application takes it from into the first user's;
  // `titleOf` reads it there.
  mkdirSync(join(dataDir, 'assignments'), { recursive: true })
  writeFileSync(join(dataDir, 'assignments/index.json'), JSON.stringify({ v: 1, data: year }, null, 2))
}

/** What any other program and any earlier version would read. */
function titleOf(app: Application, index: number): string | undefined {
  const folder = join(app.dataDir, 'users/u_default/assignments')
  // Changes kept beside the table must have been worked into it by now, so no second file may be
  // left.
  expect(readdirSync(folder)).toEqual(['index.json'])
  const { data } = JSON.parse(readFileSync(join(folder, 'index.json'), 'utf8')) as {
    data: { title?: string }[]
  }
  expect(data).toHaveLength(400)
  // The entries were written in the order of their ids, so `a7` is found at index 7.
  return data[index]!.title
}

test('homework changed a moment before quitting is stored, however much there is of it, and before a kill as well', async () => {
  const killed = await launch({ prepare: writeYear })
  // This change is waited for: once the page has its answer, even a kill right after must not lose
  // it.
  await (
    await killed.page()
  ).evaluate(() => window.veskoAPI!.patchAssignment!('a8', { title: '断电之前改的' }))
  killed.kill()
  await killed.exited
  // The second start has to find the change of the killed one and bring it into the table by the
  // time it quits.
  const app = await launch({ dataDir: killed.dataDir })
  const page = await app.page()
  await page.evaluate(async () => {
    void window.veskoAPI!.patchAssignment!('a7', { title: '刚改的标题' })
    // Requests are taken in their order.
    await window.veskoAPI!.getSettings!()
  })
  expect(await app.quit()).toBe(0)
  // One change came through a quit, the other through a kill and a restart; both must stand in the
  // same table.
  expect([titleOf(app, 7), titleOf(app, 8)]).toEqual(['刚改的标题', '断电之前改的'])
})

test('a killed application leaves whole files and starts again beside its remains, telling of damaged ones', async () => {
  const first = await launch()
  const page = await first.page()
  const saved = () => file(first, 'users/u_default/chat/session.json').id
  // The window saves an empty one of its own soon after it has opened, and nothing more by itself.
  await until('the window’s own save', () => saved() !== 'c1')
  // The loop never ends by itself. Its promise is rejected when the process dies, and the `catch`
  // keeps that from failing the test.
  const saving = page
    .evaluate(
      async (conv) => {
        for (;;) await window.veskoAPI!.saveChatConversation!(conv)
      },
      conversation('写'.repeat(200_000)),
    )
    .catch(() => undefined)
  // One complete save has to be there before the kill, which then falls among the saves that
  // follow.
  await until('the first save', () => saved() === 'c1')
  first.kill()
  await saving
  expect(file(first, 'users/u_default/chat/session.json')).toMatchObject({ id: 'c1' })

  const wrongItems = join(first.dataDir, 'users/u_default/wrongbook/index.json')
  mkdirSync(dirname(wrongItems), { recursive: true })
  // Cut off in the middle of an entry, as a broken write would leave it.
  writeFileSync(wrongItems, '{"v": 1, "data": [{"id": "w1"')
  writeFileSync(join(first.dataDir, 'settings.json'), '{"nickname":')
  // A mark of an import that was begun. Its notice names just the last part of the path.
  writeFileSync(join(first.dataDir, 'import-begun.json'), JSON.stringify({ dir: '/usb/Pelomi数据备份-1' }))
  const again = await launch({ dataDir: first.dataDir })
  const kept = await (await again.page()).evaluate(() => window.veskoAPI!.loadChatConversation!())
  // The full length shows that the text came back whole in spite of the damaged files beside it.
  expect(kept?.title).toHaveLength(200_000)
  for (const notice of ['「错题库」的文件损坏', '「设置」的文件损坏', '把「Pelomi数据备份-1」再导入一次']) {
    await until(`the notice of ${notice}`, async () =>
      (await again.control.calls()).some(({ detail }) => JSON.stringify(detail).includes(notice)),
    )
  }
  // Telling of the damage must not cost the pupil what is left: the broken file still holds its
  // entry.
  expect(readFileSync(wrongItems, 'utf8')).toContain('w1')
})

test('switching the user restarts on the other folder, and the log tells why', async () => {
  const app = await launch({ prepare: writeYear })
  const page = await app.page()
  const made = await page.evaluate(() => window.veskoAPI!.userCreate!())
  // Besides stopping the test, this tells TypeScript that `made.user` exists from here on.
  if (!made.ok) throw new Error('the second user was refused')
  await page.evaluate((id) => window.veskoAPI!.userSetNickname!(id, '小满'), made.user.id)
  // Runs in the page and turns a refusal into its message, so that the test can look at the
  // reason.
  const change = (id: string) => window.veskoAPI!.userSwitch!(id).catch((error: Error) => error.message)
  // Whoever is told that it failed must not find himself in the other folder the next time.
  await page.evaluate(() => window.veskoAPI!.saveSettings!({ nickname: '小明' }))
  // The settings were saved just before so that there is a file to make read-only. The switch then
  // fails, and the registry must still name the first user.
  chmodSync(join(app.dataDir, 'settings.json'), 0o400)
  expect(await page.evaluate(change, made.user.id)).toContain('只读')
  expect(file(app, 'users.json')).toMatchObject({ currentUser: 'u_default' })
  // Made writable again, or the second attempt would fail like the first.
  chmodSync(join(app.dataDir, 'settings.json'), 0o600)
  await page.evaluate(() => window.veskoAPI!.patchAssignment!('a9', { title: '换人之前改的' }))
  await page.evaluate(change, made.user.id)
  // A restart shows as a second process id of the same application.
  await until('the application to start again', () => app.pids.length === 2)
  // The last change belongs to the user who is being left, so it must be in his table and not get
  // lost in the restart.
  expect(titleOf(app, 9)).toBe('换人之前改的')
  // The old page went with its process, so the new one has to be asked for.
  const next = await app.page()
  expect(await next.evaluate(() => window.veskoAPI!.userList!())).toMatchObject({
    currentUser: made.user.id,
    maxUsers: 2,
  })
  expect((await next.evaluate(() => window.veskoAPI!.getSettings!())).nickname).toBe('小满')
  expect(log(app)).toContain(`当前用户数据目录：${join(app.dataDir, 'users', made.user.id)}`)
})

test('older single-user data moves into the first user’s folder before anything else is written', async () => {
  // The first start is there only to fill a data folder, which is then turned back into the older
  // layout by hand.
  const old = await launch()
  await old.page()
  await old.quit()
  const { dataDir } = old
  // The layout of a single-user version: no registry, everything at the top.
  const { rmSync, mkdirSync } = await import('node:fs')
  rmSync(join(dataDir, 'users'), { recursive: true })
  rmSync(join(dataDir, 'users.json'))
  mkdirSync(join(dataDir, 'chat'))
  writeFileSync(join(dataDir, 'chat/session.json'), JSON.stringify(conversation('旧版本的聊天')))
  const app = await launch({ dataDir })
  const chat = await (await app.page()).evaluate(() => window.veskoAPI!.loadChatConversation!())
  expect(chat?.title).toBe('旧版本的聊天')
  // The folder must be moved and not copied: nothing of it may remain at the top.
  expect(readdirSync(dataDir)).not.toContain('chat')
})

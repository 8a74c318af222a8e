/*
 * Follows the host application from start to end as a process: a second start, a kill, the loss of
 * its browser, a relaunch and stray errors. Most tests launch their own instance, then compare its
 * exit code and the ordered notes it leaves. Instances that are to meet share a data folder, since
 * that folder decides whether two starts are the same application.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { launchHostApp, notesOf, run } from '../fixtures/host-app/drive'
import { processesOf, until } from './harness'

const root = mkdtempSync(join(tmpdir(), 'host-life-'))
afterAll(() => rmSync(root, { recursive: true, force: true }))
/**
 * Not recursive, so a name used twice throws instead of silently sharing a folder between tests.
 */
const folder = (name: string) => {
  mkdirSync(join(root, name))
  return join(root, name)
}

test('a second start reaches the first and ends; another data folder is another application', async () => {
  const dataDir = folder('shared')
  const first = await launchHostApp({ dataDir })
  await first.window()
  // Both start while the first is running: the one with the same folder must exit with 0, the one
  // with its own folder must open a window.
  const [second, other] = await Promise.all([
    launchHostApp({ dataDir, args: ['--open=作业'] }),
    launchHostApp({ dataDir: folder('other') }),
  ])
  expect(await second.exited).toBe(0)
  await until('the second start to arrive', () => notesOf(first).some(([word]) => word === 'second-instance'))
  expect(notesOf(first).at(-1)).toEqual([
    'second-instance',
    [`--user-data-dir=${dataDir}`, '--open=作业'],
    process.cwd(),
  ])
  await other.window()
  expect(await other.quit()).toBe(0)
  expect(await first.quit()).toBe(0)
})

test('a killed application leaves no process and nothing in the way of the next start', async () => {
  const dataDir = folder('killed')
  const first = await launchHostApp({ dataDir })
  const page = await first.page()
  await page.evaluate(() => localStorage.setItem('mark', 'kept'))
  // Storage reaches the disk a moment after the page has written.
  await first.quit()

  const second = await launchHostApp({ dataDir })
  await second.page()
  // SIGKILL cannot be caught, so the application gets no chance to tidy up its folder or its
  // browser.
  second.kill('SIGKILL')
  await second.exited
  // Three at once, of which one must win.
  const next = await Promise.all([1, 2, 3].map(() => launchHostApp({ dataDir })))
  const winner = await until('one of them to open its window', async () => {
    // A start that wins gives a window object, one that loses gives its exit code, a number; the
    // type tells them apart.
    const windows = await Promise.all(next.map((app) => Promise.race([app.window(), app.exited])))
    return next.find((_, i) => typeof windows[i] === 'object')
  })
  expect(await Promise.all(next.filter((app) => app !== winner).map((app) => app.exited))).toEqual([0, 0])
  expect(await (await winner.page()).evaluate(() => localStorage.getItem('mark'))).toBe('kept')
  winner.kill('SIGKILL')
  await until('all processes to end', () => processesOf(dataDir).length === 0)
})

test('the end of the browser is the end of the application', async () => {
  const app = await launchHostApp()
  const browser = (await app.page()).context().browser()!
  const session = await browser.newBrowserCDPSession()
  // The browser may die before it replies, so the answer is not awaited and its rejection is
  // swallowed.
  void session.send('Browser.crash').catch(() => undefined)
  expect(await app.exited).toBe(1)
  expect(notesOf(app).map(([word]) => word)).toEqual(['ready', 'before-quit', 'closed', 'quit'])
})

test('an application that its test has left ends with its browser, whatever it still has to say', async () => {
  const app = await launchHostApp()
  const page = await app.page()
  // The endless printing goes on after the test has let go. An uncaught exception would add its
  // code to the notes, which the exact list at the end would show.
  await run(
    page,
    'process.on("uncaughtExceptionMonitor", ({ code }) => note(code)); setInterval(() => console.log("…"), 5)',
  )
  app.abandon()
  expect(await app.exited).toBe(1)
  await until('its browser to end', () => processesOf(app.dataDir).length === 0)
  expect(notesOf(app).map(([word]) => word)).toEqual(['ready', 'closed', 'quit'])
})

test('a relaunch starts the same again once this process has ended', async () => {
  const app = await launchHostApp({ args: ['--open=1'] })
  const page = await app.page()
  // The short delay gives the call time to return to the page before the process exits.
  await run(page, 'electron.app.relaunch(); setTimeout(() => electron.app.exit(7), 50)')
  expect(await app.exited).toBe(7)
  // The same handle now leads to the relaunched process, whose notes follow those of the first:
  // hence two pids and a second "ready".
  const again = await app.page()
  expect(await run(again, 'return process.argv.slice(2)')).toEqual([
    `--user-data-dir=${app.dataDir}`,
    '--open=1',
  ])
  expect(app.pids.length).toBe(2)
  expect(notesOf(app).map(([word]) => word)).toEqual(['ready', 'closed', 'quit', 'ready'])
})

test('a forgotten rejection or an error in a callback does not end the application', async () => {
  const app = await launchHostApp()
  const page = await app.page()
  await run(
    page,
    'Promise.reject(new Error("vergessen-1")); setTimeout(() => { throw new Error("vergessen-2") })',
  )
  // The pattern also fixes the order: the rejection is printed before the error of the timer. [^]
  // matches line breaks too.
  await until('both to be printed', () => /vergessen-1[^]*vergessen-2/.test(app.output))
  expect(await run(page, 'return 1')).toBe(1)
})

test('without a browser there is one clear sentence', async () => {
  const app = await launchHostApp({ env: { PATH: '/nowhere', CHROMIUM_PATH: undefined } })
  expect(await app.exited).toBe(1)
  // A list of one element demands exactly one line of output, with no stack trace around it.
  expect(app.output.trim().split('\n')).toEqual([expect.stringContaining('没有找到 Chromium 浏览器')])
})

/*
 * Checks the border between the pages and the rest of the application: which bridge a window gets,
 * what a sandboxed frame can see, where links lead, and how errors and ended subscriptions are
 * treated. One application serves all tests, and its main page has to be usable after each of
 * them. Calls to the system are not carried out before the pupil's eyes but read from
 * `app.control.calls()`.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { launch, until, type Application } from './harness'

let app: Application
let page: Page
beforeAll(async () => {
  app = await launch()
  page = await app.page()
})

test('each window finds its own bridge and nothing else', async () => {
  // Besides the three bridges it looks for `require` and `process`, which would give a page access
  // to Node.
  const bridges = (target: Page) =>
    target.evaluate(() =>
      ['veskoAPI', 'camAPI', 'historyAPI', 'require', 'process'].filter((key) => key in window),
    )
  expect(await bridges(page)).toEqual(['veskoAPI'])
  await page.evaluate(() => window.veskoAPI!.camWinOpen!(null, { label: '测试' }))
  await page.evaluate(() => window.veskoAPI!.openHistory!('2026-12-24'))
  expect(await bridges(await app.page(({ title }) => title.startsWith('摄像头')))).toEqual(['camAPI'])
  const history = await app.page(({ title }) => title.startsWith('回看'))
  expect(await bridges(history)).toEqual(['historyAPI'])
  expect((await history.evaluate(() => window.historyAPI!.loadConversation!('2026-12-24'))).date).toBe(
    '2026-12-24',
  )
})

test('a page written by a model has no bridge in its frame', async () => {
  const found = await page.evaluate(async () => {
    const frame = document.createElement('iframe')
    // Scripts may run, but without `allow-same-origin` the frame has an origin of its own and
    // can't touch its parent's objects. A message is its way to answer.
    frame.setAttribute('sandbox', 'allow-scripts')
    frame.srcdoc = `<script>parent.postMessage(Object.getOwnPropertyNames(window)
      .filter((name) => /API$|^__|electron|ipc|send/i.test(name)), '*')</script>`
    // Listens before the frame is attached, since its script can run from that moment on.
    const answer = new Promise<string[]>((resolve) =>
      addEventListener('message', (event: MessageEvent<string[]>) => resolve(event.data), { once: true }),
    )
    document.body.append(frame)
    return answer
  })
  // The frame reports names by a loose pattern that ignores case, which ordinary properties of a
  // window may match too. Only these would be a way out.
  expect(found.filter((name) => /veskoAPI|ipc|electron|^__/.test(name))).toEqual([])
})

test('the window never leaves the application’s page, web links open in the browser', async () => {
  const before = page.url()
  await page.evaluate(() => {
    // Three tries: a web address and a data address in a new window, and a web address in place of
    // the page.
    window.open('https://example.org/open')
    window.open('data:text/html,hallo')
    location.href = 'https://example.org/leave'
  })
  const opened = await until('the links to be opened', async () => {
    const calls = (await app.control.calls()).map((call) => JSON.stringify(call))
    // The last of the three tries, so by then the other two have been made as well.
    return calls.some((call) => call.includes('/leave')) ? calls : undefined
  })
  // Only the two web addresses are handed on; the data address is opened nowhere.
  expect(opened.filter((call) => call.includes('example.org'))).toHaveLength(2)
  expect(opened.join()).not.toContain('hallo')
  expect(page.url()).toBe(before)
  // The timeout lets `evaluate` return before its page goes away, and the waiting begins before
  // the reload. Loading itself anew must still be allowed.
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => setTimeout(() => location.reload()))])
  expect(await page.evaluate(() => typeof window.veskoAPI)).toBe('object')
})

test('a subscription that has ended keeps nothing of the page alive', async () => {
  await page.evaluate(() => {
    // The callback holds `turn`, and `turn` holds the function that ends the subscription. After
    // `end` only the weak reference is left on the page, so anything that still kept the callback
    // would keep the 150,000 bytes too.
    const turn = { sound: new Uint8Array(150_000), end: () => {} }
    turn.end = window.veskoAPI!.onAsrStreamResult!(() => void turn.sound.length)
    turn.end()
    Object.assign(window, { turn: new WeakRef(turn) })
  })
  const devtools = await page.context().newCDPSession(page)
  await until('the turn to be collected', async () => {
    // Collected again at each try, as one round may come too early.
    await devtools.send('HeapProfiler.collectGarbage')
    return page.evaluate(() => !(window as unknown as { turn: WeakRef<object> }).turn.deref())
  })
})

test('a failing handler reaches the page with its sentence, and page errors reach the log', async () => {
  const failure = await page.evaluate(() =>
    window.veskoAPI!.readImage!('gibt-es-nicht.png').catch((error: Error) => error.message),
  )
  // Electron puts the name of the channel before the message of a handler that failed.
  expect(failure).toMatch(/^Error invoking remote method 'img:read': Error: /)
  await page.evaluate(() => console.error('页面里的报错'.padEnd(5000, '。')))
  const line = await until('the error in the log', () =>
    readFileSync(join(app.dataDir, 'logs/main.log'), 'utf8')
      .split('\n')
      .find((text) => text.includes('页面里的报错')),
  )
  // Of 5,000 characters less than 2,200 arrive with all that the line adds, so a long message is
  // shortened.
  expect(line.length).toBeLessThan(2200)
})

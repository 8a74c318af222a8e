// The one browser process behind all windows: started with the first window, ended after the last.
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import type { WebSocket } from 'ws'
import { getPath } from '../identity'
import { BOOT, ORIGIN } from '../pages/address'
import { FirstAddress } from '../pages/first'
import { bridgeSockets, COOKIE, secret, startServer, type PageServer } from '../pages/server'
import { isHeadless, launch, type Launched } from './launch'
import { Page } from './page'
import { countPictures } from './pictures'

type TargetInfo = { targetId: string; type: string; url: string; openerId?: string }
type Attached = { sessionId: string; targetInfo: TargetInfo; waitingForDebugger: boolean }
type Prepare = (page: Page) => Promise<unknown>
type Area = { x: number; y: number; width: number; height: number }

type Hooks = {
  debuggable: boolean
  /** The process has been started and needs nothing more from us for a while. */
  spawned: () => void
  accept: (token: string) => ((socket: WebSocket) => void) | undefined
  /** A page wants to open a window of its own. */
  wantsWindow: (opener: Page, url: string) => void
  closed: (page: Page) => void
  /** The process behind a page has ended. */
  crashed: (page: Page, reason: string, exitCode: number) => void
  /** The browser ended although nobody had asked it to. */
  lost: () => void
}

/**
 * Twelve hex digits after the prefix, so a mark fits into an address or a quoted script without
 * escaping.
 */
const newMark = () => `host-${randomBytes(6).toString('hex')}`

/**
 * Every window goes the same way: its mark is put into #expected, the browser reports a new target
 * and holds it back, #attached recognises the mark, makes the Page and lets it run. The pages stay
 * in #pages until their target is destroyed or the process ends.
 */
export class Browser {
  readonly #pages = new Map<string, Page>()
  /**
   * Windows asked for that have not appeared yet. Only the foremost is compared with a new target,
   * which is why `open` lets one window finish before it starts the next.
   */
  readonly #expected: { mark: string; take: (page: Page) => Promise<void> }[] = []
  /**
   * The window that the browser starts with. It waits here until the first call of `open` takes
   * it.
   */
  #first: Page | undefined
  #closing = false
  /** Windows are opened one after the other, each by a page that is already there. */
  #queue: Promise<unknown> = Promise.resolve()

  private constructor(
    private readonly launched: Launched,
    private readonly server: PageServer,
    private readonly hooks: Hooks,
  ) {}

  static async start(hooks: Hooks): Promise<Browser> {
    const first = new FirstAddress()
    // The server wants this callback before there is a browser to act on, so it does nothing until
    // the real one is put in below.
    let forgetPictures = () => {}
    const server = await startServer(
      hooks.accept,
      countPictures(() => forgetPictures()),
      first,
    )
    const mark = newMark()
    const launched = await launch(`${ORIGIN}${BOOT}?${mark}`, server.port, hooks.debuggable).catch(
      (error: unknown) => {
        // No Browser exists yet whose end would close the server.
        server.close()
        throw error
      },
    )
    hooks.spawned()
    void bridgeSockets()
    const browser = new Browser(launched, server, hooks)
    forgetPictures = () => browser.#forgetPictures()
    await browser.#begin(mark, first)
    return browser
  }

  /**
   * Bound, because a detached `send` would lose the connection whose private fields it uses.
   */
  get send() {
    return this.launched.connection.send.bind(this.launched.connection)
  }

  get devTools(): Promise<string> {
    return this.launched.devTools
  }

  /**
   * The expectation and the listeners must be in place before the commands go out: auto-attach can
   * report the first window at once, and an event without a listener is dropped.
   */
  async #begin(mark: string, address: FirstAddress): Promise<void> {
    const { connection, process: child } = this.launched
    const first = new Promise<void>((resolve, reject) => {
      this.#expected.push({
        mark,
        take: async (page) => {
          this.#first = page
          page.start = address.offer
          resolve()
        },
      })
      // Once the first window has been taken, these two rejections have no effect any more.
      child.once('error', reject)
      child.once('exit', () => reject(new Error('Chromium ended before it showed a window')))
    })
    child.once('exit', () => this.#ended())
    connection.on('Target.attachedToTarget', (attached: Attached) => {
      this.#attached(attached).catch(() => undefined)
    })
    connection.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => this.#destroyed(targetId))
    type Crash = { targetId: string; status: string; errorCode: number }
    connection.on('Target.targetCrashed', ({ targetId, status, errorCode }: Crash) => {
      // The page stays in #pages; only the end of its target or of the whole browser removes it.
      const page = this.#pages.get(targetId)
      if (page) this.hooks.crashed(page, status, errorCode)
    })
    // With a screen the browser asks where to save; else it would save nothing at all.
    const downloads = { behavior: isHeadless() ? 'allow' : 'default', downloadPath: getPath('downloads') }
    const cookie = { name: COOKIE, value: secret, url: ORIGIN, httpOnly: true, sameSite: 'Strict' }
    // Waits for the first window too, so `start` hands out a browser that already has a page to
    // open others from.
    await Promise.all([
      connection.send('Browser.setDownloadBehavior', downloads),
      connection.send('Storage.setCookies', { cookies: [cookie] }),
      connection.send('Target.setDiscoverTargets', { discover: true }),
      connection.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
      first,
    ])
  }

  async #attached({ sessionId, targetInfo, waitingForDebugger }: Attached): Promise<void> {
    const { connection } = this.launched
    const resume = () =>
      waitingForDebugger && connection.send('Runtime.runIfWaitingForDebugger', {}, sessionId)
    const opener = this.#pages.get(targetInfo.openerId ?? '')
    const url = opener?.opening ?? ''
    const expected = this.#expected[0]
    // The mark stands at the end of the address: after `?` in the boot address, after `#` in
    // about:blank. For a window with an opener, the address noted at the opener counts instead of
    // the target's own.
    const ours = expected && (opener ? url.endsWith(expected.mark) : targetInfo.url.endsWith(expected.mark))
    // Whatever is neither awaited nor opened by a known page is simply let go, for auto-attach
    // would otherwise leave it standing still.
    if (targetInfo.type !== 'page' || (!ours && !opener)) return void (await resume())

    if (ours) {
      this.#expected.shift()
      const page = new Page(connection, targetInfo.targetId, sessionId)
      this.#pages.set(targetInfo.targetId, page)
      // `take` runs the caller's preparation while the page is still held; resuming first would
      // let its scripts overtake it.
      await Promise.all([page.send('Page.enable'), expected.take(page)])
      await resume()
    } else if (opener) {
      this.hooks.wantsWindow(opener, url)
      // Held back by the filter, the new window can reach nothing before it is closed; the opener must go on first.
      const { targetId } = targetInfo
      // All three commands are written in this order without waiting for answers in between.
      const steps = [connection.send('Fetch.enable', {}, sessionId), resume()]
      await Promise.all([...steps, connection.send('Target.closeTarget', { targetId })])
    }
  }

  #forgetPictures(): void {
    const [page] = this.#pages.values()
    page?.send('Memory.simulatePressureNotification', { level: 'critical' }).catch(() => undefined)
  }

  /** Opens a window; `prepare` runs before its page does anything. */
  open(area: Area, prepare: Prepare): Promise<Page> {
    const opened = this.#queue.then(() => this.#open(area, prepare))
    // The queue forgets a failure, or every later window would fail with it. The caller still gets
    // the rejection through `opened`.
    this.#queue = opened.catch(() => undefined)
    return opened
  }

  async #open({ x, y, width, height }: Area, prepare: Prepare): Promise<Page> {
    // The first window exists already, so `area` has no effect on it.
    const first = this.#first
    if (first) {
      this.#first = undefined
      await prepare(first)
      return first
    }
    const [opener] = this.#pages.values()
    if (!opener) throw new Error('The browser has no window left to open another one from')
    const mark = newMark()
    const opened = new Promise<Page>((resolve, reject) => {
      // Registered before the script runs, since the target may be reported before the script's
      // answer. A failed preparation rejects `opened` but not `take`, so the page is still
      // resumed.
      this.#expected.push({ mark, take: (page) => prepare(page).then(() => resolve(page), reject) })
    })
    const features = `popup,noopener,left=${x},top=${y},width=${width},height=${height}`
    const expression = `void open('about:blank#${mark}', '_blank', '${features}')`
    // Counted as a user's gesture, so that the popup blocker lets the window through.
    await opener.send('Runtime.evaluate', { expression, userGesture: true })
    return opened
  }

  /**
   * Discovery reports targets of other kinds too; unknown ids are ignored. Removing the page
   * before the hook runs also means that `closed` is called once per page, even when #ended comes
   * by afterwards.
   */
  #destroyed(targetId: string): void {
    const page = this.#pages.get(targetId)
    if (!page) return
    this.#pages.delete(targetId)
    page.forget()
    this.hooks.closed(page)
  }

  #ended(): void {
    // `lost` comes before the `closed` calls for the remaining pages, so its receiver learns the
    // cause first.
    this.server.close()
    // On a screen it ends by itself with its last window.
    if (!this.#closing && this.#pages.size > 0) this.hooks.lost()
    for (const targetId of [...this.#pages.keys()]) this.#destroyed(targetId)
  }

  get isEmpty(): boolean {
    return this.#pages.size === 0
  }

  /** Ends the browser in order, so that it writes down what its pages stored. */
  async close(): Promise<void> {
    const { process: child, connection } = this.launched
    this.#closing = true
    // A process that has ended sends no second 'exit', and waiting for one would never finish.
    if (child.exitCode !== null || child.signalCode !== null) return
    // Listening starts before the request, so that a quick end is not missed.
    const ended = once(child, 'exit')
    connection.send('Browser.close').catch(() => undefined)
    // A browser that has not ended after three seconds is killed.
    const timer = setTimeout(() => child.kill('SIGKILL'), 3000)
    await ended
    clearTimeout(timer)
  }
}

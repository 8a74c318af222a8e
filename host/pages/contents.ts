// `webContents`: the page inside a window.
import { randomBytes } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import type { WebSocket } from 'ws'
import type { Page } from '../browser/page'
import { Bridge } from '../bridge/bridge'
import type { Link, Question } from '../bridge/link'
import type { Head } from '../bridge/wire'
import { cancellable } from '../events'
import { take, takeSync } from '../messages'
import { KEY_CHANNEL, type Click, type Key } from '../page/names'
import { bridgeSource } from '../page/source'
import { session as sessions, type Session } from '../session'
import { fromPage, isBlank } from './address'
import { watchConsole } from './console'
import type { LoadError } from './errors'
import { evaluate } from './evaluate'
import { answerHeldPage } from './held'
import { Loader } from './load'
import { grantPermissions } from './permissions'
import { printToPdf, type PdfOptions } from './print'
import { watchRequests } from './requests'

/**
 * `session` wins over `partition`. The sandbox, isolation and node flags matter only beside a
 * `preload`: the constructor then refuses any mix but its defaults.
 */
export type WebPreferences = {
  preload?: string
  sandbox?: boolean
  contextIsolation?: boolean
  nodeIntegration?: boolean
  javascript?: boolean
  partition?: string
  session?: Session
}
export type LoadFileOptions = { query?: Record<string, string>; search?: string; hash?: string }
type OpenHandler = (details: never) => { action: 'deny' | 'allow' }
type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll'

/**
 * The position in this list is the number that goes out with 'console-message': 'warning' gives 2,
 * and a level that isn't listed gives -1.
 */
const LEVELS = ['debug', 'info', 'warning', 'error']

/**
 * Shared by every instance and counted up before use, so the first window gets 1 and no number
 * comes twice in one process.
 */
let lastId = 0

export class WebContents extends EventEmitter {
  readonly id = ++lastId
  readonly session: Session
  /** Only the bridge of this window's page knows it. */
  readonly token = randomBytes(18).toString('hex')
  title = ''
  /** Where the last right-click was; a menu opens there. */
  pointer = { x: 0, y: 0 }

  /**
   * Must stay above `mainFrame`: field initializers run in order, and that one hands the loader
   * on.
   */
  readonly #loader = new Loader()
  readonly #bridge = new Bridge((link, head, value) => this.#take(link, head, value))
  /**
   * Everything that needs the browser's page waits here. `begin` resolves it, and `end` rejects it
   * if the page never came.
   */
  readonly #ready: Promise<Page>
  /**
   * The promise's executor runs at once, so this is set before the constructor returns and before
   * `begin` or `end` can be called.
   */
  #settle!: { resolve: (page: Page) => void; reject: (error: Error) => void }
  /**
   * When the latest navigation began, on the clock of `performance.now()`.
   */
  #navigationAt = 0
  #destroyed = false
  #openHandler: OpenHandler | undefined
  #devTools: string | undefined

  /**
   * One object for the whole life of the window. Its address follows the loader through getters,
   * so it need not be made anew after a navigation.
   */
  readonly mainFrame = frameOf(this.#loader, this.id)

  constructor(private readonly preferences: WebPreferences) {
    super()
    const { preload, sandbox = true, contextIsolation = true, nodeIntegration = false } = preferences
    // With a preload, `sandbox: false` alone is enough to throw; without one the same flag passes.
    if (preload && !(sandbox && contextIsolation && !nodeIntegration)) {
      throw new Error('A preload script runs in a sandbox and in a world of its own only')
    }
    this.session = preferences.session ?? sessions.fromPartition(preferences.partition ?? '')
    this.#ready = new Promise((resolve, reject) => (this.#settle = { resolve, reject }))
    // A window may end before its page came and before anyone waits for it. Without this handler
    // Node would report an unhandled rejection; those who do wait still get the error.
    this.#ready.catch(() => undefined)
    this.#reportStages()
  }

  /** Prepares the browser's page before it runs anything. */
  async attach(page: Page): Promise<void> {
    const { preload, javascript } = this.preferences
    watchConsole(page, (message) => {
      const { level, lineNumber, sourceId } = message
      const event = cancellable({ ...message, frame: this.mainFrame })
      this.emit('console-message', event, LEVELS.indexOf(level), message.message, lineNumber, sourceId)
    })
    // The calls start while this array is built, and the `Promise.all` below only waits for them
    // together. If one fails, `attach` fails.
    const steps = [
      this.#loader.watch(page),
      watchRequests(page, this.session, (url, isMainFrame) => this.#mayLeave(url, isMainFrame)),
      page.send('Runtime.enable'),
      page.send('Log.enable'),
      grantPermissions(page, this.session, this),
    ]
    // Only an explicit `false` turns scripts off; a missing preference leaves them on.
    if (javascript === false) steps.push(page.send('Emulation.setScriptExecutionDisabled', { value: true }))
    // Undefined both without a preload and with one that can't be read. In either case the page
    // gets no bridge scripts, but `attach` carries on.
    const code = preload === undefined ? undefined : this.#readPreload(preload)
    if (code !== undefined) {
      // Two scripts come back: `main` runs in the page's own world, `bridge` in a separate one.
      // Both carry over to each new document, since they are registered and not just run once.
      const { main, bridge } = bridgeSource(code, this.token)
      steps.push(
        answerHeldPage(page, this.token, (question) => this.#answer(question)),
        page.send('Page.addScriptToEvaluateOnNewDocument', { source: main }),
        page.send('Page.addScriptToEvaluateOnNewDocument', { source: bridge, worldName: 'bridge' }),
      )
    }
    await Promise.all(steps)
  }

  /** Lets everything go on that waited for the page. */
  begin(page: Page): void {
    // A promise settles once, so a second call, or one after `end`, changes nothing.
    this.#settle.resolve(page)
  }

  end(): void {
    // A second call must not emit 'destroyed' again. The flag is set before anything is emitted,
    // so listeners already see the window as destroyed. The rejection frees calls that still wait
    // for a page, and 'replaced' makes a load under way fail with ERR_ABORTED.
    if (this.#destroyed) return
    this.#destroyed = true
    this.#settle.reject(new Error('Object has been destroyed'))
    this.#loader.emit('replaced')
    this.emit('destroyed')
  }

  /**
   * A failure doesn't throw: it goes to the console and to 'preload-error', and the window opens
   * without its preload.
   */
  #readPreload(path: string): string | undefined {
    try {
      return readFileSync(path, 'utf8')
    } catch (error) {
      console.error(`Unable to load preload script: ${path}`, error)
      this.emit('preload-error', cancellable({}), path, error)
      return undefined
    }
  }

  /**
   * Turns the loader's stages into the window's public events. Both 'loaded' and 'failed' end with
   * 'did-stop-loading', which `executeJavaScript` relies on to stop waiting.
   */
  #reportStages(): void {
    const loader = this.#loader
    loader.on('started', () => {
      // Kept until the commit, because the bridge is told when the navigation began and not when
      // its document took over.
      this.#navigationAt = performance.now()
      this.emit('did-start-loading')
    })
    loader.on('committed', (url) => {
      // What the old document still sends comes from no frame of this window any more.
      this.#bridge.retire(this.#navigationAt)
      // The loader's stage brings no status with it, so 200 and 'OK' are constants here.
      this.emit('did-navigate', cancellable({}), url, 200, 'OK')
    })
    loader.on('within', (url) => this.emit('did-navigate-in-page', cancellable({}), url, true))
    loader.on('dom-ready', () => this.emit('dom-ready', cancellable({})))
    loader.on('loaded', () => {
      this.emit('did-finish-load')
      this.emit('did-stop-loading')
    })
    loader.on('painted', () => this.emit('host-painted'))
    loader.on('failed', (reason) => {
      const { errno, code, url } = reason as LoadError
      // The last argument says that it was the main frame; the loader reports failures of no
      // other.
      this.emit('did-fail-load', cancellable({}), errno, code, url, true)
      this.emit('did-stop-loading')
    })
  }

  /**
   * Blank pages and the application's own loads pass without an event. `takeWanted` uses up its
   * mark, so it is asked only for the main frame; a frame inside the page must not spend it.
   */
  #mayLeave(url: string, isMainFrame: boolean): boolean {
    if (isBlank(url) || (isMainFrame && this.#loader.takeWanted())) return true
    // Other frames are strangers here: they have no bridge and no name.
    const frame = isMainFrame ? this.mainFrame : null
    // Both events share this object. If a listener of 'will-frame-navigate' prevents it,
    // 'will-navigate' is not emitted at all, and the answer is false.
    const event = cancellable({ url, isMainFrame, isSameDocument: false, frame })
    this.emit('will-frame-navigate', event)
    if (isMainFrame && !event.defaultPrevented) this.emit('will-navigate', event, url)
    return !event.defaultPrevented
  }

  connect(document: string, socket: WebSocket): void {
    this.#bridge.connect(document, socket)
    // The page is asked to report keys only if someone listens at the moment it connects. A
    // listener added later takes effect with the next connection.
    if (this.listenerCount('before-input-event') > 0) this.tell({ kind: 'keys' }, null)
  }

  /**
   * Receives what comes over the bridge. Anything but a note is a message for the application's
   * handlers, with a list of arguments as its value. A note 'click' becomes 'context-menu'; a note
   * 'x' would become 'host-x'.
   */
  #take(link: Link, head: Head, value: unknown): void {
    if (this.#destroyed) return
    if (head.kind !== 'note') return take(this, link, head, value as unknown[])
    if (head.name !== 'click') return void this.emit(`host-${head.name}`, value)
    // Stored before the event goes out, so that a menu opened by its listener finds the new place.
    this.pointer = { x: (value as Click).x, y: (value as Click).y }
    const click = { ...(value as Click), frame: this.mainFrame, pageURL: this.getURL() }
    this.emit('context-menu', cancellable({}), click)
  }

  /**
   * The page's script stands still until this settles. For a key the answer is whether a listener
   * prevented it; for other channels it is what `takeSync` gives.
   */
  async #answer(question: Question): Promise<unknown> {
    const { link, args } = await this.#bridge.question(question)
    // Asked after the wait, since the window can end during it.
    if (this.#destroyed) return undefined
    if (question.channel !== KEY_CHANNEL) return takeSync(this, link, question.channel, args)
    const event = cancellable({})
    this.emit('before-input-event', event, args[0] as Key)
    return event.defaultPrevented
  }

  send(channel: string, ...args: unknown[]): void {
    // The arguments travel as one list, which is empty if there are none.
    this.tell({ kind: 'event', name: channel }, args)
  }

  /**
   * Throws once the window is destroyed, but quietly does nothing without a preload, as no bridge
   * script runs in such a page.
   */
  tell(head: Head, value: unknown): void {
    if (this.#destroyed) throw new TypeError('Object has been destroyed')
    if (this.preferences.preload) this.#bridge.send(head, value)
  }

  /** The page's process has ended; the window stays, and a reload brings the page back. */
  crashed(reason: string, exitCode: number): void {
    this.emit('render-process-gone', cancellable({}), { reason, exitCode })
  }

  /** Whether the page's script can be asked for a sign of life. */
  get connected(): boolean {
    return this.#bridge.connected
  }

  async loadURL(url: string): Promise<void> {
    // Calls made before the page exists simply wait here. If the window ends first, they fail with
    // 'Object has been destroyed'.
    await this.#ready
    await this.#loader.load(url)
  }

  loadFile(path: string, { query, search, hash }: LoadFileOptions = {}): Promise<void> {
    const url = pathToFileURL(path)
    // The order counts: `search` replaces the whole query, then `query` sets single keys in it.
    // With search 'a=1' and query { a: '2', b: '3' } the address ends in ?a=2&b=3.
    if (search) url.search = search
    for (const [key, value] of Object.entries(query ?? {})) url.searchParams.set(key, value)
    if (hash) url.hash = hash
    return this.loadURL(url.href)
  }

  reload(): void {
    this.#do(() => this.#loader.reload())
  }
  reloadIgnoringCache(): void {
    this.#do(() => this.#loader.reload(true))
  }

  /**
   * As arrow functions in fields, these keep their `this` even when passed on alone.
   */
  getURL = (): string => this.#loader.url
  getTitle = (): string => this.title
  isLoading = (): boolean => this.#loader.loading
  isLoadingMainFrame = (): boolean => this.#loader.loading
  isDestroyed = (): boolean => this.#destroyed

  /** The browser has the strictest policy from its start, and nobody asks for another. */
  setWebRTCIPHandlingPolicy(policy: string): void {
    if (policy !== 'disable_non_proxied_udp') console.warn(`This WebRTC policy can't be had here: ${policy}`)
  }

  /** Pages never get windows of their own here; the handler still decides what happens instead. */
  setWindowOpenHandler(handler: OpenHandler): void {
    this.#openHandler = handler
  }

  /** A page has asked for a window of its own. */
  askToOpen(url: string): void {
    // No window opens either way; a handler's 'deny' only spares the warning.
    const details = { url: fromPage(url), frameName: '', features: '', disposition: 'foreground-tab' }
    if (this.#openHandler?.(details as never).action === 'deny') return
    console.warn(`A page wanted a window of its own, which can't be had here: ${url}`)
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    const page = await this.#ready
    // Code sent during a load would run in a document about to go. The event also follows a failed
    // load, so the wait ends then too.
    if (this.#loader.loading)
      await new Promise((resolve) => this.once('did-stop-loading', () => resolve(null)))
    return evaluate(page, code, userGesture)
  }

  async printToPDF(options: PdfOptions): Promise<Buffer> {
    return printToPdf(await this.#ready, options)
  }

  /** For calls that answer nothing: a page that has gone meanwhile needs them no more. */
  #do(step: (page: Page) => Promise<unknown>): void {
    // Swallows the rejection of a window that ended early as well as a failing step, so callers
    // never learn of either.
    this.#ready.then(step).catch(() => undefined)
  }

  #edit(command: EditCommand): void {
    // Not by script: browsers refuse a script's pasting.
    this.#do((page) => page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] }))
  }
  undo = (): void => this.#edit('undo')
  redo = (): void => this.#edit('redo')
  cut = (): void => this.#edit('cut')
  copy = (): void => this.#edit('copy')
  paste = (): void => this.#edit('paste')
  delete = (): void => this.#edit('delete')
  selectAll = (): void => this.#edit('selectAll')

  openDevTools(): void {
    this.#do(async (page) => {
      type Opened = { targetId: string }
      const opened = page.sendBrowser<Opened>('Target.openDevTools', { targetId: page.targetId })
      // Set only when the browser has answered; until then `isDevToolsOpened` says false.
      this.#devTools = (await opened).targetId
    })
  }
  closeDevTools(): void {
    const targetId = this.#devTools
    // Forgotten before the closing is sent, so a second call does nothing and a toggle opens the
    // tools again.
    this.#devTools = undefined
    if (targetId) this.#do((page) => page.sendBrowser('Target.closeTarget', { targetId }))
  }
  isDevToolsOpened = (): boolean => this.#devTools !== undefined
  toggleDevTools(): void {
    if (this.#devTools) this.closeDevTools()
    else this.openDevTools()
  }
}

/** The only frame that can talk to the main process; every event of the window names this same object. */
const frameOf = (loader: Loader, processId: number) => ({
  get url(): string {
    return loader.url
  },
  get origin(): string {
    // `URL` gives 'null' as the origin of a file, hence the fixed text. Before the first commit
    // there is no address to parse, and about:blank stands in because `new URL` would throw.
    return loader.url.startsWith('file:') ? 'file://' : new URL(loader.url || 'about:blank').origin
  },
  parent: null,
  routingId: 1,
  processId,
})

// `BrowserWindow`: a window with a page in it.
import type { Page } from '../browser/page'
import { isHeadless } from '../browser/launch'
import { cancellable } from '../events'
import { watchResponse } from '../pages/alive'
import { WebContents, type LoadFileOptions, type WebPreferences } from '../pages/contents'
import type { Place } from '../page/names'
import { Placement, type PlacementOptions } from './placement'
import { isDebuggable, openPage, windowEvents, windows } from './registry'
import { Surface } from './surface'

type WindowOptions = PlacementOptions & {
  parent?: BrowserWindow
  backgroundColor?: string
  webPreferences?: WebPreferences
}

/** A page that doesn't end by itself loses its window without it. */
const UNLOAD_MS = 5000

let lastId = 0

export class BrowserWindow extends Placement {
  readonly id = ++lastId
  readonly webContents: WebContents
  readonly #parent: BrowserWindow | null
  readonly #stopWatching: () => void
  #page: Page | undefined
  #closing: NodeJS.Timeout | undefined
  #destroyed = false
  /** The page is on its way to another address, which is no closing. */
  #leaving = false

  constructor(options: WindowOptions = {}) {
    super(options)
    this.#parent = options.parent ?? null
    this.webContents = new WebContents(options.webPreferences ?? {})
    windows.add(this)
    const contents = this.webContents
    contents.once('host-painted', () => this.emit('ready-to-show'))
    contents.on('host-place', (place: Place) => void this.placed(place).catch(() => undefined))
    contents.on('host-title', (title: string) => this.#titled(title))
    contents.on('did-navigate', () => (this.#leaving = false))
    contents.on('dom-ready', () => this.#touch())
    this.#stopWatching = watchResponse(this)
    this.focus()
    this.#open(options.backgroundColor).catch((error: Error) => {
      if (!this.#destroyed) windowEvents.emit('lost', error.message)
    })
  }

  static getAllWindows = (): BrowserWindow[] => [...windows]
  static getFocusedWindow = (): BrowserWindow | null =>
    [...windows].find((window) => window.isFocused()) ?? null
  static fromId = (id: number): BrowserWindow | null =>
    [...windows].find((window) => window.id === id) ?? null
  static fromWebContents = (contents: WebContents): BrowserWindow | null =>
    [...windows].find((window) => window.webContents === contents) ?? null

  async #open(color?: string): Promise<void> {
    const page = await openPage(this.state.bounds, async (opened) => {
      this.#page = opened
      this.#watch(opened)
      await Promise.all([this.webContents.attach(opened), color && paintBackground(opened, color)])
    })
    if (this.#destroyed) return void (await closeTarget(page))
    this.webContents.begin(page)
    this.surface = new Surface(page)
    this.update()
  }

  #watch(page: Page): void {
    for (const name of ['Page.frameStartedNavigating', 'Page.frameRequestedNavigation']) {
      page.on(name, ({ frameId }: { frameId: string }) => (this.#leaving ||= frameId === page.targetId))
    }
    page.on('Page.javascriptDialogOpening', ({ type, message }: { type: string; message: string }) => {
      // Where nobody can answer a page's question, it would stand still for good; a test answers by itself.
      const unseen = isHeadless() && !isDebuggable()
      if (type !== 'beforeunload' && !unseen) return
      if (type !== 'beforeunload') console.warn(`A page asked something that nobody can see: ${message}`)
      const accept = type === 'beforeunload' && this.#mayUnload()
      page.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined)
    })
  }

  /**
   * The browser asks before it unloads a page that wants to stay. On a screen every page does, since that is the one
   * sign of a click on the window's close button; whether a page had reasons of its own can't be told there.
   */
  #mayUnload(): boolean {
    if (!isHeadless()) return this.#leaving || this.#closing !== undefined || this.#begin()
    const event = cancellable({})
    this.webContents.emit('will-prevent-unload', event)
    if (!event.defaultPrevented) this.#stay()
    return event.defaultPrevented
  }

  /** Browsers let a page that nobody has used go without asking it. */
  #touch(): void {
    if (isHeadless()) return
    this.#page?.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined)
  }

  #begin(): boolean {
    const event = cancellable({})
    this.emit('close', event)
    if (event.defaultPrevented) {
      windowEvents.emit('kept')
      return false
    }
    this.#closing = setTimeout(() => this.destroy(), UNLOAD_MS)
    return true
  }

  #stay(): void {
    clearTimeout(this.#closing)
    this.#closing = undefined
    this.#leaving = false
    windowEvents.emit('kept')
  }

  /** The page reports its title; without a veto it becomes the window's. */
  #titled(title: string): void {
    if (title === this.webContents.title) return
    this.webContents.title = title
    const event = cancellable({})
    this.emit('page-title-updated', event, title, true)
    this.webContents.emit('page-title-updated', event, title, true)
    if (!event.defaultPrevented) this.state.title = title
  }

  close(): void {
    if (this.#destroyed || this.#closing || !this.#begin()) return
    if (!this.#page) return this.destroy()
    this.#page.send('Page.close').catch(() => undefined)
  }

  destroy(): void {
    if (this.#page) void closeTarget(this.#page)
    this.gone()
  }

  /** The window has left the screen, whoever closed it. */
  gone(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    clearTimeout(this.#closing)
    this.#stopWatching()
    windows.delete(this)
    this.dropFocus()
    this.webContents.end()
    this.emit('closed')
    windowEvents.emit('closed')
  }

  shows(page: Page): boolean {
    return this.#page === page
  }
  get targetId(): string | undefined {
    return this.#page?.targetId
  }

  isDestroyed = (): boolean => this.#destroyed
  getParentWindow = (): BrowserWindow | null => this.#parent
  loadURL = (url: string): Promise<void> => this.webContents.loadURL(url)
  loadFile = (path: string, options?: LoadFileOptions): Promise<void> =>
    this.webContents.loadFile(path, options)
  reload = (): void => this.webContents.reload()
}

const closeTarget = ({ targetId, sendBrowser }: Page) =>
  sendBrowser('Target.closeTarget', { targetId }).catch(() => undefined)

/** Shown wherever the page itself paints nothing, above all before it has loaded. */
function paintBackground(page: Page, color: string): Promise<unknown> {
  const [, r = 'ff', g = 'ff', b = 'ff'] = /^#(..)(..)(..)$/.exec(color) ?? []
  const [red, green, blue] = [r, g, b].map((part) => parseInt(part, 16))
  return page.send('Emulation.setDefaultBackgroundColorOverride', {
    color: { r: red, g: green, b: blue, a: 1 },
  })
}

// Follows a window's page from address to address.
import { EventEmitter } from 'node:events'
import { statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Page } from '../browser/page'
import { fromPage, isBlank, toPage } from './address'
import { LoadError } from './errors'
import { allowFolderOf } from './server'

/**
 * `parentId` is there for frames inside the page only, `unreachableUrl` when the browser shows an
 * error page.
 */
type FrameNavigated = { frame: { parentId?: string; url: string; loaderId: string; unreachableUrl?: string } }
type Lifecycle = { frameId: string; loaderId: string; name: string }
type Stage =
  | 'started'
  | 'committed'
  /** Another place of the same document. */
  | 'within'
  | 'dom-ready'
  | 'painted'
  | 'loaded'
  | 'failed'
  /** The application wants another address before this one has loaded. */
  | 'replaced'

export class Loader extends EventEmitter<Record<Stage, unknown[]>> {
  url = ''
  loading = false
  #page: Page | undefined
  /** An address that the application itself asked for: leaving for it needs no permission. */
  #wanted = false
  /**
   * The document committed last. Nothing has been committed while this is empty.
   */
  #loaderId = ''

  watch(page: Page): Promise<unknown> {
    this.#page = page
    page.on('Page.frameStartedNavigating', ({ frameId }: { frameId: string }) => {
      // The main frame's id equals the target's id, so this leaves out the frames inside the page.
      if (frameId !== page.targetId) return
      this.loading = true
      this.emit('started')
    })
    page.on('Page.frameNavigated', ({ frame }: FrameNavigated) => this.#navigated(frame))
    page.on('Page.navigatedWithinDocument', ({ frameId, url }: { frameId: string; url: string }) => {
      if (frameId !== page.targetId || !this.#loaderId) return
      this.loading = false
      this.url = fromPage(url)
      this.emit('within', this.url)
    })
    page.on('Page.lifecycleEvent', ({ frameId, loaderId, name }: Lifecycle) => {
      // A document that was left can still report its stages; its loader id no longer matches.
      if (frameId !== page.targetId || loaderId !== this.#loaderId) return
      if (name === 'DOMContentLoaded') this.emit('dom-ready')
      if (name === 'firstPaint') this.emit('painted')
      if (name !== 'load') return
      this.loading = false
      this.emit('loaded')
    })
    // Sent after the listeners are in place, so that no stage is missed.
    return page.send('Page.setLifecycleEventsEnabled', { enabled: true })
  }

  #navigated({ parentId, url, loaderId, unreachableUrl }: FrameNavigated['frame']): void {
    if (parentId || isBlank(url)) return
    // An error page uses up the permission too, but `url` and `#loaderId` stay with the last real
    // document.
    this.#wanted = false
    if (unreachableUrl) return
    this.#loaderId = loaderId
    this.url = fromPage(url)
    this.emit('committed', this.url)
  }

  /** Whether a request for the window's address is the application's own doing; true once for each load. */
  takeWanted(): boolean {
    // Reading clears the mark, so a later navigation by the page is asked about. Before the first
    // commit everything counts as the application's own.
    const wanted = this.#wanted
    this.#wanted = false
    return wanted || !this.#loaderId
  }

  async load(url: string): Promise<void> {
    const page = this.#page
    if (!page) throw new Error('The window has no page yet')
    this.loading = true
    if (url.startsWith('file:')) {
      const path = fileURLToPath(url)
      // Thrown directly, since `#settled` isn't listening for this address yet.
      if (!statSync(path, { throwIfNoEntry: false })?.isFile()) throw this.#fail('ERR_FILE_NOT_FOUND', url)
      allowFolderOf(path)
    }
    this.#wanted = true
    // Must come before the navigation starts, or a quick load could finish unheard. It also ends
    // the previous load.
    const done = this.#settled(url)
    const start = page.start
    // Cleared before use, so only the first load can take this shortcut. If it accepts a file's
    // address, no `Page.navigate` is sent.
    page.start = undefined
    if (url.startsWith('file:') && start?.(toPage(url))) return done
    const { errorText } = await page.send<{ errorText?: string }>('Page.navigate', { url: toPage(url) })
    // 'net::ERR_FAILED' becomes 'ERR_FAILED'. The 'failed' event rejects `done`, which brings the
    // error to the caller.
    if (errorText) this.#fail(errorText.replace('net::', ''), url)
    return done
  }

  /**
   * Resolves when the browser has taken the command, not when the page has loaded.
   */
  async reload(ignoreCache = false): Promise<void> {
    this.#wanted = true
    await this.#page?.send('Page.reload', { ignoreCache })
  }

  #fail(code: string, url: string): LoadError {
    const error = new LoadError(code, url)
    this.loading = false
    this.emit('failed', error)
    return error
  }

  #settled(url: string): Promise<void> {
    // Emitted before the new listeners are added, so it rejects the older load with ERR_ABORTED
    // and not this one.
    this.emit('replaced')
    return new Promise((resolve, reject) => {
      const end = (settle: () => void) => () => {
        // Whichever stage comes first removes all four listeners. 'within' counts as success,
        // because a jump inside the document brings no 'loaded'.
        this.off('loaded', loaded).off('within', loaded).off('failed', failed).off('replaced', replaced)
        settle()
      }
      let error: unknown
      const loaded = end(resolve)
      const fail = end(() => reject(error as Error))
      const failed = (reason: unknown) => {
        error = reason
        fail()
      }
      const replaced = () => failed(new LoadError('ERR_ABORTED', url))
      this.on('loaded', loaded).on('within', loaded).on('failed', failed).on('replaced', replaced)
    })
  }
}

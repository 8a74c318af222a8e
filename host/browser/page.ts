import type { Connection, Listener, Params } from './connection'

/** One page of the browser: a window's content, seen through DevTools. */
export class Page {
  /** Addresses that this page wanted to open in windows of their own, until those windows appear. */
  readonly opening: string[] = []

  /** Shows an address in a window that still waits for its first one; false when it has stopped waiting. */
  start: ((url: string) => boolean) | undefined

  /** The window was taken off the screen before it showed anything. */
  hidden = false

  constructor(
    private readonly connection: Connection,
    readonly targetId: string,
    private readonly session: string,
    /** Title that the window carries until it loads something; finds it on the desktop. */
    readonly mark: string,
  ) {
    this.on('Page.windowOpen', ({ url }: { url: string }) => void this.opening.push(url))
  }

  send<T = Params>(method: string, params?: Params): Promise<T> {
    return this.connection.send<T>(method, params, this.session)
  }

  /** Asks the browser itself instead of the page. */
  readonly sendBrowser = <T = Params>(method: string, params?: Params): Promise<T> =>
    this.connection.send<T>(method, params)

  on(method: string, listener: (params: never) => void): void {
    this.connection.on(method, listener as Listener, this.session)
  }

  forget(): void {
    this.connection.forget(this.session)
  }
}

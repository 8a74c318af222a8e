import type { Connection, Listener, Params } from './connection'

/** One page of the browser: a window's content, seen through DevTools. */
export class Page {
  /**
   * The address that this page last wanted to open in a window of its own. That window appears before the page can
   * want another, or never: a frame may lack the right to open any.
   */
  opening = ''

  /** Shows an address in a window that still waits for its first one; false when it has stopped waiting. */
  start: ((url: string) => boolean) | undefined

  constructor(
    private readonly connection: Connection,
    readonly targetId: string,
    private readonly session: string,
  ) {
    this.on('Page.windowOpen', ({ url }: { url: string }) => void (this.opening = url))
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

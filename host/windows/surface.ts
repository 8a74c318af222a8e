// Brings a window on the screen, or its unseen counterpart, into the state that the application wants.
import type { Page } from '../browser/page'
import { isHeadless } from '../browser/launch'
import { screen, type Rectangle } from '../screen'

export type State = {
  bounds: Rectangle
  visible: boolean
  minimized: boolean
  maximized: boolean
  fullscreen: boolean
  title: string
  onTop: boolean
  skipTaskbar: boolean
}
type Found = {
  windowId: number
  bounds: { left: number; top: number; width: number; height: number; windowState?: string }
}

const find = ({ targetId, sendBrowser }: Page) =>
  sendBrowser<Found>('Browser.getWindowForTarget', { targetId })

export class Surface {
  #everShown = false
  #busy: Promise<unknown> = Promise.resolve()
  #steps = 0

  private constructor(
    private readonly page: Page,
    private readonly windowId: number,
  ) {}

  static async of(page: Page): Promise<Surface> {
    const { windowId } = await find(page)
    return new Surface(page, windowId)
  }

  /** Steps follow each other, so that the last wish always wins. */
  apply(state: State): Promise<unknown> {
    this.#steps++
    const done = this.#busy
      .then(() => this.#apply(state))
      .catch(() => undefined)
      .finally(() => this.#steps--)
    return (this.#busy = done)
  }

  /** Whether the window has reached the last wanted state. */
  get steady(): boolean {
    return this.#steps === 0
  }

  #set(bounds: Record<string, unknown>): Promise<unknown> {
    return this.page.sendBrowser('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }

  async #apply({ bounds, visible, minimized, maximized, fullscreen }: State): Promise<void> {
    this.#everShown ||= visible
    const display = screen.getPrimaryDisplay()
    const size = fullscreen ? 'fullscreen' : maximized ? 'maximized' : 'normal'
    // A window that was never shown paints all the same, so that it can tell when it is ready.
    const small = minimized || (this.#everShown && !visible)
    // Without a screen there is none to fill, and the window gets its size.
    const mode = small ? 'minimized' : isHeadless() ? 'normal' : size
    const { windowState } = (await find(this.page)).bounds
    // Some window managers leave a small window small when it is to fill the screen.
    if (windowState === 'minimized' && !small) await this.#set({ windowState: 'normal' })
    if (windowState !== mode) await this.#set({ windowState: mode })
    if (mode !== 'normal') return
    const area = { fullscreen: display.bounds, maximized: display.workArea, normal: bounds }[size]
    const { x: left, y: top, width, height } = area
    await this.#set({ left, top, width, height })
  }

  /** How the window really stands. */
  async read(): Promise<Pick<State, 'maximized' | 'minimized' | 'bounds'>> {
    const { left: x, top: y, width, height, windowState } = (await find(this.page)).bounds
    const bounds = { x, y, width, height }
    return { maximized: windowState === 'maximized', minimized: windowState === 'minimized', bounds }
  }

  async focus(): Promise<void> {
    await this.#busy
    await this.page.send('Page.bringToFront')
  }
}

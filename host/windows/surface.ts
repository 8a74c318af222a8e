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

export class Surface {
  #everShown = false
  #busy: Promise<unknown> = Promise.resolve()
  #steps = 0

  constructor(private readonly page: Page) {}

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

  #find(): Promise<Found> {
    const { targetId, sendBrowser } = this.page
    return sendBrowser<Found>('Browser.getWindowForTarget', { targetId })
  }

  async #apply({ bounds, visible, minimized, maximized, fullscreen }: State): Promise<void> {
    this.#everShown ||= visible
    const display = screen.getPrimaryDisplay()
    const size = fullscreen ? 'fullscreen' : maximized ? 'maximized' : 'normal'
    // A window that was never shown paints all the same, so that it can tell when it is ready.
    const small = minimized || (this.#everShown && !visible)
    // Without a screen there is none to fill, and the window gets its size.
    const mode = small ? 'minimized' : isHeadless() ? 'normal' : size
    const { windowId, bounds: now } = await this.#find()
    const set = (change: Partial<Found['bounds']>) =>
      this.page.sendBrowser('Browser.setWindowBounds', { windowId, bounds: change })
    // Some window managers leave a small window small when it is to fill the screen.
    if (now.windowState === 'minimized' && !small) await set({ windowState: 'normal' })
    if (now.windowState !== mode) await set({ windowState: mode })
    if (mode !== 'normal') return
    const area = { fullscreen: display.bounds, maximized: display.workArea, normal: bounds }[size]
    const { x: left, y: top, width, height } = area
    await set({ left, top, width, height })
  }

  /** How the window really stands. */
  async read(): Promise<Pick<State, 'maximized' | 'minimized' | 'bounds'>> {
    const { left: x, top: y, width, height, windowState } = (await this.#find()).bounds
    const bounds = { x, y, width, height }
    return { maximized: windowState === 'maximized', minimized: windowState === 'minimized', bounds }
  }

  async focus(): Promise<void> {
    await this.#busy
    await this.page.send('Page.bringToFront')
  }
}

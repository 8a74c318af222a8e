// Brings a window on the screen, or its unseen counterpart, into the state that the application wants.
import type { Page } from '../browser/page'
import { isHeadless } from '../browser/launch'
import { screen, type Rectangle } from '../screen'
import { DesktopWindow, frame } from './desktop'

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

export const contentOf = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: x + frame.left,
  y: y + frame.top,
  width: width - frame.left - frame.right,
  height: height - frame.top - frame.bottom,
})
export const outerOf = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: x - frame.left,
  y: y - frame.top,
  width: width + frame.left + frame.right,
  height: height + frame.top + frame.bottom,
})

export class Surface {
  #done: Partial<State> = {}
  #mapped = true
  #busy: Promise<unknown> = Promise.resolve()
  #steps = 0

  private constructor(
    private readonly page: Page,
    private readonly windowId: number,
    readonly desktop: DesktopWindow | null,
  ) {}

  static async of(page: Page, visible: boolean): Promise<Surface> {
    const { targetId, mark } = page
    const [{ windowId }, desktop] = await Promise.all([
      page.sendBrowser<Found>('Browser.getWindowForTarget', { targetId }),
      DesktopWindow.find(mark),
    ])
    const surface = new Surface(page, windowId, desktop)
    surface.#mapped = !page.hidden
    // The browser shows every new window at once.
    if (!visible) surface.#map(false)
    return surface
  }

  /** Steps follow each other, so that the last wish always wins. */
  apply(state: State): Promise<unknown> {
    const step = () => (isHeadless() ? this.#applyUnseen(state) : this.#applySeen(state))
    this.#steps++
    const done = this.#busy
      .then(step)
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

  #map(visible: boolean): void {
    if (visible === this.#mapped) return
    this.#mapped = visible
    if (visible) this.desktop?.show()
    else this.desktop?.hide()
  }

  /** A window that was never shown paints all the same, so that it can tell when it is ready. */
  async #applyUnseen({ bounds, visible, minimized, maximized, fullscreen }: State): Promise<void> {
    const everShown = visible || this.#done.visible !== undefined
    const small = minimized || (everShown && !visible)
    const area = fullscreen
      ? screen.getPrimaryDisplay().bounds
      : maximized
        ? screen.getPrimaryDisplay().workArea
        : bounds
    const { x: left, y: top, width, height } = area
    if (this.#done.minimized && !small) await this.#set({ windowState: 'normal' })
    if (!small) await this.#set({ left, top, width, height })
    if (small && !this.#done.minimized) await this.#set({ windowState: 'minimized' })
    this.#done = { minimized: small, ...(everShown ? { visible } : {}) }
  }

  async #applySeen(state: State): Promise<void> {
    const before = this.#done
    this.#done = state
    const { bounds, visible, title } = state
    const mode = state.minimized
      ? 'minimized'
      : state.fullscreen
        ? 'fullscreen'
        : state.maximized
          ? 'maximized'
          : 'normal'
    if (!visible) this.#map(false)
    const moved = JSON.stringify(bounds) !== JSON.stringify(before.bounds)
    if (moved && mode === 'normal') {
      const { width, height } = contentOf(bounds)
      await this.#set({ left: bounds.x, top: bounds.y, width, height })
    }
    if (!this.desktop && !visible) return void (await this.#set({ windowState: 'minimized' }))
    // A hidden window has no manager that could enlarge it.
    if (visible) {
      this.#map(true)
      const now = await this.page.sendBrowser<Found>('Browser.getWindowForTarget', {
        targetId: this.page.targetId,
      })
      if (now.bounds.windowState !== mode) await this.#set({ windowState: mode })
      if (state.onTop !== (before.onTop ?? false)) await this.desktop?.setState('ABOVE', state.onTop)
      if (state.skipTaskbar) await this.desktop?.setState('SKIP_TASKBAR', true)
    }
    await this.desktop?.setTitle(title)
  }

  /** How the window really stands. */
  async read(): Promise<Pick<State, 'maximized' | 'minimized' | 'bounds'>> {
    const { targetId } = this.page
    const { bounds } = await this.page.sendBrowser<Found>('Browser.getWindowForTarget', { targetId })
    const { left: x, top: y, width, height, windowState } = bounds
    // The browser counts the place with the frame and the size without it.
    const outer = outerOf({ x: x + frame.left, y: y + frame.top, width, height })
    return { maximized: windowState === 'maximized', minimized: windowState === 'minimized', bounds: outer }
  }

  async focus(): Promise<void> {
    await this.#busy
    await this.page.send('Page.bringToFront')
    await this.desktop?.activate()
  }
}

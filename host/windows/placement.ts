// Where and how a window stands: the part of `BrowserWindow` that has nothing to do with its page.
import { EventEmitter } from 'node:events'
import type { Place } from '../page/names'
import { isHeadless } from '../browser/launch'
import { screen, setDisplay, type Rectangle } from '../screen'
import type { State, Surface } from './surface'

export type PlacementOptions = Partial<Rectangle> & {
  minWidth?: number
  minHeight?: number
  title?: string
  show?: boolean
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  fullscreen?: boolean
}

/** The window that has the focus. */
const front: { window: Placement | null } = { window: null }

/**
 * Holds the state that the application wants and answers every getter from it at once, while the
 * surface brings the screen after it. Until a subclass sets `surface`, changes only gather in the
 * state; the subclass then calls update to apply them.
 */
export class Placement extends EventEmitter {
  protected readonly state: State
  protected surface: Surface | undefined
  #minimum: [number, number]
  #changed = false

  constructor(options: PlacementOptions) {
    super()
    const { width = 800, height = 600 } = options
    const { workArea } = screen.getPrimaryDisplay()
    this.#minimum = [options.minWidth ?? 0, options.minHeight ?? 0]
    // A missing x or y centres the window on that axis. In a work area of 1440 by 900 at 0, 0, the
    // default 800 by 600 lands at 320, 150. A width of 1600 would give -80, which is raised to the
    // left edge, 0.
    const bounds = {
      x: options.x ?? Math.max(workArea.x, Math.round(workArea.x + (workArea.width - width) / 2)),
      y: options.y ?? Math.max(workArea.y, Math.round(workArea.y + (workArea.height - height) / 2)),
      width,
      height,
    }
    this.state = {
      bounds,
      visible: options.show ?? true,
      minimized: false,
      maximized: false,
      fullscreen: options.fullscreen ?? false,
      title: options.title ?? '',
      onTop: options.alwaysOnTop ?? false,
      skipTaskbar: options.skipTaskbar ?? false,
    }
  }

  /** Steps taken together reach the screen together, so that no half-way state flashes up. */
  protected update(): void {
    // The first change of a turn queues the microtask and later ones join it: setSize and then
    // setPosition lead to one apply, with both in it. The copy handed over is shallow, so `bounds`
    // must be replaced and never changed in place.
    if (this.#changed) return
    this.#changed = true
    queueMicrotask(() => {
      this.#changed = false
      void this.surface?.apply({ ...this.state })
    })
  }

  /**
   * The state changes before the events go out, so listeners already read the new values. The
   * screen follows later.
   */
  protected put(change: Partial<State>, ...events: string[]): void {
    Object.assign(this.state, change)
    this.update()
    for (const event of events) this.emit(event)
  }

  /** The page reports that its window or the focus has changed, by the user's doing or by ours. */
  protected async placed({ x, y, room, focused }: Place): Promise<void> {
    const { surface, state } = this
    if (isHeadless() || !surface) return
    // Given alone, the room serves as both the display's bounds and its work area.
    setDisplay(room)
    if (focused) this.#takeFocus()
    else this.dropFocus()
    // What the page sends next may depend on where its window is, so the place is taken over at once.
    const before = state.bounds
    // Only the position is taken here; the size waits for the read below. `before` keeps the old
    // bounds, so that a move is still noticed after this line.
    if (surface.steady && this.isNormal()) state.bounds = { ...before, x, y }
    // The application may change the window during this wait, which is why `steady` is asked again
    // afterwards.
    const now = await surface.read()
    // While our own changes are under way, the state is what they lead to.
    if (!surface.steady || !state.visible) return
    const events: string[] = []
    const { minimized, bounds } = now
    // The browser has one word for both, and a minimised window comes back as it was.
    const maximized = minimized ? state.maximized : now.maximized
    // When the user minimises a maximised window, `maximized` stays true, so only 'minimize' is
    // told.
    if (maximized !== state.maximized) events.push(maximized ? 'maximize' : 'unmaximize')
    if (minimized !== state.minimized) events.push(minimized ? 'minimize' : 'restore')
    Object.assign(state, { maximized, minimized })
    // Judged by the values just stored. In any other state the bounds are left alone, since they
    // are what the window returns to.
    if (this.isNormal()) {
      if (bounds.x !== before.x || bounds.y !== before.y) events.push('move')
      if (bounds.width !== before.width || bounds.height !== before.height) events.push('resize')
      state.bounds = bounds
      // An empty change keeps the place, raises the size to the minimum and adds no events of its
      // own.
      if (bounds.width < this.#minimum[0] || bounds.height < this.#minimum[1]) this.setBounds({})
    }
    for (const event of events) this.emit(event)
  }

  /**
   * The former window tells its blur before this one tells its focus, and at that moment no window
   * has the focus.
   */
  #takeFocus(): void {
    if (front.window === this) return
    front.window?.dropFocus()
    front.window = this
    this.emit('focus')
  }
  /**
   * Does nothing unless this window has the focus, so callers needn't check and no blur is told
   * twice.
   */
  protected dropFocus(): void {
    if (front.window !== this) return
    front.window = null
    this.emit('blur')
  }

  /**
   * The order matters, because focus ignores a hidden window. A minimised one becomes visible in
   * the state but stays minimised and gets no focus.
   */
  show(): void {
    this.showInactive()
    this.focus()
  }
  showInactive(): void {
    // The event is told only on a real change, but the state is applied in either case.
    this.put({ visible: true }, ...(this.state.visible ? [] : ['show']))
  }
  /** Its user may have fetched it from the taskbar meanwhile, so a hidden one is hidden again. */
  hide(): void {
    this.put({ visible: false }, ...(this.state.visible ? ['hide'] : []))
    this.dropFocus()
  }
  focus(): void {
    if (!this.state.visible || this.state.minimized) return
    // The focus counts as taken at once, whether or not the browser manages to bring the page to
    // the front.
    this.#takeFocus()
    this.surface?.focus().catch(() => undefined)
  }
  blur(): void {
    this.dropFocus()
  }
  minimize(): void {
    if (!this.state.minimized) this.put({ minimized: true }, 'minimize')
    this.dropFocus()
  }
  /**
   * Undoes one step at a time: a window minimised while maximised comes back maximised, and a
   * second call makes it normal.
   */
  restore(): void {
    if (this.state.minimized) this.put({ minimized: false }, 'restore')
    else this.unmaximize()
  }
  maximize(): void {
    if (!this.state.maximized) this.put({ maximized: true }, 'maximize')
  }
  unmaximize(): void {
    if (this.state.maximized) this.put({ maximized: false }, 'unmaximize')
  }
  setFullScreen(fullscreen: boolean): void {
    if (fullscreen === this.state.fullscreen) return
    this.put({ fullscreen }, fullscreen ? 'enter-full-screen' : 'leave-full-screen')
  }

  isVisible = (): boolean => this.state.visible && !this.state.minimized
  isFocused = (): boolean => front.window === this
  isMinimized = (): boolean => this.state.minimized
  isMaximized = (): boolean => this.state.maximized
  isFullScreen = (): boolean => this.state.fullscreen
  isNormal = (): boolean => !this.state.minimized && !this.state.maximized && !this.state.fullscreen

  getNormalBounds = (): Rectangle => ({ ...this.state.bounds })
  /**
   * Full screen goes before maximised, the same order in which Surface chooses the area. The
   * state's own bounds are copied, so a caller can't change them.
   */
  getBounds(): Rectangle {
    const { bounds, workArea } = screen.getPrimaryDisplay()
    if (this.state.fullscreen) return bounds
    return this.state.maximized ? workArea : { ...this.state.bounds }
  }
  getContentBounds = (): Rectangle => this.getBounds()
  getSize(): [number, number] {
    const { width, height } = this.getBounds()
    return [width, height]
  }
  getPosition(): [number, number] {
    const { x, y } = this.getBounds()
    return [x, y]
  }
  getMinimumSize = (): [number, number] => [...this.#minimum]

  /**
   * Sides that are left out keep their values, and the size never falls below the minimum: with a
   * minimum of 400 by 300, a wish for 200 by 500 gives 400 by 500. The window also stops being
   * maximised, since a maximised one fills the work area whatever its bounds say.
   */
  setBounds(change: Partial<Rectangle>): void {
    const { x, y, width, height } = { ...this.state.bounds, ...change }
    const [minWidth, minHeight] = this.#minimum
    const bounds = { x, y, width: Math.max(width, minWidth), height: Math.max(height, minHeight) }
    this.put(
      { bounds, maximized: false },
      ...('x' in change ? ['move'] : []),
      ...('width' in change ? ['resize'] : []),
    )
  }
  setContentBounds(bounds: Rectangle): void {
    this.setBounds(bounds)
  }
  setSize(width: number, height: number): void {
    this.setBounds({ width, height })
  }
  setPosition(x: number, y: number): void {
    this.setBounds({ x, y })
  }
  /**
   * Leaves the present size as it is; the new minimum counts from the next setBounds, or the next
   * time the page's report is taken over for a normal window.
   */
  setMinimumSize(width: number, height: number): void {
    this.#minimum = [width, height]
  }
  center(): void {
    const { workArea } = screen.getPrimaryDisplay()
    // The normal size counts here, even while the window is maximised, because setPosition ends
    // that state.
    const { width, height } = this.state.bounds
    const x = Math.round(workArea.x + (workArea.width - width) / 2)
    this.setPosition(x, Math.round(workArea.y + (workArea.height - height) / 2))
  }

  setTitle(title: string): void {
    this.state.title = title
  }
  getTitle = (): string => this.state.title
  setAlwaysOnTop(onTop: boolean): void {
    this.state.onTop = onTop
  }
  isAlwaysOnTop = (): boolean => this.state.onTop
  setSkipTaskbar(skipTaskbar: boolean): void {
    this.state.skipTaskbar = skipTaskbar
  }

  /** How the window stands, for tests. */
  get facts(): State {
    // Gives the bounds that the window has in its present state, where the state itself holds the
    // normal ones.
    return { ...this.state, bounds: this.getBounds() }
  }
}

// A window as the desktop sees it, where there is one.
import { setTimeout as wait } from 'node:timers/promises'
import { isHeadless } from '../browser/launch'
import { words, X11 } from './x11'

export type Frame = { left: number; right: number; top: number; bottom: number }

let display: Promise<X11 | null> | undefined

const open = (): Promise<X11 | null> =>
  (display ??=
    isHeadless() || process.platform !== 'linux' ? Promise.resolve(null) : X11.open().catch(() => null))

/** Window managers put windows into frames of their own, so the search goes a few levels deep. */
async function search(x: X11, window: number, mark: string, depth: number): Promise<number | undefined> {
  const children = await x.children(window)
  const names = await Promise.all(children.map((child) => x.property(child, '_NET_WM_NAME')))
  const at = names.findIndex((name) => name.includes(mark))
  if (at >= 0) return children[at]
  if (depth === 0) return undefined
  const deeper = await Promise.all(children.map((child) => search(x, child, mark, depth - 1)))
  return deeper.find((found) => found !== undefined)
}

export class DesktopWindow {
  private constructor(
    private readonly x: X11,
    private readonly id: number,
  ) {}

  /** Finds the window whose title holds `mark`; null without a desktop that can be asked. */
  static async find(mark: string): Promise<DesktopWindow | null> {
    const x = await open()
    for (let tries = 0; x && tries < 100; tries++) {
      const id = await search(x, x.root, mark, 2)
      if (id !== undefined) return new DesktopWindow(x, id)
      await wait(10)
    }
    return null
  }

  show(): void {
    this.x.map(this.id)
  }

  /** Off the screen and the taskbar, while its page goes on painting. */
  hide(): void {
    this.x.unmap(this.id)
  }

  async setTitle(title: string): Promise<void> {
    const text = Buffer.from(title)
    await this.x.setProperty(this.id, '_NET_WM_NAME', 'UTF8_STRING', text, 8)
    await this.x.setProperty(this.id, 'WM_NAME', 'UTF8_STRING', text, 8)
  }

  async setParent(parent: DesktopWindow): Promise<void> {
    await this.x.setProperty(this.id, 'WM_TRANSIENT_FOR', 'WINDOW', words(parent.id), 32)
  }

  /** Only a shown window has a manager that listens. */
  async setState(name: 'ABOVE' | 'SKIP_TASKBAR', on: boolean): Promise<void> {
    await this.x.tellManager(
      this.id,
      '_NET_WM_STATE',
      on ? 1 : 0,
      await this.x.atom(`_NET_WM_STATE_${name}`),
      0,
      1,
    )
  }

  async activate(): Promise<void> {
    await this.x.tellManager(this.id, '_NET_ACTIVE_WINDOW', 1, 0, 0)
  }

  /** Width of the frame that the window manager adds on each side. */
  async frame(): Promise<Frame> {
    const data = await this.x.property(this.id, '_NET_FRAME_EXTENTS')
    const side = (at: number) => (data.length >= 16 ? data.readUInt32LE(at * 4) : 0)
    return { left: side(0), right: side(1), top: side(2), bottom: side(3) }
  }
}

// A window as the desktop sees it, where there is one.
import { setTimeout as wait } from 'node:timers/promises'
import { isHeadless } from '../browser/launch'
import { setDisplay } from '../screen'
import { words, X11 } from './x11'

type Frame = { left: number; right: number; top: number; bottom: number }

/** Width of the frame that the window manager adds to each window; known once one was on the screen. */
export const frame: Frame = { left: 0, right: 0, top: 0, bottom: 0 }

/** The display's size, and what panels leave of it. */
async function learnDisplay(x: X11): Promise<void> {
  const [size, area] = await Promise.all(
    ['_NET_DESKTOP_GEOMETRY', '_NET_WORKAREA'].map((name) => x.property(x.root, name)),
  )
  const rectangle = ([x = 0, y = 0, width = 0, height = 0]: number[]) => ({ x, y, width, height })
  const numbers = (data: Buffer) => Array.from({ length: data.length / 4 }, (_, i) => data.readInt32LE(i * 4))
  if (size?.length)
    setDisplay(rectangle([0, 0, ...numbers(size)]), area?.length ? rectangle(numbers(area)) : undefined)
}

async function learnFrame(x: X11, id: number): Promise<void> {
  const data = await x.property(id, '_NET_FRAME_EXTENTS')
  if (data.length < 16) return
  const [left, right, top, bottom] = [0, 4, 8, 12].map((at) => data.readUInt32LE(at))
  Object.assign(frame, { left, right, top, bottom })
}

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

  /** Takes the browser's first window off the screen the moment it appears there; it has nothing to show yet. */
  static async hideFirst(pid: number): Promise<boolean> {
    const x = await open()
    for (let tries = 0; x && tries < 400; tries++) {
      const list = await x.property(x.root, '_NET_CLIENT_LIST')
      for (let at = 0; at < list.length; at += 4) {
        const id = list.readUInt32LE(at)
        const owner = await x.property(id, '_NET_WM_PID')
        if (owner.length >= 4 && owner.readUInt32LE(0) === pid) {
          await Promise.all([learnFrame(x, id), learnDisplay(x)])
          x.unmap(id)
          return true
        }
      }
      await wait(5)
    }
    return false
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
}

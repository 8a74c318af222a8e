/*
 * Opens, reuses, feeds and closes one small camera window, whose reference is shared by the
 * functions here. A new window gets its size from the anchor, is registered, then moved into place
 * before its page is loaded. Frames and state texts go to whichever window is current, and the
 * boolean that comes back lets the sender learn whether to go on.
 */
import { BrowserWindow, screen } from 'electron'
import type { CamWinOptions, PageRect, WindowReply } from '../../common/records/shell'
import { logLine } from '../base/log'
import { claimWindow, present, sendTo } from '../base/windows'
import { cameraSize, keepInside, MIN_W, wantedPlace } from './cameraPlace'
import { pagePreferences } from './page'
import { openPage } from './secondary'

let current: BrowserWindow | null = null

export const hasCamWindow = (): boolean => present(current) !== null

const camTitle = (label?: string): string => `摄像头 · ${label || '边做边问'}`

/** Shows the camera picture of the pupil at work in a small window over `anchor`; at most one is open. */
export function openCamWindow(
  anchor?: PageRect | null,
  asking?: BrowserWindow | null,
  options?: CamWinOptions | null,
): WindowReply {
  const label = options?.label ?? ''
  const onTop = options?.onTop === true
  const title = camTitle(label)

  const open = present(current)
  // An open window keeps its place and size: the anchor and the asking window count only for a new
  // one, while title and onTop are applied again.
  if (open) {
    if (open.isMinimized()) open.restore()
    open.setTitle(title)
    open.setAlwaysOnTop(onTop)
    open.show()
    open.focus()
    logLine('camwin', `复用已开着的摄像头小窗 onTop=${onTop}`)
    return { ok: true, reused: true }
  }

  const parent = present(asking)
  const size = cameraSize(anchor)
  const window = new BrowserWindow({
    ...size,
    minWidth: MIN_W - 40,
    minHeight: 150,
    modal: false,
    ...(parent ? { parent } : {}),
    resizable: true,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    autoHideMenuBar: true,
    skipTaskbar: true,
    alwaysOnTop: onTop,
    title,
    webPreferences: pagePreferences('camera'),
  })
  current = window
  claimWindow(window, 'camera')
  window.on('closed', () => {
    // The event of an old window can arrive after a new one has been opened. Without the
    // comparison it would drop the reference to the new window.
    if (current === window) current = null
  })
  place(window, size, anchor, parent)
  openPage(window, { camwin: '1', label }, { tag: 'camwin', name: '摄像头小窗' })
  const at = anchor ? `${anchor.x},${anchor.y},${anchor.w}x${anchor.h}` : '(无锚点)'
  logLine('camwin', `打开摄像头小窗 ${size.width}x${size.height} title=${title} onTop=${onTop} rect=${at}`)
  return { ok: true }
}

function place(
  window: BrowserWindow,
  size: { width: number; height: number },
  anchor?: PageRect | null,
  parent?: BrowserWindow | null,
): void {
  const bounds = parent && { outer: parent.getBounds(), content: parent.getContentBounds() }
  const wanted = { ...wantedPlace(anchor, bounds), ...size }
  // Page coordinates can be fractions, while the display lookup and setPosition work in whole
  // pixels.
  const whole = { ...wanted, x: Math.round(wanted.x), y: Math.round(wanted.y) }
  // The display that overlaps the wanted rectangle most sets the limits, so a window wanted on a
  // second screen stays there.
  const { x, y } = keepInside(whole, screen.getDisplayMatching(whole).workArea)
  window.setPosition(x, y)
}

export function closeCamWindow(): boolean {
  const window = present(current)
  // Cleared before closing, so that an opening right afterwards makes a new window and doesn't
  // take up the one that is going away.
  current = null
  window?.close()
  return window !== null
}

/** False tells the page to stop sending: the pupil has closed the window. */
export const pushCamFrame = (dataUrl: string): boolean => sendTo(current, 'cam:frame', dataUrl)

export const pushCamState = (text: string): boolean => sendTo(current, 'cam:state', text)

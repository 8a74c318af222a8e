/*
 * Checks that all three kinds of binding serve only the top frame of the window whose bridge has
 * the channel. The mocked `ipcMain` collects the listeners in `bound`, and each row calls them
 * with a made-up event.
 */
import { expect, test, vi } from 'vitest'
import { claimWindow } from '../base/windows'
import { answer, handle, listen } from './handle'

/** What Electron calls when a page asks. */
const bound = vi.hoisted(() => new Map<string, (event: unknown) => unknown>())
vi.mock('electron', () => {
  const bind = (channel: string, listener: (event: unknown) => unknown) => void bound.set(channel, listener)
  return { ipcMain: { handle: bind, on: bind }, BrowserWindow: { fromWebContents: () => null } }
})

/**
 * All three share one main frame, so only the claimed role can tell them apart.
 */
const top = {}
const [main, camera, stranger] = [{ mainFrame: top }, { mainFrame: top }, { mainFrame: top }]
claimWindow({ webContents: main } as never, 'main')
claimWindow({ webContents: camera } as never, 'camera')

test.each([
  ['the page of its window', main, top, 3],
  ['a page in a frame of it', main, {}, 0],
  ['a page that has been left', main, null, 0],
  ['another of our windows', camera, top, 0],
  ['a window that isn’t ours', stranger, top, 0],
])('whether %s is served', (_, sender, senderFrame, served) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const told = vi.fn()
  // Binding again replaces the listeners of the row before, so `told` counts this row alone.
  handle('user:list', told)
  listen('kws:feed', told)
  answer('conv:save-sync', told)
  for (const ask of bound.values()) {
    try {
      ask({ sender, senderFrame })
    } catch (error) {
      // Only the `handle` binding throws when refused; the other two return quietly.
      expect(String(error)).toContain('不是从应用自己的页面发出的')
    }
  }
  expect(told).toHaveBeenCalledTimes(served)
})

/*
 * Connects the page's requests about the history and camera windows to the functions that own
 * those windows. Requests made through handle pass a result back; history:close is only listened
 * to, and its result is dropped.
 */
import { logLine } from '../base/log'
import { handle, listen } from '../ipc/handle'
import { closeCamWindow, openCamWindow, pushCamFrame, pushCamState } from './camera'
import { closeHistoryWindow, openHistoryWindow } from './history'

export function registerWindowChannels(): void {
  handle('history:open', (_from, date) => {
    const reply = openHistoryWindow(date)
    if (!reply.ok) logLine('history', `history:open 失败 date=${date}：${reply.message ?? '未知'}`)
    return reply
  })
  listen('history:close', (from) => void closeHistoryWindow(from.window))

  // The window that asks is passed on as parent of the camera window.
  handle('cam:open', (from, rect, options) => openCamWindow(rect, from.window, options))
  handle('cam:close', () => closeCamWindow())
  handle('cam:frame', (_from, dataUrl) => pushCamFrame(dataUrl))
  handle('cam:state', (_from, text) => pushCamState(text))
}

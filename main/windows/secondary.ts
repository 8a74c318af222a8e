import type { BrowserWindow } from 'electron'
import { errorText, logLine } from '../base/log'
import { attachContextMenu } from './contextMenu'
import { keepToOwnPage } from './ownPage'
import { loadPage, rootLength } from './page'

/** Loads the page into a window beside the main one and gives it what all such windows share. */
export function openPage(
  window: BrowserWindow,
  query: Record<string, string>,
  { tag, name }: { tag: string; name: string },
): void {
  // The page's own title would replace the one that says what this window is.
  window.on('page-title-updated', (event) => event.preventDefault())
  window.on('closed', () => logLine(tag, `${name}已关闭`))
  attachContextMenu(window)
  keepToOwnPage(window)

  const page = window.webContents
  page.on('did-finish-load', () => {
    rootLength(window).then(
      (length) => logLine(tag, `${name}已加载 #root=${length}${length > 0 ? '' : ' （⚠️ 未挂载）'}`),
      () => undefined,
    )
  })
  page.on('render-process-gone', (_event, { reason }) => {
    logLine(tag, `${name}渲染进程退出 reason=${reason}`)
  })
  loadPage(window, query).catch((error: unknown) => logLine(tag, `${name}加载失败 ${errorText(error)}`))
}

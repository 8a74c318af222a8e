import { shell, type BrowserWindow } from 'electron'
import { errorText, logLine } from '../base/log'

/** A page from elsewhere would find our bridge in the window, so every web link opens in the browser. */
export function keepToOwnPage({ webContents }: BrowserWindow): void {
  // No policy of a page forbids a frame to call another computer directly.
  webContents.setWebRTCIPHandlingPolicy('disable_non_proxied_udp')
  webContents.setWindowOpenHandler(({ url }) => {
    openInBrowser(url)
    return { action: 'deny' }
  })
  webContents.on('will-navigate', (event) => {
    if (isSamePage(event.url, webContents.getURL())) return
    event.preventDefault()
    openInBrowser(event.url)
  })
  // A frame shows what a model wrote. Whatever it goes to would learn what stands in the address, and would then
  // sit in our page without our policy. The browser would carry the address out just the same.
  webContents.on('will-frame-navigate', (event) => {
    if (!event.isMainFrame && !event.url.startsWith('about:')) event.preventDefault()
  })
}

function openInBrowser(url: string): void {
  if (!/^https?:\/\//i.test(url)) return
  shell.openExternal(url).catch((error: unknown) => logLine('app', `打不开链接 ${url}：${errorText(error)}`))
}

/** A reload stays allowed: it leads to the address that the window already shows. */
function isSamePage(url: string, current: string): boolean {
  const [to, from] = [new URL(url), new URL(current)]
  return to.protocol === from.protocol && to.host === from.host && to.pathname === from.pathname
}

// Decides on the requests of one window's page: those of the application's own schemes, those that its session
// filters, and the page's leaving for another address.
import type { Page } from '../browser/page'
import { schemes } from '../schemes'
import type { Session } from '../session'
import { fromPage, ORIGIN } from './address'
import { schemeAddress } from './server'

type Paused = {
  requestId: string
  frameId: string
  resourceType: string
  redirectedRequestId?: string
  request: { url: string; method: string; headers: Record<string, string> }
}

const TYPES: Record<string, string> = {
  Stylesheet: 'stylesheet',
  Image: 'image',
  Media: 'media',
  Font: 'font',
  Script: 'script',
  XHR: 'xhr',
  Fetch: 'xhr',
  WebSocket: 'webSocket',
}

let lastId = 0

/** `mayLeave` is asked when the page itself wants its window, or a frame in it, to show another address. */
export function watchRequests(
  page: Page,
  session: Session,
  mayLeave: (url: string, isMainFrame: boolean) => boolean,
): Promise<unknown> {
  const own = new Set(schemes())
  const patterns = session.filters
    ? [{ urlPattern: '*' }]
    : [
        { urlPattern: '*', resourceType: 'Document' },
        ...[...own].map((scheme) => ({ urlPattern: `${scheme}:*` })),
      ]

  async function decide({
    requestId,
    frameId,
    resourceType,
    redirectedRequestId,
    request,
  }: Paused): Promise<void> {
    const { url, method, headers } = request
    // The browser's own wish, which the application would not hear of in Electron.
    if (url === `${ORIGIN}/favicon.ico`) return void (await page.send('Fetch.continueRequest', { requestId }))
    const top = resourceType === 'Document' && frameId === page.targetId
    const fail = (errorReason: string) => page.send('Fetch.failRequest', { requestId, errorReason })
    const details = {
      id: ++lastId,
      url: fromPage(url),
      method,
      resourceType:
        resourceType === 'Document' ? (top ? 'mainFrame' : 'subFrame') : (TYPES[resourceType] ?? 'other'),
      referrer: headers.Referer ?? '',
      timestamp: Date.now(),
    }
    // First: a refused leaving keeps the page, while a blocked request shows an error in its place.
    if (resourceType === 'Document' && !redirectedRequestId && !mayLeave(details.url, top))
      return void (await fail('Aborted'))
    if (session.filters && (await session.blocks(details))) return void (await fail('BlockedByClient'))
    if (own.has(url.slice(0, url.indexOf(':')))) {
      const responseHeaders = [
        { name: 'location', value: schemeAddress(url) },
        { name: 'cache-control', value: 'no-store' },
      ]
      await page.send('Fetch.fulfillRequest', { requestId, responseCode: 302, responseHeaders })
      return
    }
    await page.send('Fetch.continueRequest', { requestId })
  }

  // A request whose page has gone meanwhile needs no decision.
  page.on('Fetch.requestPaused', (paused: Paused) => void decide(paused).catch(() => undefined))
  return page.send('Fetch.enable', { patterns })
}

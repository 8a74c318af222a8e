import { logLine } from '../base/log'

/** The service sends its callers on to somebody else. The message is for the page. */
export class Redirected extends Error {
  override message = '服务要把内容转给另一个网址，为了安全没有发过去。请换一个网络试试，或检查服务地址'
}

/** A network that wants its guests to log in answers every address with its own page. */
export class WrongPage extends Error {
  override message = '网络没有连到服务，打开的是别的网页。请先在浏览器里登录这个网络，或换一个网络'
}

/** Whether a login page came in the place of what was asked for. */
export const isWebPage = ({ headers }: Response): boolean =>
  /^\s*text\/html/i.test(headers.get('content-type') ?? '')

/** Ends a request whose answer nobody reads. */
export const dismiss = ({ body }: Response): void => void body?.cancel().catch(() => undefined)

/**
 * Calls a service that is trusted with a key, a photo or a conversation. A redirect would hand them to whatever server
 * it names, so it fails the call. A web page in the place of an answer does the same.
 */
export async function fetchHere(url: string, init: RequestInit): Promise<Response> {
  const response = await fetch(url, { ...init, redirect: 'manual' })
  const target = response.status >= 300 && response.status < 400 && response.headers.get('location')
  if (!target) {
    if (!(response.ok && isWebPage(response)) && response.status !== 511) return response
    dismiss(response)
    throw new WrongPage()
  }
  dismiss(response)
  // Only the hosts: the rest of such addresses may hold a key.
  const to = URL.canParse(target, url) ? new URL(target, url).host : '?'
  logLine('services', `没有跟随转向：${new URL(url).host} → ${to}`)
  throw new Redirected()
}

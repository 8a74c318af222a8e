import { logLine } from '../base/log'

/** The service sends its callers on to somebody else. The message is for the page. */
export class Redirected extends Error {
  override message = '服务要把内容转给另一个网址，为了安全没有发过去。请换一个网络试试，或检查服务地址'
}

/**
 * Calls a service that is trusted with a key, a photo or a conversation. A redirect would hand them to whatever server
 * it names, so it fails the call.
 */
export async function fetchHere(url: string, init: RequestInit): Promise<Response> {
  const response = await fetch(url, { ...init, redirect: 'manual' })
  const target = response.status >= 300 && response.status < 400 && response.headers.get('location')
  if (!target) return response
  void response.body?.cancel().catch(() => undefined)
  // Only the hosts: the rest of such addresses may hold a key.
  const to = URL.canParse(target, url) ? new URL(target, url).host : '?'
  logLine('services', `没有跟随转向：${new URL(url).host} → ${to}`)
  throw new Redirected()
}

// Address schemes of the application's own, such as `photo://name`. The browser asks for them through DevTools and is
// sent on to the loopback server, which calls the handler: bytes never pass through the DevTools pipe.
import type { IncomingMessage, ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import type { ReadableStream as NodeStream } from 'node:stream/web'

type Handler = (request: Request) => Response | Promise<Response>
type Scheme = { scheme: string; privileges?: { standard?: boolean; supportFetchAPI?: boolean } }

const handlers = new Map<string, Handler>()
const privileged = new Map<string, Scheme['privileges']>()

export const protocol = {
  registerSchemesAsPrivileged(schemes: Scheme[]): void {
    for (const { scheme, privileges } of schemes) privileged.set(scheme, privileges)
  },
  handle(scheme: string, handler: Handler): void {
    if (handlers.has(scheme)) throw new Error(`The scheme has been registered: ${scheme}`)
    handlers.set(scheme, handler)
  },
  unhandle: (scheme: string): void => void handlers.delete(scheme),
  isProtocolHandled: (scheme: string): boolean => handlers.has(scheme),
}

/** All schemes that the browser must ask us for, those declared early and those only handled. */
export const schemes = (): string[] => [...new Set([...privileged.keys(), ...handlers.keys()])]

export const fetchableSchemes = (): string[] =>
  [...privileged].filter(([, rights]) => rights?.supportFetchAPI).map(([scheme]) => scheme)

/** In a standard scheme the name after the slashes is a host: lower case, and other scripts in Punycode. */
function asStandard(url: string): string {
  const colon = url.indexOf(':')
  if (!privileged.get(url.slice(0, colon))?.standard) return url
  try {
    return url.slice(0, colon) + new URL(`http${url.slice(colon)}`).href.slice(4)
  } catch {
    return url
  }
}

export async function serveScheme(
  url: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const handler = handlers.get(url.slice(0, url.indexOf(':')))
  if (!handler) {
    response.writeHead(404).end()
    return
  }
  const { range } = request.headers
  const headers = range ? { range } : undefined
  const answer = await handler(new Request(asStandard(url), { method: request.method, headers }))
  const answered = Object.fromEntries(answer.headers)
  // The page that asks may come from a development server, whose origin is another one.
  answered['access-control-allow-origin'] = request.headers.origin ?? '*'
  answered['cache-control'] ??= 'no-store'

  response.writeHead(answer.status, answered)
  if (!answer.body || request.method === 'HEAD') return void response.end()
  const body = Readable.fromWeb(answer.body as NodeStream).on('error', () => response.destroy())
  response.on('close', () => body.destroy())
  body.pipe(response)
}

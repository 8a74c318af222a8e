// The loopback server behind the pages: their files, the application's own schemes and the bridge sockets. Other
// programs on this computer can connect to it, so everything asks for a secret that only the browser was given.
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { WebSocket, WebSocketServer } from 'ws'
import { serveScheme } from '../schemes'
import { BOOT, ORIGIN } from './address'
import { sendFile } from './file'
import type { FirstAddress } from './first'
import { typeOf } from './types'

/** Lets a page's own requests in; model-written frames have another origin, and the browser withholds it there. */
export const secret = randomBytes(24).toString('base64url')
export const COOKIE = 'host-secret'
/** Pages learn this one, since it stands in the addresses that they are sent on to. */
const SCHEME = `/.scheme/${randomBytes(24).toString('base64url')}/`
const BRIDGE = '/.bridge/'

/** Folders of the pages that were loaded; nothing outside them is served. */
const folders = new Set<string>()
export const allowFolderOf = (file: string): void => void folders.add(dirname(file))

/** Where the browser is sent for an address of one of the application's own schemes. */
export const schemeAddress = (url: string): string => ORIGIN + SCHEME + encodeURIComponent(url)
export const bridgeAddress = (token: string): string => ORIGIN.replace('http', 'ws') + BRIDGE + token

const same = (a: string, b: string): boolean =>
  a.length === b.length && timingSafeEqual(Buffer.from(a), Buffer.from(b))

function isOurs(request: IncomingMessage): boolean {
  const cookies = request.headers.cookie?.split('; ') ?? []
  return cookies.some(
    (cookie) => cookie.startsWith(`${COOKIE}=`) && same(cookie.slice(COOKIE.length + 1), secret),
  )
}

async function serveFile(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const path = fileURLToPath(`file://${request.url}`)
  const allowed = [...folders].some((folder) => path.startsWith(folder.endsWith(sep) ? folder : folder + sep))
  const stats = allowed ? await stat(path).catch(() => null) : null
  // The browser asks for an icon by itself; a page without one has done nothing wrong.
  if (!stats?.isFile()) return void response.writeHead(request.url === '/favicon.ico' ? 204 : 404).end()
  const etag = `"${stats.size}-${stats.mtimeMs}"`
  // Asked for anew every time, but kept: with the file the browser keeps the compiled script.
  const headers = { etag, 'cache-control': 'no-cache' }
  if (request.headers['if-none-match'] === etag) return void response.writeHead(304, headers).end()
  const type = typeOf(path)
  sendFile(request, response, path, stats, { ...headers, ...(type ? { 'content-type': type } : {}) })
}

async function serveBlank(response: ServerResponse, first: FirstAddress): Promise<void> {
  const location = await first.wait()
  if (location) return void response.writeHead(302, { location, 'cache-control': 'no-store' }).end()
  response.writeHead(200, { 'content-type': 'text/html' }).end('<!doctype html>')
}

async function serve(
  request: IncomingMessage,
  response: ServerResponse,
  sentPicture: () => void,
  first: FirstAddress,
): Promise<void> {
  const path = request.url ?? ''
  if (path.startsWith(BOOT)) {
    await serveBlank(response, first)
  } else if (path.startsWith('/.scheme/')) {
    if (!same(path.slice(0, SCHEME.length), SCHEME)) return void response.writeHead(403).end()
    await serveScheme(decodeURIComponent(path.slice(SCHEME.length)), request, response)
    // Nearly all of it is pictures.
    sentPicture()
  } else if (isOurs(request)) {
    await serveFile(request, response)
  } else {
    response.writeHead(403).end()
  }
}

export type PageServer = { port: number; close(): void }

let sockets: Promise<WebSocketServer> | undefined

/** Loaded with the first page, while the browser starts. */
export const bridgeSockets = (): Promise<WebSocketServer> =>
  (sockets ??= import('ws').then(({ WebSocketServer }) => {
    const limits = { maxPayload: 2 ** 30, skipUTF8Validation: true }
    return new WebSocketServer({ noServer: true, perMessageDeflate: false, ...limits })
  }))

/** Starts the server; `accept` takes a bridge socket by its window's token, or answers false. */
export async function startServer(
  accept: (token: string) => ((socket: WebSocket) => void) | undefined,
  sentPicture: () => void,
  first: FirstAddress,
): Promise<PageServer> {
  const server: Server = createServer((request, response) => {
    // A request that can't be answered fails in the page as one, instead of bringing a page of its own.
    serve(request, response, sentPicture, first).catch(() => response.destroy())
  })
  server.on('upgrade', (request: IncomingMessage, socket, head) => {
    const take = accept(request.url?.startsWith(BRIDGE) ? request.url.slice(BRIDGE.length) : '')
    if (!take) return socket.destroy()
    void bridgeSockets().then((sockets) => sockets.handleUpgrade(request, socket, head, take))
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve)
  })
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

// What every stand-in service shares: a loopback server that records what it received and ends at once.
import { createServer, type IncomingHttpHeaders, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface Received {
  method: string
  /** The path without its query. */
  path: string
  query: URLSearchParams
  headers: IncomingHttpHeaders
  body: Buffer
  /** The body as JSON; undefined when it is none. */
  json: unknown
  /** True once the client has gone before the answer was complete. */
  gone: boolean
}

export interface Service {
  /** Address without a closing slash. */
  url: string
  /** Everything received so far, oldest first. */
  requests: Received[]
  /** For services that also speak WebSocket. */
  server: Server
  close(): Promise<void>
}

type Answer = (request: Received, response: ServerResponse) => void | Promise<void>

/** Starts a service; a request that `answer` leaves unfinished stays open until the client gives up. */
export async function startService(answer: Answer): Promise<Service> {
  const requests: Received[] = []
  const server = createServer((message, response) => {
    const chunks: Buffer[] = []
    message.on('data', (chunk: Buffer) => chunks.push(chunk))
    message.on('end', () => {
      const { pathname, searchParams } = new URL(message.url ?? '/', 'http://localhost')
      const body = Buffer.concat(chunks)
      const request: Received = {
        method: message.method ?? 'GET',
        path: pathname,
        query: searchParams,
        headers: message.headers,
        body,
        json: parseJson(body),
        gone: false,
      }
      response.on('close', () => (request.gone = !response.writableFinished))
      requests.push(request)
      Promise.resolve()
        .then(() => answer(request, response))
        .catch((error: unknown) => {
          // A fault of the stand-in must be seen, not taken for a fault of the application.
          console.error('[test service]', error)
          if (!response.headersSent) response.writeHead(500)
          response.end(String(error))
        })
    })
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(0, '127.0.0.1', resolve)
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    server,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

export function sendJson(response: ServerResponse, value: unknown, status = 200): void {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' })
  response.end(JSON.stringify(value))
}

function parseJson(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString('utf8')) as unknown
  } catch {
    return undefined
  }
}

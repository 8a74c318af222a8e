// Answers a request with a file or with a part of it.
import { createReadStream, type Stats } from 'node:fs'
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http'

type Span = { start: number; end: number }

/** The asked-for part of `size` bytes; undefined when the whole is wanted, null when the part doesn't exist. */
export function spanOf(range: string | undefined, size: number): Span | null | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (!from && !to) return undefined
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start <= end ? { start, end } : null
}

/** Sends the head for a whole or a part, and answers which part of the body has to follow. */
export function begin(
  request: IncomingMessage,
  response: ServerResponse,
  size: number,
  headers: OutgoingHttpHeaders,
): Span | null {
  const span = spanOf(request.headers.range, size)
  if (span === null) {
    response.writeHead(416, { 'content-range': `bytes */${size}` }).end()
    return null
  }
  const { start, end } = span ?? { start: 0, end: size - 1 }
  response.writeHead(span ? 206 : 200, {
    ...headers,
    'accept-ranges': 'bytes',
    'content-length': end - start + 1,
    ...(span ? { 'content-range': `bytes ${start}-${end}/${size}` } : {}),
  })
  if (request.method !== 'HEAD' && size > 0) return { start, end }
  response.end()
  return null
}

export function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
  stats: Stats,
  headers: OutgoingHttpHeaders,
): void {
  const span = begin(request, response, stats.size, headers)
  if (!span) return
  const stream = createReadStream(path, span)
  // The length is already promised, so a file that fails half-way can only break the connection.
  stream.on('error', () => response.destroy())
  response.on('close', () => stream.destroy())
  stream.pipe(response)
}

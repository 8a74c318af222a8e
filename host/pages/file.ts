// Answers a request with a file.
import { createReadStream, type Stats } from 'node:fs'
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http'

export function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
  stats: Stats,
  headers: OutgoingHttpHeaders,
): void {
  response.writeHead(200, { ...headers, 'content-length': stats.size })
  if (request.method === 'HEAD') return void response.end()
  const stream = createReadStream(path)
  // The length is already promised, so a file that fails half-way can only break the connection.
  stream.on('error', () => response.destroy())
  response.on('close', () => stream.destroy())
  stream.pipe(response)
}

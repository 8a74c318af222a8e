// `net.fetch`: like the global one, and for files too.
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { typeOf } from './pages/types'

const files = new WeakMap<Response, string>()

/** The file behind an answer of `net.fetch`; it can then be sent in parts, without passing through memory. */
export const fileBehind = (response: Response): string | undefined => files.get(response)

/** Opens the file only when somebody reads: most answers are sent from the file itself. */
function lazyBody(path: string): ReadableStream<Uint8Array> {
  let reader: AsyncIterator<Buffer> | undefined
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        reader ??= createReadStream(path)[Symbol.asyncIterator]() as AsyncIterator<Buffer>
        const { done, value } = await reader.next()
        if (done) controller.close()
        else controller.enqueue(new Uint8Array(value))
      },
      async cancel() {
        await reader?.return?.()
      },
    },
    { highWaterMark: 0 },
  )
}

async function fetchFile(url: string): Promise<Response> {
  const path = fileURLToPath(url)
  const stats = await stat(path).catch(() => null)
  if (!stats?.isFile()) throw new Error('net::ERR_FILE_NOT_FOUND')
  const type = typeOf(path)
  const response = new Response(lazyBody(path), {
    headers: { 'content-length': String(stats.size), ...(type ? { 'content-type': type } : {}) },
  })
  files.set(response, path)
  return response
}

export const net = {
  fetch(input: string | Request, init?: RequestInit): Promise<Response> {
    const url = typeof input === 'string' ? input : input.url
    return url.startsWith('file:') ? fetchFile(url) : fetch(input, init)
  },
  isOnline: (): boolean => true,
}

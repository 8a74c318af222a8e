// `net.fetch`: like the global one, and for files too.
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { typeOf } from './pages/types'

/** Opens the file only when somebody reads. */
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
  // Electron says neither how long a file is nor sends parts of it.
  return new Response(lazyBody(path), { headers: type ? { 'content-type': type } : {} })
}

export const net = {
  fetch(input: string | Request, init?: RequestInit): Promise<Response> {
    const url = typeof input === 'string' ? input : input.url
    return url.startsWith('file:') ? fetchFile(url) : fetch(input, init)
  },
  isOnline: (): boolean => true,
}

import { open, stat, type FileHandle } from 'node:fs/promises'

const PIECE = 256 * 1024

type Span = { start: number; end: number }

/** The asked-for part of `size` bytes; undefined when the whole is wanted, null when the part doesn't exist. */
export function spanOf(range: string | null, size: number): Span | null | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (!from && !to) return undefined
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start <= end ? { start, end } : null
}

/** Reads only as fast as somebody takes it, and lets go of the file when he has enough. */
function bytesOf(file: string, { start, end }: Span): ReadableStream<Uint8Array> {
  let handle: FileHandle | undefined
  let at = start
  const close = async () => {
    const open = handle
    handle = undefined
    await open?.close()
  }
  return new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        try {
          handle ??= await open(file)
          const piece = new Uint8Array(Math.min(PIECE, end + 1 - at))
          const { bytesRead } = await handle.read(piece, 0, piece.length, at)
          if (!bytesRead) throw new Error('The file became shorter while it was read')
          at += bytesRead
          controller.enqueue(piece.subarray(0, bytesRead))
          if (at <= end) return
          await close()
          controller.close()
        } catch (error) {
          await close()
          throw error
        }
      },
      cancel: close,
    },
    { highWaterMark: 0 },
  )
}

/** Answers a request with a file, or with the part that a player has moved to. */
export async function answerFile(file: string, type: string | null, request: Request): Promise<Response> {
  const { size } = await stat(file)
  const span = spanOf(request.headers.get('Range'), size)
  if (span === null)
    return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } })
  const { start, end } = span ?? { start: 0, end: size - 1 }
  const headers = {
    'Accept-Ranges': 'bytes',
    'Content-Length': String(end - start + 1),
    ...(type && { 'Content-Type': type }),
    ...(span && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  }
  const body = request.method === 'HEAD' || !size ? null : bytesOf(file, { start, end })
  return new Response(body, { status: span ? 206 : 200, headers })
}

import { open } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { net, protocol } from 'electron'
import { sideIn } from '../../common/images/sides'
import { reachLater, whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { smallImageToShow } from '../images/smallImage'
import { answerFile } from './fileAnswer'
import { findFile, findImage } from './lookup'

/** The host fails at once where another program holds the file, and a page never asks for a picture again. */
async function loadFile(file: string, signal?: AbortSignal): Promise<Response> {
  await whenFree(() => reachLater(file, async () => (await open(file)).close()))
  return net.fetch(pathToFileURL(file).href, { signal })
}

const notFound = () => new Response('not found', { status: 404 })

function refuse(scheme: string, what: string, url: string, error: unknown): Response {
  logLine(scheme, `${what}请求失败 ${url}：${errorText(error)}`)
  return new Response('bad request', { status: 400 })
}

/** A few lines of a vector picture can keep a page busy for ever, so no page gets one as a picture. */
const typeFor = ({ headers }: Response): string | null => {
  const type = headers.get('Content-Type')
  return type?.includes('svg') ? 'application/octet-stream' : type
}

/** Serves the current user's stored pictures. */
export function registerImageProtocol(): void {
  protocol.handle('appimg', async ({ url }) => {
    try {
      const file = findImage(url)
      if (!file) return notFound()
      const answer = (bytes: Uint8Array<ArrayBuffer> | ArrayBuffer, type: string | null) =>
        // A turned photo keeps its address, so no page may show a copy that it kept.
        new Response(bytes, {
          status: 200,
          headers: { 'Content-Type': type || 'image/jpeg', 'Cache-Control': 'no-store' },
        })
      const side = sideIn(url)
      const small = side && (await smallImageToShow(file, side))
      if (small) return answer(new Uint8Array(small), 'image/jpeg')
      const loaded = await loadFile(file)
      return answer(await loaded.arrayBuffer(), typeFor(loaded))
    } catch (error) {
      return refuse('appimg', '题图', url, error)
    }
  })
}

/** The type that the loader gives a file; what else it says has neither length nor parts. */
async function typeOf(file: string): Promise<string | null> {
  const look = new AbortController()
  const loaded = await loadFile(file, look.signal)
  // Cancelling the body alone keeps the request, and with it the file, open: Windows then refuses to replace it.
  look.abort()
  return typeFor(loaded)
}

/** Serves uploads and files from the parents; long recordings in the parts that a player asks for. */
export function registerUploadProtocol(): void {
  protocol.handle('appfile', async (request) => {
    const { url } = request
    try {
      const file = findFile(url)
      return file ? await answerFile(file, await typeOf(file), request) : notFound()
    } catch (error) {
      return refuse('appfile', '附件', url, error)
    }
  })
}

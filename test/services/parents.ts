// Stands in for the service between the computer and the parents' phones, with the phones as well: they type codes,
// send files and ask for news. One computer is paired at a time.
import { randomInt, randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import type { BoundParent } from '../../common/records/parent'
import { sendJson, startService, type Received, type Service } from './service'

export interface PhoneFile {
  fileName: string
  note?: string
  mime?: string
  body: Buffer
  /** How its download goes wrong: it never comes, breaks off in the middle, is answered with a status, or as told. */
  download?: 'stall' | 'cut' | number | ((response: ServerResponse) => void)
}

/**
 * What a request gets in place of its answer; with a promise the answer is made at once and sent once it is kept. "lost"
 * does what was asked, never answers, and happens once.
 */
export type Trouble = 'stall' | 'cut' | 'lost' | { status: number; text: string } | Promise<void>

type Fields = Record<string, unknown>

export interface ParentService extends Service {
  /** Address as the application takes it. */
  apiBase: string
  /** Whether answers come wrapped, as a text in the field `body` of the host's own answer. */
  wrapped: boolean
  /** By the path of the request, such as `/filepull`. */
  trouble: Record<string, Trouble | undefined>
  /** What the computer holds whose pairing this service starts with, as its file has it. */
  readonly firstLink: { machineCode: string; linkToken: string; pairedAt: number; studentName: string }
  parents: BoundParent[]
  /** The last pairing code; empty before the first. */
  code: string
  /** A parent types a code; false when it isn't the last one. */
  type(code: string, who: string): boolean
  /** A parent sends a file; answers its id. */
  send(file: PhoneFile): number
  /** The ids that are still offered. */
  waiting(): number[]
  /** A parent asks for fresh data; the next poll learns it. */
  askForNews(): void
  /** Ends the pairing from the other side. */
  voidToken(): void
  /** What the parents got, by the path that brought it; summaries by day, photos by day, homework and number. */
  receipts: { id: number; kind: string }[]
  uploads: { fileName: string; mime: string; note: string; body: Buffer }[]
  summaries: Map<string, Fields>
  weekly: Fields | undefined
  photos: Map<string, Fields>
}

const PREFIX = '/parentapp'
const GATEWAY_LIMIT = 100 * 1024
const TTL_SEC = 600

const refused = (error: string) => ({ ok: false, error })

/** With `lively` the phones act by themselves: somebody types each new code after a few seconds. */
export async function startParentService(options: { lively?: boolean } = {}): Promise<ParentService> {
  const firstLink = {
    machineCode: 'sample-computer',
    linkToken: `sample-${randomUUID()}`,
    pairedAt: Date.now() - 30 * 86_400_000,
    studentName: '小满',
  }
  let { machineCode, linkToken } = firstLink
  let wantRefresh = false
  const files = new Map<number, PhoneFile & { createdAt: number; received: boolean }>()
  const pieces = new Map<string, string[]>()

  const endpoints: Record<string, (fields: Fields) => object> = {
    '/filepull': () => {
      const wanted = wantRefresh
      wantRefresh = false
      const offers = [...files].filter(([, file]) => !file.received)
      return {
        ok: true,
        parents: state.parents,
        files: offers.map(([id, { fileName, note, mime, createdAt }]) => ({
          id,
          fileName,
          note,
          mime,
          createdAt,
          downloadUrl: `${service.url}/files/${id}`,
        })),
        wantRefresh: wanted,
      }
    },
    '/paircode': (fields) => {
      // Another computer starts without parents.
      if (fields.machineCode !== machineCode) state.parents = []
      machineCode = String(fields.machineCode)
      linkToken = randomUUID()
      state.code = String(randomInt(100_000, 1_000_000))
      const { code } = state
      if (options.lively) setTimeout(() => state.type(code, '爸爸'), 8000).unref()
      return { ok: true, code, linkToken, ttlSec: TTL_SEC, expireAt: Date.now() + TTL_SEC * 1000 }
    },
    '/clientunbind': () => {
      state.parents = []
      linkToken = ''
      return { ok: true }
    },
    '/fileack': ({ id, kind }) => {
      const file = files.get(Number(id))
      if (!file) return refused('没有这个文件')
      if (kind === 'received') file.received = true
      state.receipts.push({ id: Number(id), kind: String(kind) })
      return { ok: true }
    },
    '/fileupload': ({ fileName, mime, note, dataB64 }) => {
      const body = Buffer.from(String(dataB64), 'base64')
      state.uploads.push({ fileName: String(fileName), mime: String(mime), note: String(note), body })
      return { ok: true }
    },
    '/summarypush': ({ day, summary }) => {
      state.summaries.set(String(day), summary as Fields)
      return { ok: true }
    },
    '/weeklypush': ({ text, generatedAt }) => {
      if (!text) return refused('周报内容为空')
      state.weekly = { text, generatedAt }
      return { ok: true }
    },
    '/photopush': (fields) => {
      const { machineCode: _, linkToken: __, ...photo } = fields
      const { day, assignmentId, seq, photoTotal } = photo
      state.photos.set(`${String(day)}/${String(assignmentId)}/${String(seq)}`, photo)
      for (const [key, other] of state.photos) {
        const same = other.day === day && other.assignmentId === assignmentId
        if (same && Number(other.seq) > Number(photoTotal)) state.photos.delete(key)
      }
      return { ok: true }
    },
    '/chunk': ({ uploadId, index, total, targetPath, dataB64 }) => {
      const parts = pieces.get(String(uploadId)) ?? []
      pieces.set(String(uploadId), parts)
      parts[Number(index)] = String(dataB64)
      if (Object.keys(parts).length < Number(total)) return { ok: true }
      pieces.delete(String(uploadId))
      const whole = JSON.parse(Buffer.from(parts.join(''), 'base64').toString()) as Fields
      return answer(String(targetPath), whole)
    },
  }

  function answer(path: string, fields: Fields): object {
    const endpoint = endpoints[path]
    if (!endpoint) return refused('没有这个接口')
    const known = fields.machineCode === machineCode && fields.linkToken === linkToken && linkToken
    if (path !== '/paircode' && !known) return refused('连接令牌已失效，请在电脑上重新生成配对码')
    return endpoint(fields)
  }

  const service = await startService(async (request, response) => {
    if (request.path.startsWith('/files/')) return download(request, response)
    const path = request.path.slice(PREFIX.length)
    const trouble = state.trouble[path]
    if (trouble === 'stall') return
    if (trouble === 'cut') return void response.destroy()
    if (typeof trouble === 'object' && 'status' in trouble) {
      response.writeHead(trouble.status)
      return void response.end(trouble.text)
    }
    if (request.body.length > GATEWAY_LIMIT) {
      return sendJson(response, { code: 'EXCEED_MAX_PAYLOAD_SIZE', message: '', requestId: 'r-1' }, 413)
    }
    const pulls = path === '/filepull'
    if (!request.path.startsWith(PREFIX) || request.method !== (pulls ? 'GET' : 'POST')) {
      return sendJson(response, { code: 'INVALID_PATH', message: '', requestId: 'r-1' }, 404)
    }
    const result = answer(path, pulls ? Object.fromEntries(request.query) : (request.json as Fields))
    if (trouble === 'lost') {
      state.trouble[path] = undefined
      return void response.destroy()
    }
    await trouble
    sendJson(response, state.wrapped ? { statusCode: 200, body: JSON.stringify(result) } : result)
  })

  function download(request: Received, response: ServerResponse): void {
    const file = files.get(Number(request.path.split('/').at(-1)))
    const status = typeof file?.download === 'number' ? file.download : file ? 200 : 404
    if (file?.download === 'stall') return
    if (typeof file?.download === 'function') return file.download(response)
    response.writeHead(status, { 'Content-Length': status === 200 ? file!.body.length : 0 })
    if (status !== 200) return void response.end()
    if (file!.download !== 'cut') return void response.end(file!.body)
    response.write(file!.body.subarray(0, file!.body.length / 2), () => response.destroy())
  }

  const state: ParentService = Object.assign(service, {
    apiBase: service.url + PREFIX,
    wrapped: false,
    trouble: {},
    firstLink,
    parents: [{ who: '妈妈', studentName: '小满', createdAt: firstLink.pairedAt }],
    code: '',
    type(code: string, who: string) {
      if (!code || code !== state.code) return false
      state.parents = [...state.parents, { who, studentName: '小满', createdAt: Date.now() }]
      return true
    },
    send(file: PhoneFile) {
      const id = 101 + files.size
      files.set(id, { ...file, createdAt: Date.now(), received: false })
      return id
    },
    waiting: () => [...files].flatMap(([id, file]) => (file.received ? [] : [id])),
    askForNews: () => void (wantRefresh = true),
    voidToken: () => void (linkToken = ''),
    receipts: [],
    uploads: [],
    summaries: new Map<string, Fields>(),
    weekly: undefined,
    photos: new Map<string, Fields>(),
  })
  return state
}

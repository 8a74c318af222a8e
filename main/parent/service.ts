import { randomBytes } from 'node:crypto'
import { parentService } from '../../resources/build-settings.json'
import { logLine } from '../base/log'
import { fetchHere } from '../services/fetchHere'
import { hideKey } from '../services/hideKey'
import { NoAnswer, reasonOf, refusalOf, unwrapBody, type Answer } from './answer'
import { limitRequest } from '../services/limitRequest'
import type { ParentLink } from './link'

const TIMEOUT_MS = 8000
export const UPLOAD_TIMEOUT_MS = 60_000

/** The gateway in front of the service refuses bodies of about 100 KB; larger ones go in pieces. */
const MAX_REQ_BODY_BYTES = 92_160
const CHUNK_BYTES = 61_440
const MAX_CHUNKS = 64

/** Address of the parent service, as the build sets it. */
const base = () => (process.env.PARENT_API_BASE || parentService).replace(/\/+$/, '')

interface ServiceRequest {
  /** Signs the request; only the one for a pairing code goes without. */
  link?: ParentLink
  fields?: object
  method?: 'GET' | 'POST'
  timeoutMs?: number
}

/**
 * Sends one request. Every answer that can be read comes back, a refusal with `ok` false and its reason in `error`;
 * only a request without any usable answer rejects.
 */
export async function req(path: string, request: ServiceRequest = {}): Promise<Answer> {
  const { link, fields, method = 'POST', timeoutMs = TIMEOUT_MS } = request
  const signature = link && { machineCode: link.machineCode, linkToken: link.linkToken }
  const body = method === 'POST' ? JSON.stringify({ ...signature, ...fields }) : undefined
  if (body && Buffer.byteLength(body) > MAX_REQ_BODY_BYTES) return reqChunked(path, body, link)

  const query = method === 'GET' && signature ? `?${new URLSearchParams(signature).toString()}` : ''
  const address = base() + path + query
  // A build without an address is like a service out of reach. The client's own words would quote the token.
  if (!URL.canParse(address)) throw new Error('fetch failed')
  const { signal, release } = limitRequest(timeoutMs, link?.ended)
  const headers = { 'Content-Type': 'application/json' }
  const [response, text] = await fetchHere(address, { method, headers, body, signal })
    .then(async (response) => [response, await response.text()] as const)
    .finally(release)
  const answer = unwrapBody(text)
  if (Object.keys(answer).length === 0) {
    const what = text.trim() ? '返回了非 JSON' : '返回空响应'
    logLine('parent', `请求失败 ${path} HTTP ${response.status}：服务端${what}`)
    throw new NoAnswer()
  }

  const { ok, code, message, msg, error } = answer
  const explained = [code, message, msg, error].some((field) => field != null)
  if (response.ok && (ok === true || !explained)) return answer
  const reason = hideKey(reasonOf(answer, response.status, text), link?.linkToken ?? '')
  logLine('parent', `请求失败 ${path} HTTP ${response.status}：${reason || '(无原因)'}`)
  return { ...answer, ok: false, error: reason || `服务返回 HTTP ${response.status}` }
}

/** A large request was refused before its end. */
export class RefusedPiece extends Error {}

/** Sends a large body piece by piece; the service answers the last one as if it had got the whole. */
async function reqChunked(path: string, body: string, link?: ParentLink): Promise<Answer> {
  if (!link?.machineCode) throw new Error('缺少连接凭据，请在设置页重新生成配对码')
  // Cut by bytes: a character may lie across two pieces.
  const bytes = Buffer.from(body)
  const total = Math.ceil(bytes.length / CHUNK_BYTES)
  if (total > MAX_CHUNKS) throw new Error('文件内容超过分片上限（约 3.8MB），请换小一点的文件')
  const uploadId = randomBytes(12).toString('hex')
  for (let index = 0; ; index++) {
    const dataB64 = bytes.subarray(index * CHUNK_BYTES, (index + 1) * CHUNK_BYTES).toString('base64')
    const answer = await req('/chunk', {
      link,
      fields: { uploadId, index, total, targetPath: path, dataB64 },
      timeoutMs: UPLOAD_TIMEOUT_MS,
    })
    if (index === total - 1) return answer
    if (answer.ok !== true) {
      throw new RefusedPiece(`第 ${index + 1}/${total} 片没送上去：${refusalOf(answer, '服务端没给原因')}`)
    }
  }
}

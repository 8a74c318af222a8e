import { BUTTONS, SETTING, settingsPlace } from '../../common/names'
import type { MarkUsage } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import { saveImage } from '../images/images'
import { isPicture } from '../images/isPicture'
import { fetchHere } from '../services/fetchHere'
import { hideKey, withoutKey } from '../services/hideKey'
import { limitRequest } from '../services/limitRequest'
import { sleep, throughSleep, withRetry } from '../services/retry'
import { parseResults, parseStatus, parseTask, parseUsage, unwrapMarkResponse } from './markReply'

const MARKING = `${settingsPlace('keys')} → ${SETTING.markingKey}`

/** The service asks for more than two seconds between two queries of one task. */
const POLL_MS = 2200
/** For one page. */
const WAIT_MINUTES = 4
const POLL_MAX = Math.ceil((WAIT_MINUTES * 60_000) / POLL_MS)

/** A call that gets no answer at all must not hold the marking for good. */
const CALL_LIMIT_MS = 120_000
const QUERY_LIMIT_MS = 30_000
/** Handing a page in is paid for, asking how far it is isn't: a short loss of the network costs nobody a page. */
const QUERY_ATTEMPTS = 5

export interface MarkAccess {
  botId: string
  key: string
  base: string
}

type MarkSettings = Pick<AppSettings, 'llmApiKey'> & { homework?: AppSettings['homework'] }

export function accessOf({ homework, llmApiKey }: MarkSettings): MarkAccess {
  return {
    botId: (homework?.botId ?? '').trim(),
    key: (homework?.apiKey || llmApiKey || '').trim(),
    base: (homework?.baseUrl ?? '').trim().replace(/(?<!\/)\/+$/, ''),
  }
}

/** What is missing to ask the service, as a sentence; empty when all is there. */
export function markCredsProblem(settings: MarkSettings): string {
  const { botId, key, base } = accessOf(settings)
  if (!base) return `这一版应用没有填批改服务的地址，${BUTTONS.quickMark}还不能用`
  if (!botId) return `还没填 Bot ID（${MARKING}）`
  return key ? '' : `还没填 API Key（${MARKING}）`
}

/** The service has said something about the page itself, so asking for it again would bring nothing else. */
export class PageAnswered extends Error {}
/** An error without a status of the page: the task may be gone, or the key or the account refused. */
export class TaskRefused extends Error {}
/** So does a status that refuses the task; all others are about the key, the account or the network. */
const ABOUT_TASK = new Set([400, 404, 410, 422])

export interface MarkedPage {
  results: unknown
  usage: MarkUsage | undefined
  /** Address of the picture that the service turned and straightened; empty without one. */
  imageUrl: string
  /** False when the service was still at work after all that time. */
  isFinal: boolean
}

async function call(
  action: 'submit' | 'query',
  { base, botId, key }: MarkAccess,
  body: object,
  signal: AbortSignal,
) {
  const reply = unwrapMarkResponse(
    await postJson(
      `${base}/home_work/mark/${action}`,
      key,
      { bot_id: botId, ...body },
      signal,
      action === 'query' ? QUERY_LIMIT_MS : CALL_LIMIT_MS,
    ),
  )
  // The service may quote the key, and what it says is stored, logged and backed up.
  if (!reply.payload)
    throw new TaskRefused(
      hideKey(reply.error, key) || (action === 'query' ? '查询批改结果失败' : '提交批改任务失败'),
    )
  return reply.payload
}

/** A page that is with the service, and paid for. */
export interface MarkTask {
  id: string
  /** It was handed in with this key. */
  key: string
  imageUrl: string
  results: unknown
}

export async function handInPage(image: string, access: MarkAccess, signal: AbortSignal): Promise<MarkTask> {
  const submit = () => call('submit', access, { image_base64: image }, signal)
  const submitted = await throughSleep(submit, { signal })
  const { taskId: id, imageUrl } = parseTask(submitted)
  if (!id) {
    throw new Error('批改接口没有返回 task_id（检查 Bot ID 是否正确、教育场景增值服务是否已开通）')
  }
  return { id, key: access.key, imageUrl, results: parseResults(submitted) }
}

/** Asks until the result of a page is final. */
export async function marksOf(
  { id, imageUrl, results }: MarkTask,
  access: MarkAccess,
  onPoll: () => void,
  signal: AbortSignal,
): Promise<MarkedPage> {
  const page: MarkedPage = { imageUrl, results, usage: undefined, isFinal: false }
  for (let query = 1; query <= POLL_MAX; query++) {
    onPoll()
    const reply = await withRetry(() => call('query', access, { task_id: id }, signal), {
      attempts: QUERY_ATTEMPTS,
      signal,
    })
    const status = parseStatus(reply)
    if (status === 'failed') {
      throw new PageAnswered('批改任务被服务端标记为失败（可能是图片不清晰或没有识别到题目）')
    }
    page.imageUrl = parseTask(reply).imageUrl || page.imageUrl
    page.usage = parseUsage(reply.usage) ?? page.usage
    const results = parseResults(reply)
    if (status === 'success') return { ...page, results: results ?? page.results, isFinal: true }
    // Unfinished replies may leave out what an earlier one had already found.
    if (hasItems(results)) page.results = results
    await sleep(POLL_MS, signal)
  }
  if (!hasItems(page.results))
    throw new PageAnswered(`等批改结果超时（${WAIT_MINUTES} 分钟）——图片太大或题目太多时可稍后重试`)
  return page
}

const hasItems = (results: unknown) => Array.isArray(results) && results.length > 0

async function postJson(
  url: string,
  key: string,
  body: object,
  signal: AbortSignal,
  limitMs: number,
): Promise<unknown> {
  // Messages are stored and shown; the HTTP client quotes a key that it can't send, and a server may echo it.
  let response: Response
  let text: string
  const limit = limitRequest(limitMs, signal)
  try {
    response = await fetchHere(url, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${key}`,
        'Content-Type': 'application/json',
        // Without it the gateway answers a bare 404 that doesn't say what is missing.
        ServiceName: 'ask_echo',
      },
      body: JSON.stringify(body),
      signal: limit.signal,
    })
    text = await response.text()
  } catch (error) {
    if ((error as Error).name === 'TimeoutError') throw new Error('批改服务一直没有回应，请稍后重试')
    throw withoutKey(error, key)
  } finally {
    limit.release()
  }
  const excerpt = hideKey(text, key).slice(0, 200)
  if (!response.ok) {
    const refused = response.status === 401 || response.status === 403
    const hint = refused
      ? '（Key 无效或没开通：卷面批改要联网问答 Agent 控制台签发的 API Key，不是方舟那把 ark- Key）'
      : ''
    const message = `批改接口 HTTP ${response.status}${hint}：${excerpt}`
    throw ABOUT_TASK.has(response.status) ? new PageAnswered(message) : new Error(message)
  }
  try {
    // A task id can be longer than a number holds exactly.
    return JSON.parse(text.replace(/("task_id"\s*:\s*)(\d+)/g, '$1"$2"')) as unknown
  } catch {
    throw new Error(`批改接口返回的不是 JSON：${excerpt}`)
  }
}

async function download(url: string) {
  const { signal, release } = limitRequest(CALL_LIMIT_MS)
  try {
    const response = await fetch(url, { signal })
    return { response, bytes: Buffer.from(await response.arrayBuffer()) }
  } finally {
    release()
  }
}

/**
 * Stores the corrected picture, which the service keeps for a week only; answers its name, or nothing on any
 * failure: the marking is worth having without it.
 */
export async function cacheCorrectedImage(url: string): Promise<string> {
  if (!url) return ''
  try {
    const { response, bytes } = await throughSleep(() => download(url))
    if (!response.ok || !(await isPicture(bytes))) return ''
    const named = response.headers.get('content-type')?.split(';')[0]!.trim() ?? ''
    const type = named.startsWith('image/') ? named : 'image/jpeg'
    return await saveImage(`data:${type};base64,${bytes.toString('base64')}`)
  } catch {
    return ''
  }
}

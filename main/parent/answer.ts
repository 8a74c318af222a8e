import { isRecord } from '../../common/settings/normalize'
import { isChinese } from '../../common/text/chinese'
import { diskSentence } from '../base/diskError'
import { errorText } from '../base/log'
import { Redirected, WrongPage } from '../services/fetchHere'

/** What the parent service answered, flat and unchecked. */
export type Answer = Record<string, unknown>

const REASON_MAX = 180

export const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

function parseObject(text: string): Answer {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

/** Some hosts put the service's answer as a text into the field `body` of their own. */
export function unwrapBody(text: string): Answer {
  const outer = parseObject(text)
  return typeof outer.body === 'string' ? { ...outer, ...parseObject(outer.body) } : outer
}

/** Why the service refused, in one sentence. Only fields meant for people are quoted, never data. */
export function reasonOf(answer: Answer, status: number, raw: string): string {
  const { error, message, msg, errMsg } = answer
  const said = [error, message, msg, errMsg].map(textOf).find(Boolean)
  if (said) return said.slice(0, REASON_MAX)
  const code = textOf(answer.code)
  if (/EXCEED_MAX_PAYLOAD_SIZE/i.test(`${code} ${raw}`)) {
    return '单个请求超过网关 100KB 上限（请把客户端升级到带分片发送的新版）'
  }
  if (code) return `服务异常（${code}${status ? ` / HTTP ${status}` : ''}）`
  return status >= 400 ? `服务返回 HTTP ${status}` : ''
}

/** Why the service refused, for the family: gateways give their reasons in English. */
export function refusalOf(answer: Answer, fallback: string): string {
  const reason = textOf(answer.error)
  return isChinese(reason) ? reason : fallback
}

/** "terminated" is what Node says of a connection that ended in the middle of an answer. */
const OFFLINE =
  /abort|timeout|terminated|fetch failed|ECONNREFUSED|ENOTFOUND|EAI_AGAIN|ECONNRESET|socket hang up/i

/** Something answered that isn't the service, such as the error page of a gateway. */
export class NoAnswer extends Error {
  constructor() {
    super('家长服务暂时不可用，请稍后再试')
  }
}

/** Nobody was there, or not the service: before both have agreed on their keys, nothing of a request is sent. */
const UNREACHED = new RegExp(
  'ENOTFOUND|EAI_AGAIN|ECONNREFUSED|E(?:NET|HOST)(?:UNREACH|DOWN)|CONNECT_TIMEOUT|' +
    'CERT|UNABLE_TO_VERIFY|INVALID_CA|HOSTNAME_MISMATCH|' +
    'SSL_WRONG_VERSION|PROTOCOL_VERSION|UNSUPPORTED_PROTOCOL|HANDSHAKE_FAILURE|before secure TLS',
)

/** Whether the service can't have got the request; otherwise it may have done what was asked, and the answer was lost. */
export function neverArrived(error: unknown): boolean {
  if (error instanceof Redirected || error instanceof WrongPage) return true
  if (!(error instanceof Error) || error.message !== 'fetch failed') return false
  const { code, message } = (error.cause ?? {}) as NodeJS.ErrnoException
  return !error.cause || UNREACHED.test(`${code} ${message}`)
}

/** Whether a request left this computer and its answer was lost on the way. */
export const mayHaveArrived = (error: unknown): boolean =>
  !neverArrived(error) && (error instanceof NoAnswer || OFFLINE.test(errorText(error)))

/** What to say of a request that got no answer, or whose file could not be read. */
export function friendly(error: unknown): string {
  const message = errorText(error)
  if (error instanceof NoAnswer) return message
  if (OFFLINE.test(message)) return '连不上家长服务，请检查联网状态'
  // First, since the system quotes the path, which is often Chinese.
  return diskSentence(error) ?? (isChinese(message) ? `连接失败：${message}` : '连接失败，请稍后再试')
}

/** The one wording of a failed request, whichever screen shows it. */
import { isChinese } from '../../common/text/chinese'
import { plainMessage } from '../bridge'

const AUTH_ERROR_RE =
  /(?:HTTP|server response:)\s*401|AuthenticationError|Unauthorized|InvalidApiKey|invalid[\s_-]*api[\s_-]*key|api[\s_-]*key.{0,40}(?:invalid|incorrect)/i

const BALANCE_ERROR_RE =
  /AccountOverdueError|AccountArrears|ArrearageError|InsufficientBalance|insufficient[\s_-]*(?:balance|quota)|overdue[\s_-]*balance|HTTP\s*402\b|余额不足|欠费/i

const NETWORK_ERROR_RE = /fetch failed|socket|terminated|network|ECONN|ENOTFOUND|EAI_AGAIN/i

const NETWORK_PROBLEM = '网络没有连上，请检查网络后再试'

/** The English of networks and services, which no pupil can read. */
const NETWORK_WORDING: [RegExp, string][] = [
  [/timeout|timed out|aborted/i, '等待超时，一直没有回应，请再试一次'],
  [NETWORK_ERROR_RE, NETWORK_PROBLEM],
]

/** The failures that a grown-up can end by himself. */
export function causeOf(message: string): 'key' | 'balance' | 'network' | undefined {
  if (AUTH_ERROR_RE.test(message)) return 'key'
  if (BALANCE_ERROR_RE.test(message)) return 'balance'
  return NETWORK_ERROR_RE.test(message) ? 'network' : undefined
}

function messageOf(error: unknown): string {
  const own = (error as { message?: unknown } | null | undefined)?.message
  return plainMessage(typeof own === 'string' && own ? own : String(error))
}

/** What a service answers with a failure is meant for programmers; only its number helps a grown-up to look further. */
function refusal(status: string): string {
  const busy = status === '429' || status.startsWith('5')
  return `${busy ? '服务正忙，请过一会儿再试' : '服务没有接受这次提问'}（HTTP ${status}）`
}

function readable(message: string): string {
  const status = /^(?:语音合成 )?HTTP (\d{3})\b|server response: (\d{3})$/
    .exec(message)
    ?.slice(1)
    .find(Boolean)
  if (status) return refusal(status)
  if (isChinese(message)) return message
  return NETWORK_WORDING.find(([pattern]) => pattern.test(message))?.[1] ?? message
}

export function requestErrorText(error: unknown): string {
  const message = messageOf(error)
  if (message.includes('终止')) return `⏹ ${message}`
  const cause = causeOf(message)
  if (cause === 'key') return '请求失败：API Key 无效，请打开「设置」检查并重新填写 API Key。'
  if (cause === 'balance') return '请求失败：请检查大模型服务余额，及时充值。'
  // Keys and networks have nothing to do with a full disk or a busy file.
  if (message.includes('API Key') || /^没能写入磁盘|占用|没有读出来/.test(message)) return message
  if (message.startsWith('语音识别失败')) {
    return `🎤 ${message}（免费识别模型高峰期可能拥堵，稍后重试或先用文字输入）`
  }
  return `请求失败：${readable(message)}。可在"设置 → 测试连接"中排查（Key / 模型 / 余额）`
}

/** Why background work failed: it names the step in our words, and may then quote a service. */
export function jobErrorText(error: string): string {
  const cause = causeOf(error)
  if (cause === 'key' || cause === 'balance') return requestErrorText(error)
  // Several steps then failed for the one reason, each in the words of the network.
  if (cause === 'network' && /[（；]/.test(error)) return NETWORK_PROBLEM
  const [, step = '', reason = ''] = /^(\p{Script=Han}+：)?(.*)$/su.exec(error) ?? []
  return step + readable(reason)
}

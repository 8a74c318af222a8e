/** The one wording of a failed request, whichever screen shows it. */
import { BUTTONS, NOT_ACCEPTED } from '../../common/names'
import { isChinese } from '../../common/text/chinese'
import { plainMessage } from '../bridge'
import { causeOf, reasonOf, SERVICES, serviceOf } from './serviceFailures'

function messageOf(error: unknown): string {
  const own = (error as { message?: unknown } | null | undefined)?.message
  return plainMessage(typeof own === 'string' && own ? own : String(error))
}

/** The English of networks and services is meant for programmers; only a number helps a grown-up to look further. */
function readable(message: string): string {
  const status = /^(?:语音合成 |批改接口 )?HTTP (\d{3})\b|server response: (\d{3})$/
    .exec(message)
    ?.slice(1)
    .find(Boolean)
  // What a service wrote may follow our own words.
  if (!status && isChinese(message))
    return message.replace(/HTTP \d{3} [{[<][^]*$/, NOT_ACCEPTED).replace(/：\s*[{[<][^]*$/, '')
  const told = reasonOf(message)?.told
  if (status) return `${told ?? NOT_ACCEPTED}（HTTP ${status}）`
  return told ?? (/[a-z]{3}/.test(message) ? '服务出了错，请过一会儿再试' : message)
}

/** What a refused key or an empty account ends with, until a grown-up has changed something. */
function refusal(message: string): string | undefined {
  const cause = reasonOf(message)?.cause
  return cause === 'key' || cause === 'balance' || cause === 'quota'
    ? `请求失败：${SERVICES[serviceOf(message)][cause]}`
    : undefined
}

export function requestErrorText(error: unknown): string {
  const message = messageOf(error)
  if (message.includes('终止')) return `⏹ ${message}`
  const refused = refusal(message)
  if (refused) return refused
  // Keys and networks have nothing to do with a full disk or a busy file.
  if (message.includes('API Key') || /磁盘|文件|占用|没有(?:读出来|写出回答|保存)/.test(message))
    return message
  // No key and no account mends the network, whose words may stand behind our own.
  if (/[a-z]{4}/i.test(message) && reasonOf(message)?.cause === 'network')
    return `请求失败：${reasonOf(message)!.told}。`
  if (message.startsWith('语音识别失败')) {
    // The service's number and its English tell a pupil nothing.
    return `🎤 ${message.replace(/（\d+）|：[ -~]+(?=（|$)/g, '')}（识别模型高峰期可能拥堵，稍后重试或先用文字输入）`
  }
  if (causeOf(message) === 'words') return `请求失败：${NOT_ACCEPTED}，请换个说法再问。`
  return `请求失败：${readable(message)}。可在"设置 → ${BUTTONS.testConnection}"中排查（Key / 模型 / 余额）`
}

/** Why background work failed: it names the step in our words, and may then quote a service. Without a full stop. */
export function jobErrorText(error: string): string {
  const refused = refusal(error)
  if (refused) return refused.replace(/^请求失败：|。$/g, '')
  const reason = reasonOf(error)
  if (reason?.cause === 'answer') return reason.told
  // Several steps then failed for the one reason, each in the words of the network or a service.
  if (reason && /[（；]|JSON/.test(error) && /[a-z]{4}/i.test(error)) return reason.told
  const [, step = '', cause = ''] = /^(\p{Script=Han}+：)?(.*)$/su.exec(error) ?? []
  return step + readable(cause)
}

/** Why services refuse or don't answer: how each cause is known, what a pupil reads, and what a grown-up does. */
import { BUTTONS, NOT_ACCEPTED, SETTING, settingsPlace } from '../../common/names'
import { USED_UP } from '../../common/text/usedUp'

/**
 * The three services have separate keys and consoles, so a refusal has to be put down to one of
 * them before a pupil can be told which key to look at.
 */
export type Service = 'chat' | 'speech' | 'marking'
/**
 * Two entries of `REASONS` share 'model', so a cause does not lead back to a single entry or a
 * single text.
 */
export type Cause =
  'key' | 'balance' | 'quota' | 'model' | 'right' | 'busy' | 'late' | 'network' | 'answer' | 'words'

/**
 * One way to recognise a failure, with the two texts that follow from it.
 */
interface Reason {
  cause: Cause
  /**
   * Tested against the whole message, not only its beginning, so an HTTP code or an error name may
   * stand anywhere in it.
   */
  pattern: RegExp
  /** Without a full stop: it stands inside other sentences. */
  told: string
  /** Shown beside the connection test, with the keys above it. */
  advice: string
}

/**
 * What differs from service to service. The first three are whole sentences that end in a full
 * stop, unlike `told`, which is put inside others.
 */
interface Refusals {
  key: string
  balance: string
  quota: string
  /** Where its key comes from. */
  keyAdvice: string
}

/**
 * The record type demands an entry for each member of `Service`, so a new service doesn't compile
 * until its texts are written.
 */
export const SERVICES: Readonly<Record<Service, Refusals>> = {
  chat: {
    key: 'API Key 无效，请打开「设置」检查并重新填写 API Key。',
    balance: '请检查大模型服务余额，及时充值。',
    quota:
      '大模型的用量到了上限，等一等也不会好。请大人到火山方舟控制台的「开通管理」里开通付费，或调高限额。',
    keyAdvice: '火山方舟没有接受这把 Key。请到控制台的「API Key 管理」里重新复制，整段粘贴到上面，再测一次。',
  },
  speech: {
    key: `语音 API Key 无效，请打开「设置」检查并重新填写「${SETTING.speechKey}」那一把。`,
    balance: '请检查语音服务余额，及时充值。',
    quota: '语音服务的免费额度用完了，等一等也不会好。请大人到豆包语音控制台开通正式版。',
    keyAdvice: `豆包语音没有接受「${SETTING.speechKey}」那一把 Key。它要在豆包语音控制台里创建，和方舟的不通用。请重新复制，整段粘贴到上面，再测一次。`,
  },
  marking: {
    key: `卷面批改的 API Key 无效，请打开「设置」检查并重新填写「${SETTING.markingKey}」那一把。`,
    balance: '请检查卷面批改的余额，及时充值。',
    quota: '卷面批改的用量到了上限，等一等也不会好。请大人到联网问答 Agent 的控制台开通付费，或调高限额。',
    keyAdvice:
      '卷面批改没有接受它的 Key。它要在联网问答 Agent 的控制台里创建，和方舟的不通用。请重新复制，整段粘贴到上面。',
  },
}

/** The first one that fits counts. */
const REASONS: readonly Reason[] = [
  {
    cause: 'key',
    pattern:
      /(?:HTTP|server response:)\s*401|AuthenticationError|Unauthorized|InvalidApiKey|invalid[\s_-]*api[\s_-]*key|api[\s_-]*key.{0,40}(?:invalid|incorrect)/i,
    told: 'Key 无效，请大人在「设置」里检查',
    advice: '',
  },
  {
    cause: 'balance',
    pattern:
      /AccountOverdueError|AccountArrears|ArrearageError|InsufficientBalance|insufficient[\s_-]*(?:balance|quota)|overdue[\s_-]*balance|HTTP\s*402\b|余额不足|欠费/i,
    told: '账户欠费了，请大人充值',
    advice: `Key 没有问题，是账户欠费了。请打开上面的「${BUTTONS.costs}」充值，再测一次。`,
  },
  {
    cause: 'quota',
    pattern: USED_UP,
    told: '用量到了上限，请大人到控制台开通付费或调高限额',
    advice:
      'Key 没有问题，是免费额度用完了，或者到了自己设的限额。请到它的控制台开通付费或调高限额，再测一次。',
  },
  {
    cause: 'model',
    pattern: /ModelNotOpen/i,
    told: '要用的模型还没有开通，请大人到火山方舟控制台的「开通管理」里开通',
    advice: '要用的模型还没有开通。请到火山方舟控制台的「开通管理」里开通它，再测一次。',
  },
  {
    cause: 'model',
    pattern: /(?<!批改接口 |语音合成 )HTTP 404\b/i,
    told: `要用的模型没有开通，或者名称写错了，请大人到「${settingsPlace('model')}」里检查`,
    advice: `要用的模型没有开通，或者名称写错了。请到「${settingsPlace('model')}」核对名称；没有写错，就到火山方舟控制台的「开通管理」里开通它。然后再测一次。`,
  },
  {
    cause: 'right',
    pattern: /(?:HTTP|server response:) 403\b/i,
    told: '这把 Key 还不能用这项服务，请大人到控制台开通',
    advice: '这把 Key 还不能用下面打 ✕ 的服务。请到它的控制台开通，再测一次。',
  },
  {
    cause: 'busy',
    pattern:
      /(?:HTTP|server response:) (?:429|5\d\d)\b|不是 JSON|(?:internal|server|service)[\s_-]*(?:server|service)?[\s_-]*(?:error|busy|overloaded|unavailable)/i,
    told: '服务正忙，请过一会儿再试',
    advice: '服务正忙，或者这段时间用得太多。不用改 Key，过几分钟再测一次。',
  },
  {
    cause: 'late',
    pattern: /timeout|timed out|aborted|没有回应/i,
    told: '等待超时，一直没有回应，请再试一次',
    advice: '服务一直没有回应。不用改 Key，请看看网络是不是太慢，过一会儿再测一次。',
  },
  {
    cause: 'network',
    pattern:
      /fetch failed|socket|terminated|network|ECONN|ENOTFOUND|EAI_AGAIN|server response: [23]\d\d\b|换一个网络/i,
    told: '网络没有连上，请检查网络后再试',
    advice: '没有连上服务。请先看看这台电脑能不能上网，日期对不对，再测一次。',
  },
  {
    cause: 'answer',
    pattern: /没有按(?:格式产出|要求返回)|没(?:返回|有给出)有效的/,
    told: '老师这次没有答完整，请再试一次',
    advice: '',
  },
  {
    // Words that it takes from nobody. Photos that it doesn't take can be left out.
    cause: 'words',
    pattern: /HTTP 4\d\d\b(?![^]*image)[^]*(?:sensitive|inappropriate)/i,
    told: NOT_ACCEPTED,
    advice: '',
  },
]

/**
 * Order decides when several patterns fit: "HTTP 403 AccountOverdueError" is 'balance', because
 * that entry stands before the one for 403. Put a narrow pattern before a broad one. A message
 * that fits nothing gives undefined. A pattern here must not carry the `g` flag, as `test` would
 * then remember its position between calls.
 */
export const reasonOf = (message: string): Reason | undefined =>
  REASONS.find(({ pattern }) => pattern.test(message))

export const causeOf = (message: string): Cause | undefined => reasonOf(message)?.cause

/** Which key a failure is about; the speech and the marking client name themselves. */
export function serviceOf(message: string): Service {
  // Asked first, and anywhere in the message, so that marking wins when both would fit.
  if (/批改(?:接口|服务)/.test(message)) return 'marking'
  // The speech names count only at the very start or right after a full-width colon, so a chat
  // message that merely mentions 语音 further on stays with 'chat'. Chat is also what remains when
  // no service is named.
  return /(?:^|：)(?:语音|流式识别)/.test(message) ? 'speech' : 'chat'
}

/**
 * For a refused key the entry's own advice is empty, and the service's text takes its place: "批改接口
 * HTTP 401" gives the `keyAdvice` of marking. The answer is undefined for an unknown failure and
 * an empty string for 'answer' and 'words', so a caller has to expect both.
 */
export function adviceFor(message: string): string | undefined {
  const reason = reasonOf(message)
  return reason?.cause === 'key' ? SERVICES[serviceOf(message)].keyAdvice : reason?.advice
}

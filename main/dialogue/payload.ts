import type { HistoryTurn } from '../../common/records/conversation'
import type { MessagePart, ModelMessage, ModelSlots } from '../../common/records/settings'

export const EMPTY_MESSAGE = '消息内容为空，未发送'

/** The images of one turn; older callers send a single one as a bare text. */
export function toImageList(images: unknown): string[] {
  const list: unknown[] = Array.isArray(images) ? images : [images]
  return list.filter((image): image is string => typeof image === 'string' && image !== '')
}

export const system = (content: string): ModelMessage => ({ role: 'system', content })

/** The images of a turn, ready for a model, with a hole for each that can't be opened. */
export type Photos = readonly (string | undefined)[]

/** The pupil's turn. The images come first, or the model explains them and leaves the words aside. */
export function userTurn(photos: Photos, text: string): ModelMessage {
  const images = photos.flatMap((url): MessagePart[] =>
    url ? [{ type: 'image_url', image_url: { url } }] : [],
  )
  return { role: 'user', content: [...images, { type: 'text', text }] }
}

/** Says how several images of one turn are counted, and which the model doesn't see; nothing of one, which needs no number. */
export function imageCount(photos: Photos): string[] {
  const n = photos.length
  if (n < 2) return []
  const places = (isThere: boolean) =>
    photos.flatMap((photo, at) => (!!photo === isThere ? [at + 1] : [])).join('、')
  const gone = places(false)
  if (!gone) return [`本轮共 ${n} 张图，按上面顺序分别为第 1 张到第 ${n} 张`]
  return [
    `本轮共 ${n} 张图，其中第 ${gone} 张打不开，你看不到，要用到时请学生重新发；上面的是第 ${places(true)} 张`,
  ]
}

/** Earlier turns as the page sends them; whoever is not the pupil is the tutor. */
export function earlierTurns(history: HistoryTurn[] | undefined): ModelMessage[] {
  return (history ?? []).map(({ role, text }) => ({
    role: role === 'user' ? 'user' : 'assistant',
    content: text,
  }))
}

export type QuestionKind = 'judge' | 'calc' | 'default'

const JUDGING = new RegExp(
  [
    '对不对|对吗|对么|是否正确|正确吗|[算做写]得对|对还是错',
    '错在哪|哪里错|哪错[了啦]|什么地方错|有没有错|有没有问题|有没有算错|验算',
    '判断.{0,6}[对错]|检查一下.{0,8}[对错]|这题.{0,4}对',
  ].join('|'),
)
const CALCULATING = /等于多少|得多少|是多少|算出|计算|化简|解方程|结果是|结果为|求/

export function classifyQuestion(text: string): QuestionKind {
  if (JUDGING.test(text ?? '')) return 'judge'
  return CALCULATING.test(text ?? '') ? 'calc' : 'default'
}

interface ModelPick {
  model: string
  /** True when the judging slot was taken. */
  switched: boolean
}

/** Judging and calculating go to a model of their own where one is set. */
export function pickModelFor(why: QuestionKind, models: Pick<ModelSlots, 'llm' | 'llmJudge'>): ModelPick {
  const judge = why === 'default' ? '' : (models.llmJudge ?? '').trim()
  return judge ? { model: judge, switched: true } : { model: models.llm, switched: false }
}

/** Two equal questions in a row are legal: the pupil may have asked twice. */
const DUP_RUN_COLLAPSE_AT = 3

interface CollapseResult {
  messages: ModelMessage[]
  /** The longest run of equal pupil turns. */
  maxRun: number
  dropped: number
  /** The beginning of the text of that run. */
  sample: string
}

function keyOf({ content }: ModelMessage): string {
  return typeof content === 'string' ? content.replace(/\s+/g, '') : JSON.stringify(content ?? '')
}

/**
 * Folds every run of three or more equal pupil turns into its first. A page that sends the current question
 * twice would otherwise let the model say that it was asked three times.
 */
export function collapseDuplicateUserTurns(messages: ModelMessage[]): CollapseResult {
  const kept: ModelMessage[] = []
  let run = { key: '', count: 0, start: 0 }
  let maxRun = 0
  let sample = ''
  for (const message of messages) {
    if (message.role !== 'user') {
      run = { key: '', count: 0, start: 0 }
      kept.push(message)
      continue
    }
    const key = keyOf(message)
    if (key && key === run.key) run.count++
    else run = { key, count: 1, start: kept.length }
    if (run.count > maxRun) {
      maxRun = run.count
      sample = key.slice(0, 24)
    }
    if (run.count >= DUP_RUN_COLLAPSE_AT) kept.length = run.start + 1
    else kept.push(message)
  }
  const dropped = messages.length - kept.length
  return { messages: dropped ? kept : messages, maxRun, dropped, sample }
}

import type { ModelMessage, ModelSlots, ThinkSlot } from '../../common/records/settings'
import { resolveSlot } from '../../common/settings/slots'
import {
  classifyQuestion,
  imageCount,
  pickModelFor,
  userTurn,
  type Photos,
  type QuestionKind,
} from './payload'

/** Requests whose answer is long by nature. */
const LONG_CONTENT_RE =
  /总结|梳理|整理|归纳|知识点|图谱|思维导图|大纲|提纲|详细|讲解|讲透|全册|整册|单元|章节|对比|表格|做成网页|html|卡片/

export interface Turn {
  text: string
  images: Photos
  preferFast: boolean
}

export interface TurnPlan {
  model: string
  /** Where the model's thinking switch and effort stand. */
  slot: ThinkSlot
  /** The model that would have served without the one for judging. */
  usual: string
  switched: boolean
  kind: QuestionKind
  maxTokens: number
}

export function planTurn({ text, images, preferFast }: Turn, models: ModelSlots): TurnPlan {
  const kind = classifyQuestion(text)
  const pictured = images.length > 0
  const usual = resolveSlot(models, pictured ? 'vision' : preferFast ? 'llmFast' : 'llm')
  const judge = pickModelFor(kind, models)
  const switched = judge.switched && !pictured
  return {
    kind,
    switched,
    usual: usual.model,
    model: switched ? judge.model : usual.model,
    slot: switched ? 'llmJudge' : usual.slot,
    // A ceiling for a model whose thinking may count against it. A call that asks for a summary needs the room too.
    maxTokens: LONG_CONTENT_RE.test(text) ? 16384 : preferFast && !pictured ? 4096 : 8192,
  }
}

/** The pupil's turn; `note` says whether its images are new. No question is ever made up for the pupil. */
export function pupilTurn({ text, images }: Turn, note: string): ModelMessage {
  if (images.length === 0) return { role: 'user', content: text }
  const order = imageCount(images).map((count) => `（${count}；学生提到"第 N 张"时按这个顺序对）`)
  return userTurn(images, [note, ...order, `学生本轮的提问：${text}`].join('\n'))
}

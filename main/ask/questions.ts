import type { HistoryTurn } from '../../common/records/conversation'
import type { ModelMessage } from '../../common/records/settings'
import { logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { guardDuplicateUserTurns } from '../dialogue/duplicateTurns'
import { earlierTurns, EMPTY_MESSAGE, system } from '../dialogue/payload'
import { planTurn, pupilTurn } from '../dialogue/turnPlan'
import { unseenNote } from '../dialogue/unseen'
import { visionModelOf } from '../marking/visionModel'
import type { PromptId } from '../prompts/catalog'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import {
  analysisModel,
  analysisThinkingParam,
  isStemSubject,
  lectureThinkSlot,
  stemVisionModel,
  thinkingParamsFor,
} from '../services/slots'
import { questionPhotos } from './photos'
import { streamMaterialAsk } from './stream'

const MAX_TOKENS = 8192
const ONLY_IMAGES = '（学生只发了图，没有写要求——按图片内容回答）'

interface Question {
  reqId: string
  question: string
  /** What the question is about, as text; the page has measured it. */
  material: string
  history?: HistoryTurn[]
}

interface BoardQuestion extends Question {
  images?: string[] | string
  /** False when the images of an earlier question are carried on. */
  imageFresh?: boolean
  subject?: string
  /** Its answers are no secret any more. */
  explained?: boolean
}

/** Answers a question about one page of an assignment's board. */
export async function askBoard(from: Asker, ask: BoardQuestion): Promise<string> {
  const started = Date.now()
  const settings = requireChatKey()
  const { reqId, history, subject, explained = false, imageFresh = true } = ask
  const question = String(ask.question ?? '')
  const material = String(ask.material ?? '')
  const images = await questionPhotos(settings, ask, imageFresh)
  if (!question.trim() && images.length === 0) throw new Error(EMPTY_MESSAGE)

  const pictured = images.length > 0
  const words = pictured && !question.trim() ? ONLY_IMAGES : question
  const note = resolvePrompt(imageFresh ? 'chat.imageNote.fresh' : 'chat.imageNote.reused')
  const turn = pupilTurn({ text: words, images, preferFast: false }, note)
  // A guess that the pupil wants an answer would contradict what he is here for.
  const guard = explained ? socraticGuardFor('') : socraticGuardFor(question, pictured)
  const messages = withMaterial('chat.tutor', material, [guard, unseenNote()], history, turn)

  const plan = planTurn({ text: question, images: [], preferFast: false }, settings.models)
  const model = pictured ? visionModelOf(settings, subject) : plan.model
  const slot = pictured ? lectureThinkSlot(settings, subject) : plan.slot
  const instead = !pictured && plan.switched ? `(判题档，原 ${plan.usual})` : ''
  const special = pictured && isStemSubject(subject) && stemVisionModel(settings) ? '（数理化专用）' : ''
  logLine(
    'kb',
    `开始 model=${model}${instead}${special} 档=${plan.kind} 资料=${material.length}字 图=${images.length}张 ` +
      `历史=${history?.length ?? 0}条 问="${question.slice(0, 24)}"`,
  )
  return streamMaterialAsk({
    sender: from,
    reqId,
    client: createLLMClient(settings, '本页答疑'),
    messages: guardDuplicateUserTurns(messages, 'kb:ask'),
    model,
    maxTokens: MAX_TOKENS,
    ...thinkingParamsFor(settings, slot),
    logTag: 'kb',
    logExtra: `资料=${material.length}字${pictured ? ` 图=${images.length}张` : ''}`,
    started,
  })
}

interface ReportQuestion extends Question {
  /** The beginning of the reply, which is then written on with the same facts at hand. */
  partial?: string
}

/** Answers a question about the learning report from facts that the page has counted. */
export async function askReport(from: Asker, ask: ReportQuestion): Promise<string> {
  const started = Date.now()
  const settings = requireChatKey()
  const { reqId, history } = ask
  const question = String(ask.question ?? '')
  const facts = String(ask.material ?? '')
  if (!question.trim()) throw new Error(EMPTY_MESSAGE)

  const turn: ModelMessage = { role: 'user', content: question }
  // It is about the work that is done, never about a task that is still to be solved.
  const messages = withMaterial('report.analyst', facts, [socraticGuardFor('')], history, turn)
  if (ask.partial) {
    const goOn = resolvePrompt('chat.continue')
    messages.push({ role: 'assistant', content: ask.partial }, { role: 'user', content: goOn })
  }
  const model = analysisModel(settings)
  logLine(
    'report',
    `开始 model=${model} 事实=${facts.length}字 历史=${history?.length ?? 0}条 问="${question.slice(0, 24)}"`,
  )
  return streamMaterialAsk({
    sender: from,
    reqId,
    client: createLLMClient(settings, '学情报告·问老师'),
    messages: guardDuplicateUserTurns(messages, 'report:ask'),
    model,
    maxTokens: MAX_TOKENS,
    ...analysisThinkingParam(settings),
    logTag: 'report',
    logExtra: `事实=${facts.length}字`,
    started,
  })
}

/** The rules come after persona and material, so that neither can set them aside. */
function withMaterial(
  persona: PromptId,
  material: string,
  rules: string[],
  history: HistoryTurn[] | undefined,
  turn: ModelMessage,
): ModelMessage[] {
  return [
    system(resolvePrompt(persona)),
    ...(material ? [system(material)] : []),
    ...rules.map(system),
    ...earlierTurns(history),
    turn,
  ]
}

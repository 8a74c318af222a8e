import type { HistoryTurn } from '../../common/records/conversation'
import type { ModelMessage } from '../../common/records/settings'
import { resolveSlot } from '../../common/settings/slots'
import { questionPhotos } from '../ask/photos'
import { streamMaterialAsk } from '../ask/stream'
import { imagesKB, logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { guardDuplicateUserTurns } from '../dialogue/duplicateTurns'
import { earlierTurns, EMPTY_MESSAGE, imageCount, system, userTurn, type Photos } from '../dialogue/payload'
import { seconds } from '../dialogue/streamed'
import { unseenNote } from '../dialogue/unseen'
import { readImageAsModelInput } from '../images/modelImage'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { lectureModel, lectureThinkSlot, thinkingParamsFor } from '../services/slots'
import { askBriefly } from '../dialogue/attempts'
import { progressIn } from './progress'

interface CompanionRequest {
  reqId: string
  question: string
  /** What the page knows about the assignment and the time spent on it. */
  context: string
  history?: HistoryTurn[]
  images?: string[] | string
  /** Raised by a timer of the page, not by the pupil. */
  auto?: boolean
  /** False when the images of the turn before are attached again. */
  imageFresh?: boolean
  subject?: string
}

/** One sentence or two from the teacher at the pupil's side. */
export async function askCompanion(from: Asker, request: CompanionRequest): Promise<string> {
  const started = Date.now()
  const settings = requireChatKey()
  const { reqId, history, auto = false, imageFresh = false, subject } = request
  const question = request.question ?? ''
  const facts = request.context ?? ''
  const images = await questionPhotos(settings, request, imageFresh)
  const pictured = images.length > 0
  if (!question.trim() && !pictured) throw new Error(EMPTY_MESSAGE)

  const { model, slot } = pictured
    ? { model: lectureModel(settings, subject), slot: lectureThinkSlot(settings, subject) }
    : resolveSlot(settings.models, 'llmFast')
  const messages = [
    system(resolvePrompt('companion.tutor')),
    ...(facts ? [system(facts)] : []),
    // A reminder of the page must not be taken for a request for the answer.
    system(auto ? socraticGuardFor('') : socraticGuardFor(question, pictured)),
    system(unseenNote()),
    ...earlierTurns(history),
    companionTurn(question, images, imageFresh),
  ]
  const special = slot === 'visionStem' ? '（数理化专用）' : ''
  const reused = pictured && !imageFresh ? '（沿用上轮）' : ''
  logLine(
    'companion',
    `开始 model=${model}${special} 事实=${facts.length}字 图=${images.length}张/${imagesKB(images)}KB${reused} ` +
      `历史=${history?.length ?? 0}条 问="${question.slice(0, 24)}"`,
  )
  return streamMaterialAsk({
    sender: from,
    reqId,
    client: createLLMClient(settings, '作中陪伴'),
    messages: guardDuplicateUserTurns(messages, 'companion:ask'),
    model,
    // One or two spoken sentences; more room only lets the model ramble.
    maxTokens: 1024,
    ...thinkingParamsFor(settings, slot),
    logTag: 'companion',
    logExtra: `事实=${facts.length}字`,
    started,
  })
}

function companionTurn(question: string, images: Photos, fresh: boolean): ModelMessage {
  if (images.length === 0) return { role: 'user', content: question }
  const lines = [
    ...imageCount(images).map((count) => `${count}。`),
    ...(fresh ? [] : [resolvePrompt('chat.imageNote.reused')]),
    question.trim()
      ? `学生本轮的提问：${question}`
      : '学生发来一张题图，请先读图、再按陪伴口径引导，不直接给答案。',
  ]
  return userTurn(images, lines.join('\n'))
}

/** Reads from a photo of the desk how far the pupil has got: "第3题", or nothing. */
export async function companionProgress(image: string): Promise<string> {
  const settings = requireChatKey()
  const { model, slot } = resolveSlot(settings.models, 'visionExtract')
  const started = Date.now()
  const messages = [
    system(resolvePrompt('companion.progress')),
    userTurn([await readImageAsModelInput(image)], '学生此刻做到了第几题？'),
  ]
  const reply = await askBriefly(createLLMClient(settings, '过程进度'), messages, {
    model,
    maxTokens: 512,
    ...thinkingParamsFor(settings, slot),
  })
  const result = progressIn(reply)
  const took = seconds(Date.now() - started)
  logLine('companion', `过程进度 model=${model} ${took}s ${result || '（识别不出）'}`)
  return result
}

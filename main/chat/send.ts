import type { HistoryTurn } from '../../common/records/conversation'
import type { ModelMessage } from '../../common/records/settings'
import { SPOKEN_ASK } from '../../common/text/spokenAsk'
import { logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { guardDuplicateUserTurns } from '../dialogue/duplicateTurns'
import { earlierTurns, EMPTY_MESSAGE, system } from '../dialogue/payload'
import { ReplyEvents, runStreamed, withoutLoop } from '../dialogue/streamed'
import { turnImages } from '../dialogue/turnImages'
import { planTurn, pupilTurn, type Turn } from '../dialogue/turnPlan'
import { unseenNote } from '../dialogue/unseen'
import type { StreamOpHandle } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { thinkingParamsFor } from '../services/slots'
import { assignmentContext } from './assignmentContext'
import { LoopWatch } from './loopWatch'
import { TurnLog } from './turnLog'

const LIMITS = {
  idleMs: 90_000,
  idleMsg: '等待回复超过 90 秒仍无新内容，已自动终止；可能是网络波动，请重试',
  hardMs: 600_000,
  hardMsg: '这次回复超过 10 分钟仍未结束，已自动终止（题目太大可先拍单题）',
}

export interface ChatRequest {
  text: string
  /** Earlier turns, without this one. */
  history?: HistoryTurn[]
  images?: string[] | string
  /** Without it the reply comes whole and no events are sent. */
  reqId?: string
  /** A spoken turn that wants a quick answer. */
  preferFast?: boolean
  /** False when the images of an earlier turn are carried on. */
  imageFresh?: boolean
  /** The day that the conversation belongs to; it may have begun yesterday. */
  sessionDate?: string
}

/** Answers one turn of the pupil's chat. */
export async function sendChat(from: Asker, request: ChatRequest): Promise<string> {
  const settings = requireChatKey()
  const { history, reqId, preferFast = false } = request
  const text = request.text ?? ''
  const images = await turnImages(request.images, reqId, request.imageFresh === false)
  if (!text.trim() && images.length === 0) throw new Error(EMPTY_MESSAGE)

  const turn = { text, images, preferFast }
  const messages = await turnMessages(request, turn)
  const plan = planTurn(turn, settings.models)
  const client = createLLMClient(settings, '聊一聊')
  const events = new ReplyEvents(from, reqId)
  const loop = new LoopWatch()
  const log = new TurnLog(plan, turn, history?.length ?? 0)

  const ask = async ({ ac, touch }: StreamOpHandle) => {
    const onReasoning = () => {
      touch()
      log.thought()
    }
    const onDelta = (piece: string) => {
      touch()
      if (loop.accepts(piece)) events.delta(piece)
      else ac.abort()
      // After the piece has left: the pupil is waiting for it.
      log.word()
    }
    try {
      const reply = await client.chat(messages, {
        model: plan.model,
        maxTokens: plan.maxTokens,
        ...thinkingParamsFor(settings, plan.slot),
        signal: ac.signal,
        ...(events.wanted && { onReasoning, onDelta }),
        onFinish: (reason) => {
          log.finish = reason
          events.finish(reason)
        },
      })
      return withoutLoop(reply, events, '尾部长重复')
    } catch (error) {
      // Ending a loop aborts the call too, but what came before it is a sound answer.
      if (!loop.hit) throw error
      const { text: kept } = loop.hit
      logLine('chat', `打转已终止，返回已生成部分 ${kept.length}字（原始 ${loop.text.length}字）`)
      events.finish('repeat')
      return kept
    }
  }
  return runStreamed({ reqId, ...LIMITS }, ask, {
    failed: (message) => log.failed(loop.text.length, message),
    ended: () => log.ended(loop.text.length, loop.hit !== null),
  })
}

async function turnMessages(
  { history, imageFresh, sessionDate }: ChatRequest,
  turn: Turn,
): Promise<ModelMessage[]> {
  const { text, images } = turn
  const note = resolvePrompt(imageFresh ? 'chat.imageNote.fresh' : 'chat.imageNote.reused')
  const homework = await assignmentContext(sessionDate)
  // With the photo that the tutor has asked for he says nothing: what he wants he has said before.
  const wish = text.trim() || (history?.findLast(({ role }) => role === 'user')?.text ?? '')
  const messages = [
    system(resolvePrompt('chat.tutor')),
    ...(homework ? [system(homework)] : []),
    ...(turn.preferFast ? [system(SPOKEN_ASK)] : []),
    system(socraticGuardFor(wish, images.length > 0)),
    system(unseenNote()),
    ...earlierTurns(history),
    pupilTurn(turn, note),
  ]
  return guardDuplicateUserTurns(messages, 'chat:send')
}

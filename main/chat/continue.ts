/*
 * Asks a model to go on after a partial reply and streams the new text to the page. The request
 * holds the tutor prompt, the material, the guard and the history, then the partial text as the
 * assistant's own turn and a prompt to continue. Whether there are images decides the model, its
 * thinking settings and how the question is written into the history. Key, material and images are
 * settled before runStreamed is called, so the limits cover only the model's request.
 */
import { BUTTONS } from '../../common/names'
import type { ContinuedTurn, HistoryTurn } from '../../common/records/conversation'
import type { ModelMessage } from '../../common/records/settings'
import { logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { earlierTurns, system, type Photos } from '../dialogue/payload'
import { ReplyEvents, runStreamed, seconds, withoutLoop } from '../dialogue/streamed'
import { turnImages } from '../dialogue/turnImages'
import { pupilTurn } from '../dialogue/turnPlan'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import {
  lectureModel,
  lectureThinkSlot,
  analysisModel,
  analysisThinkingParam,
  thinkingParamsFor,
} from '../services/slots'
import { assignmentContext } from './assignmentContext'

/**
 * The messages spell the limits out by hand (90_000 ms is 90 seconds, 360_000 ms is 6 minutes), so
 * change both together; limits.test.ts checks the idle text.
 */
const LIMITS = {
  idleMs: 90_000,
  idleMsg: `继续生成超过 90 秒没有新内容，已自动终止；可再点一次「${BUTTONS.continue}」`,
  hardMs: 360_000,
  hardMsg: '继续生成超过 6 分钟仍未结束，已自动终止',
}

/** Writes on from where a reply hit its budget; the page appends the answer to the same message. */
export async function continueReply(
  from: Asker,
  partial: string,
  history: HistoryTurn[] = [],
  reqId?: string,
  turn: ContinuedTurn = {},
): Promise<string> {
  const settings = requireChatKey()
  if (!partial?.trim()) throw new Error('没有可继续的内容')
  const client = createLLMClient(settings, '继续生成')
  // The homework is loaded only when `material` is undefined. An empty string counts as given:
  // nothing is loaded, and no material message is sent.
  const { material = await assignmentContext(), subject } = turn
  const images = await turnImages(turn.images, reqId, true)
  const pictured = images.length > 0
  const model = pictured ? lectureModel(settings, subject) : analysisModel(settings)
  const thinking = pictured
    ? thinkingParamsFor(settings, lectureThinkSlot(settings, subject))
    : analysisThinkingParam(settings)
  const events = new ReplyEvents(from, reqId)
  const started = Date.now()
  let characters = 0
  let finish = ''

  return runStreamed(
    { reqId, ...LIMITS },
    async ({ ac, touch }) => {
      logLine(
        'chat',
        `续写 开始 model=${model} 已写=${partial.length}字 历史=${history.length}条 图=${images.length}张`,
      )
      const messages = [
        system(resolvePrompt('chat.tutor')),
        ...(material ? [system(material)] : []),
        // Without a first guess: this request is no new question.
        system(socraticGuardFor('')),
        ...withImages(history, images, turn.imageFresh),
        { role: 'assistant' as const, content: partial },
        { role: 'user' as const, content: resolvePrompt('chat.continue') },
      ]
      // Each piece renews the idle limit. When no events are wanted this is not passed on, and the
      // closing log line then counts 0 characters.
      const onDelta = (piece: string) => {
        touch()
        characters += piece.length
        events.delta(piece)
      }
      const reply = await client.chat(messages, {
        model,
        maxTokens: 8192,
        ...thinking,
        signal: ac.signal,
        // A model may think for minutes before it writes on.
        ...(events.wanted && { onReasoning: touch, onDelta }),
        onFinish: (reason) => {
          // Kept for the closing log line, which says "unknown" if the request ends without a
          // reason.
          finish = reason
          events.finish(reason)
        },
      })
      // Runs on the finished text, so a repeated tail may already have been streamed; the returned
      // text is the one without it.
      return withoutLoop(reply, events, '续写的尾部重复')
    },
    {
      failed: (message) => `续写 失败 ${Date.now() - started}ms 字数=${characters} err=${message}`,
      ended: () =>
        `续写 结束 总耗时=${seconds(Date.now() - started)}s 新增=${characters}字 finish=${finish || 'unknown'}`,
    },
  )
}

/** The question stands at the end of the history; its images are shown with it once more. */
function withImages(history: HistoryTurn[], images: Photos, isFresh = true): ModelMessage[] {
  if (images.length === 0) return earlierTurns(history)
  // With text in the last pupil turn, that turn is dropped below and rebuilt with the images, so
  // the question appears once. With no such text the whole history stays, and the images follow in
  // a turn of their own.
  const last = history.at(-1)
  // One that was asked with images alone is not among them.
  const text = last?.role === 'user' ? last.text : ''
  const note = resolvePrompt(isFresh ? 'chat.imageNote.fresh' : 'chat.imageNote.reused')
  return [
    ...earlierTurns(text ? history.slice(0, -1) : history),
    pupilTurn({ text, images, preferFast: false }, note),
  ]
}

import type { ModelMessage } from '../../common/records/settings'
import { todayStr } from '../../common/time/date'
import { resolveSlot } from '../../common/settings/slots'
import { cut } from '../../common/text/cut'
import { streamMaterialAsk } from '../ask/stream'
import { logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { imageCount, system, userTurn, type Photos } from '../dialogue/payload'
import { turnImages } from '../dialogue/turnImages'
import { noVisionModel, visionModelOf } from '../marking/visionModel'
import { recordOpOnce } from '../ledgers/opLog'
import { SAFETY_RULE } from '../prompts/safety'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { thinkingParamsFor } from '../services/slots'

const DEFAULT_ROLE = '你是给基础薄弱的学生讲题的辅导老师。'
const ONLY_PHOTOS = '学生只发来了作答的照片，请先读图，再按上面的口径处理。'
const NOTHING_ASKED = '这一道题没有留下题干，讲不了'
const MAX_TOKENS = 8192
const DETAIL_CHARS = 40

interface MasterRequest {
  reqId: string
  /** The whole question, as the page has put it together. */
  ask: string
  /** Who the model is for this request. */
  role: string
  /** Of what the pupil wrote. */
  images?: string[] | string
  studied?: string
}

/** One request about one wrong item, without a history: an explanation, exercises, or the check of an answer. */
export async function askWrongMaster(from: Asker, request: MasterRequest): Promise<string> {
  const started = Date.now()
  const settings = requireChatKey()
  const { reqId } = request
  const text = String(request.ask ?? '').trim()
  const photos = await turnImages(request.images, reqId)
  if (!text && photos.length === 0) throw new Error(NOTHING_ASKED)

  // A text model would judge the handwriting unseen.
  if (photos.length > 0 && !visionModelOf(settings)) throw noVisionModel('看手写的作答')
  const { model, slot } = resolveSlot(settings.models, photos.length > 0 ? 'vision' : 'llm')
  logLine('wm', `开始 model=${model} 内容=${text.length}字 图=${photos.length}张`)
  const reply = await streamMaterialAsk({
    sender: from,
    reqId,
    client: createLLMClient(settings, '学透这道题'),
    messages: [
      system(String(request.role ?? '').trim() || DEFAULT_ROLE),
      // The text is the page's own, so it can't be the pupil who asks for an answer.
      system(socraticGuardFor('')),
      // A check hears what the pupil says now.
      ...(request.studied ? [] : [system(SAFETY_RULE)]),
      lastTurn(text, photos),
    ],
    model,
    maxTokens: MAX_TOKENS,
    ...thinkingParamsFor(settings, slot),
    logTag: 'wm',
    logExtra: `内容=${text.length}字`,
    started,
  })
  if (!request.studied) return reply
  const asked = text ? `「${cut(text, DETAIL_CHARS)}」` : '（只发了图）'
  // Its pages are several requests, and one study.
  void recordOpOnce({
    id: `op_master_${todayStr()}_${request.studied}`,
    action: 'wrong.master',
    result: 'ok',
    trigger: 'manual',
    detail: photos.length ? `${asked} · 图 ${photos.length} 张` : asked,
  })
  return reply
}

function lastTurn(text: string, photos: Photos): ModelMessage {
  if (photos.length === 0) return { role: 'user', content: text }
  const words = text ? `学生本轮的内容：${text}` : ONLY_PHOTOS
  return userTurn(photos, [...imageCount(photos).map((count) => `${count}。`), words].join('\n'))
}

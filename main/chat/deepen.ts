/*
 * Answers a question with the slow model, which gets text only. Photos are marked and loaded
 * first, then turned into text one after another, and the transcripts are put into the question
 * together with a note on whether the images are new. Reading, loading the homework and the final
 * answer all run inside one streamed operation and share its time limits. The page sees reading
 * progress, then the deep phase, then the pieces of the answer.
 */
import { isCutOff } from '../../common/replies/finish'
import { resolveSlot, thinkSwitchOf } from '../../common/settings/slots'
import { logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { guardDuplicateUserTurns } from '../dialogue/duplicateTurns'
import { earlierTurns, system, toImageList } from '../dialogue/payload'
import { ReplyEvents, runStreamed, seconds, withoutLoop } from '../dialogue/streamed'
import { turnPhotos } from '../dialogue/turnImages'
import { unseenNote } from '../dialogue/unseen'
import type { StreamOpHandle } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { thinkingParamsFor } from '../services/slots'
import { assignmentContext } from './assignmentContext'
import { marksOf, readImages } from './readImages'
import type { ChatRequest } from './send'

/** Wide, because neither the reading of images nor the model's thinking sends anything to the page. */
const LIMITS = {
  idleMs: 300_000,
  idleMsg: '深度推理等待超过 300 秒仍无新内容，已自动终止；可稍后重试',
  hardMs: 900_000,
  hardMsg: '深度推理超过 15 分钟仍未结束，已自动终止（可改拍单题，或先用日常回答）',
}
const MAX_TOKENS = 16384
/** He has had the short hint already. */
const EXPLAIN =
  '学生这一轮点了「深度推理」，是来听完整讲解的：命中 A 或 B 时，用这一条代替第 2～4 条，话也不必短。讲透要用的知识和方法，把一道换了数字或句子的同类题从头做到尾，最后请他照着做原题。'

/** Answers an earlier question again, at full depth; images are first read into text by another model. */
export async function deepenReply(from: Asker, request: ChatRequest): Promise<string> {
  const settings = requireChatKey()
  const { history = [], reqId, imageFresh = false } = request
  const text = request.text ?? ''
  const client = createLLMClient(settings, '深度推理')
  const { model, slot } = resolveSlot(settings.models, 'llmDeep')
  const asked = toImageList(request.images)
  // Runs parallel to `asked`: the mark at an index belongs to the image at that index.
  const marks = await marksOf(asked)
  const images = await turnPhotos(asked, reqId, !imageFresh)
  // Blank text is fine as long as there is an image, and the other way round.
  if (!text.trim() && images.length === 0) throw new Error('没有可重新回答的内容')

  const events = new ReplyEvents(from, reqId)
  const started = Date.now()
  const took = () => seconds(Date.now() - started)
  let characters = 0

  const ask = async (operation: StreamOpHandle) => {
    const { ac, touch } = operation
    // Looked up by `raw`, not by position in `images`. With `asked` [a, b] and only b in `images`,
    // this still picks the second mark. `raw` must be the unchanged entry of `asked`: otherwise
    // indexOf gives -1 and the mark is undefined, which the `!` hides from the type checker.
    const pictures = images.map((image) => ({ ...image, mark: marks[asked.indexOf(image.raw)]! }))
    const readings = await readImages(pictures, settings, client, events, operation)
    // A failed load gives an empty string, and the homework message is then left out.
    const homework = await assignmentContext(request.sessionDate)
    // Sent only after the readings and the homework are there, so the page never goes back from
    // the deep phase to reading.
    events.deep()
    const messages = [
      system(resolvePrompt('chat.deepTutor')),
      // The question may be about homework that only the answer before knew.
      ...(homework ? [system(homework)] : []),
      system(`${socraticGuardFor(text, images.length > 0)}\n${EXPLAIN}`),
      system(unseenNote()),
      ...earlierTurns(history),
      { role: 'user' as const, content: deepQuestion(text, readings, imageFresh) },
    ]
    // Only for the log line; the request takes its thinking settings from the slot below.
    const thinking = thinkSwitchOf(settings.models, 'llmDeep') ? '' : '(关闭思考)'
    logLine(
      'chat',
      `深度·生成 开始 model=${model}${thinking} maxTokens=${MAX_TOKENS} ` +
        `历史=${history.length}条 文本="${text.slice(0, 24)}"`,
    )
    const onDelta = (piece: string) => {
      touch()
      events.delta(piece)
      // Must come before the count is raised, since a count of 0 is what marks the first piece.
      if (characters === 0) logLine('chat', `深度·首字 ${took()}s model=${model}`)
      characters += piece.length
    }
    // No cut in the middle: the pupil asked for the slow and complete answer.
    const reply = await client.chat(guardDuplicateUserTurns(messages, 'chat:deepen'), {
      model,
      maxTokens: MAX_TOKENS,
      ...thinkingParamsFor(settings, slot),
      signal: ac.signal,
      ...(events.wanted && { onReasoning: touch, onDelta }),
      // Only a cut-off answer is reported here; an ordinary end sends no finish event. The `void`
      // drops the value of the expression.
      onFinish: (reason) => void (isCutOff(reason) && events.finish(reason)),
    })
    // The pupil may have watched the repetitions arrive; the returned text is trimmed, and the
    // page gets its own finish event for that.
    return withoutLoop(reply, events, '深度·尾部重复')
  }
  return runStreamed({ reqId, ...LIMITS }, ask, {
    failed: (message) => `深度·失败 总耗时=${took()}s err=${message}`,
    ended: () => `深度·结束 总耗时=${took()}s 字数=${characters} model=${model}`,
  })
}

/** The question for a model that sees no images; `readings` holds the text of each. */
function deepQuestion(text: string, readings: string[], fresh: boolean): string {
  if (readings.length === 0) return text
  // A single transcript needs no heading. The numbers follow the order of the pictures, and an
  // image that could not be read still holds its place with a placeholder.
  const parts = readings.length > 1 ? readings.map((part, i) => `【第 ${i + 1} 张图】\n${part}`) : readings
  return [
    `【图片转写内容（由读图模型转录，个别地方可能有识别误差）】\n${parts.join('\n\n')}`,
    `【学生的要求】\n${text}`,
    fresh ? '（这些图是学生本轮新发的）' : '（这些图是学生之前发过的旧图，本轮并没有新发图）',
  ].join('\n\n')
}

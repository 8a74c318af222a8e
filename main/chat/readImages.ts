/*
 * Gets a transcript for each picture, from the cache where possible and otherwise from the reading
 * model, and reports progress to the page. Pictures are handled strictly one after another under
 * the caller's abort signal and idle limit. The result has one text per picture in the same order,
 * with a placeholder where an image cannot be opened or read, because the caller numbers the texts
 * by position.
 */
import type { AppSettings } from '../../common/records/settings'
import { isCutOff } from '../../common/replies/finish'
import { resolveSlot } from '../../common/settings/slots'
import { photoMark, transcriptIn } from '../analysis/transcripts'
import { imgKB, logLine } from '../base/log'
import { system, userTurn } from '../dialogue/payload'
import { seconds, type ReplyEvents } from '../dialogue/streamed'
import type { TurnPhoto } from '../dialogue/turnImages'
import type { StreamOpHandle } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import type { SiliconFlowClient } from '../services/llmClient'
import { thinkingParamsFor } from '../services/slots'
import { keepTranscript, transcriptCache, transcriptKey } from './transcriptCache'

const PROGRESS_STEP = 400

interface Picture extends TurnPhoto {
  /**
   * Empty for an image given as a data URL; its `raw` already holds the content, so the cache key
   * differs with it anyway.
   */
  mark: string
}

/** Marks first: an image that is turned while it is read must not keep the old reading. */
export const marksOf = (images: string[]): Promise<string[]> =>
  Promise.all(images.map((image) => (image.startsWith('data:') ? '' : photoMark(image))))

/** Turns each image into text, one request each, so that every reading is tied to its image. */
export async function readImages(
  pictures: Picture[],
  settings: AppSettings,
  client: SiliconFlowClient,
  events: ReplyEvents,
  { ac, touch }: StreamOpHandle,
): Promise<string[]> {
  const { model, slot } = resolveSlot(settings.models, 'visionExtract')
  const texts: string[] = []
  for (const [index, { raw, mark, url }] of pictures.entries()) {
    const i = index + 1
    const place = `第 ${i}/${pictures.length} 张`
    if (!url) {
      texts.push('（这张图打不开，要用到时请学生重新发）')
      continue
    }
    // Model, image and mark all count: a change in one of them means a new reading.
    const key = transcriptKey(model, raw, mark)
    const known = transcriptCache.get(key)
    if (known !== undefined) {
      const saved = `转写=${known.length}字（省掉一次读图）`
      logLine('chat', `深度·读图 命中缓存 第${i}张 ${saved}model=${model}`)
      events.reading(`${place}已缓存（${known.length}字）`)
      texts.push(known)
      continue
    }

    events.reading(`${place}：0字`)
    const started = Date.now()
    logLine('chat', `深度·读图 开始 第${i}/${pictures.length}张 model=${model} image=${imgKB(url)}KB`)
    let read = 0
    let reported = 0
    const request = [
      system(resolvePrompt('chat.deepTranscribe')),
      userTurn([url], '请完整转写这张图片里的全部学习内容。'),
    ]
    // Holds the reason of the latest request, so after a second try it is that one which decides
    // whether the text is kept.
    let finish = ''
    const readImage = async () =>
      transcriptIn(
        await client.chat(request, {
          model,
          maxTokens: 4000,
          ...thinkingParamsFor(settings, slot),
          signal: ac.signal,
          onReasoning: touch,
          onFinish: (reason) => (finish = reason),
          // Always streamed: a long page would outlast the transport's patience for the first header.
          onDelta: (piece) => {
            touch()
            read += piece.length
            // Counts from the last report, not in fixed marks: with pieces of 300 the reports come
            // at 600 and 1200.
            if (read - reported < PROGRESS_STEP) return
            reported = read
            events.reading(`${place}：${read}字`)
          },
        }),
      )
    // An empty result, which a refusal also becomes, is tried once more; there are at most two
    // requests per image.
    const text = (await readImage()) || (await readImage())
    // The idle limit starts afresh for the next image or the answer.
    touch()
    logLine('chat', `深度·读图 完成 ${seconds(Date.now() - started)}s 第${i}张 转写=${text.length}字`)
    // A half reading is good for this answer only.
    if (!isCutOff(finish)) keepTranscript(key, text)
    // The placeholder goes into the answer's question only; the cache was handed the bare text.
    texts.push(text || '（这张图没能识别出来）')
  }
  return texts
}

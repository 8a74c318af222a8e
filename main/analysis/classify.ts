import type { ClassifiedGroup } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import { MAX_IMAGES_PER_CALL, planBatches } from './batches'
import { logRetry } from '../jobs/reporting'
import { logLine } from '../base/log'
import { readPhotoForModel } from '../images/modelImage'
import { runAnalysisOp } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { transcribeModel, transcribeThinkingParam } from '../services/slots'
import { askAgain } from './askAgain'
import { mergeClassifiedGroups, parseClassifiedGroups } from './groups'

/**
 * Subject and title are large enough to be read on a page of this size. Whole photos would keep the pupil waiting for
 * half a minute on a slow line.
 */
const SORTING_SIDE = 1280

/** Sorts photos into suggested assignments; stores nothing. A photo that can't be opened is in none of them. */
export async function classifyPhotos(images: string[] | undefined): Promise<ClassifiedGroup[]> {
  const settings = requireChatKey()
  if (!images?.length) return []
  const limit = { timeoutMs: 6 * 60_000, timeoutMsg: '照片识别超时，请重试' }
  return runAnalysisOp(limit, (signal) => sortPhotos(settings, images, signal))
}

/** The same inside of work that has a limit of its own. */
export async function sortPhotos(
  settings: AppSettings,
  images: readonly string[],
  signal: AbortSignal,
): Promise<ClassifiedGroup[]> {
  const client = createLLMClient(settings, '照片分类')
  const batches = planBatches(images)
  logLine('analysis', `分类开始 共${images.length}张 → ${batches.length}批（单批≤${MAX_IMAGES_PER_CALL}）`)
  const replies: ClassifiedGroup[][] = []
  let offset = -MAX_IMAGES_PER_CALL
  for (const batch of batches) {
    offset += MAX_IMAGES_PER_CALL
    const read = await Promise.all(batch.map((name) => readPhotoForModel(name, SORTING_SIDE)))
    signal.throwIfAborted()
    const photos = read.filter((photo) => photo !== undefined)
    const places = read.flatMap((photo, i) => (photo === undefined ? [] : [offset + i]))
    if (places.length < batch.length)
      logLine('analysis', `分类跳过 ${batch.length - places.length} 张打不开的照片`)
    if (places.length === 0) continue
    const ask = () =>
      client.chatWithImages(resolvePrompt('assignment.classify'), photos, {
        model: transcribeModel(settings),
        maxTokens: 2000,
        ...transcribeThinkingParam(settings),
        json: true,
        signal,
      })
    const sort = async () => {
      const reply = await withRetry(ask, { signal, onRetry: logRetry('分类') })
      return parseClassifiedGroups(reply, places.length)
    }
    let sorted = await sort()
    // Nothing sorted at all is a reply that went wrong, not a strange set of photos.
    if (sorted.missing.length === places.length) {
      sorted = (await askAgain(sort, sorted.parseOk || replies.length > 0, signal)) ?? sorted
    }
    const placesOf = (indexes: number[]) => indexes.map((index) => places[index]!)
    logGaps({ ...sorted, missing: placesOf(sorted.missing) })
    replies.push(sorted.groups.map((group) => ({ ...group, imageIndexes: placesOf(group.imageIndexes) })))
  }
  const merged = mergeClassifiedGroups(replies)
  const list = merged.map(({ subject, type, imageIndexes }) => `${subject}/${type}(${imageIndexes.length}张)`)
  logLine('analysis', `分类完成 ${merged.length} 组：${list.join(' ')}`)
  return merged
}

function logGaps({ missing, parseOk }: { missing: number[]; parseOk: boolean }): void {
  if (missing.length > 0) {
    logLine('analysis', `分类对账：补 ${missing.length} 张"未识别"占位（序号 ${missing.join(',')}）`)
  }
  if (!parseOk) logLine('analysis', '分类结果解析失败，整批降级为"未识别"占位（照片不丢）')
}

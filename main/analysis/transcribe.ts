import { isOwnText } from '../../common/assignment/ownText'
import {
  PAGE_CUT,
  PAGE_UNREAD,
  pagesStale,
  photoBroken,
  withoutPageNotes,
} from '../../common/assignment/pageNotes'
import { isRecited } from '../../common/assignment/types'
import type { Assignment, TranscriptCache } from '../../common/records/assignment'
import { CANCELLED, type Job } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import { isCutOff } from '../../common/replies/finish'
import { unsavedWork } from '../base/dataLife'
import { logLine } from '../base/log'
import { readPhotoForModel } from '../images/modelImage'
import type { JobContext } from '../jobs/runner'
import { resolvePrompt } from '../settings/resolvePrompt'
import type { SiliconFlowClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { transcribeModel, transcribeThinkingParam } from '../services/slots'
import { mapPool } from './batches'
import { askAgain } from './askAgain'
import { progressLabel } from './names'
import { trimTailRepetition } from './reply'
import { logRetry } from '../jobs/reporting'
import {
  pageMarker,
  photoMark,
  reusableTexts,
  standingTexts,
  transcriptIn,
  type ReadPages,
} from './transcripts'

/** Room for a full page; with more, the model starts to explain what it copied. */
const TRANSCRIBE_MAX_TOKENS = 4000
/** The service slows larger bursts down. */
export const TRANSCRIBE_CONCURRENCY = 3
/** Characters of live text that are sent to the pages together, about two lines. */
const STREAM_FLUSH = 48
const PROGRESS_STEP = 400

/**
 * What jobs read that then failed, by the photos' bytes. It can't stand among the stored readings, whose photos count
 * as pages that the homework's text already has.
 */
const unsavedTexts = unsavedWork<string>()

const unsavedKey = (mark: string, recite: boolean) => (recite ? `recite ${mark}` : mark)

/** To be called once the text is stored. */
export function forgetUnsaved({ marks = [], recite }: TranscriptCache): void {
  for (const mark of marks) unsavedTexts().delete(unsavedKey(mark, !!recite))
}

/**
 * Whoever asks for nothing but a reading of the photos that were read last was not content with it. What follows by
 * itself when one of them was deleted wants the text without it; and a job that had stored its reading when the
 * application ended wants no other.
 */
function wantsAnew(
  { meta, createdAt }: Job,
  { images, transcripts, contentReadAt = 0, analysisStatus }: Assignment,
): boolean {
  const isSameList = transcripts?.names.join('\n') === images.before.join('\n')
  const isStored = analysisStatus === 'running' && contentReadAt > createdAt
  return !!meta?.contentOnly && (!!meta.force || isSameList) && !isStored
}

/** Reads the photos of the task into text, in their order. Photos that were read before cost nothing. */
export async function transcribeImages(
  client: SiliconFlowClient,
  s: AppSettings,
  assignment: Assignment,
  ctx: JobContext,
  job: Job,
  total: number,
  emit?: (chunk: string) => void,
): Promise<ReadPages> {
  const { images, transcripts, type } = assignment
  const names = images.before
  const recite = isRecited(type)
  const prompt = resolvePrompt(recite ? 'assignment.transcribeRecite' : 'assignment.transcribe')
  const marks = await mapPool(names, TRANSCRIBE_CONCURRENCY, photoMark)
  const earlier = reusableTexts(transcripts, names, marks, recite)
  const isAnew = wantsAnew(job, assignment) && earlier.every((text) => text !== undefined)
  const unsaved = unsavedTexts()
  const known = earlier.map(
    (text, i) => unsaved.get(unsavedKey(marks[i]!, recite)) ?? (isAnew ? undefined : text),
  )
  const texts = known.map((text) => text ?? '')
  /** What the next pass may take over: no page that was refused or cut off. */
  const kept = [...texts]
  const unread = names.flatMap((name, i) => (known[i] === undefined ? [{ name, i }] : []))
  const broken = new Set<number>()
  /** The pupil's own text stays in any case, so that no page of it is in danger. */
  const standing = isOwnText(assignment) ? [] : standingTexts(assignment)
  /** Pages whose new reading was worse than none, so that they keep the earlier one. */
  const stale: number[] = []
  const count = names.length
  let done = count - unread.length
  let streamed = 0
  const report = (phase: string) => ctx.progress(done, total, progressLabel(job.kind, done, total, phase))
  if (done > 0) {
    logLine('analysis', `转写缓存命中 ${done}/${count} 张（省去重复读图）`)
    report(`读图 ${done}/${count}（已缓存）`)
  }

  const pages =
    emit &&
    new PageOrder(
      unread.map(({ i }) => i),
      emit,
    )
  await mapPool(unread, TRANSCRIBE_CONCURRENCY, async ({ name, i }) => {
    const live = new LiveText(i, pages?.of(i), (received) => report(`读图 ${i + 1}/${count}·${received}字`))
    const reply = await readPhoto(client, s, prompt, name, live, ctx.signal)
    pages?.end(i)
    if (reply.isBroken) broken.add(i)
    streamed += live.received
    if (reply.isWhole && marks[i]) unsaved.set(unsavedKey(marks[i], recite), reply.text)
    // A photo that comes in after another one has failed belongs to no job any more.
    if (ctx.signal.aborted) throw new Error(CANCELLED)
    const former = standing?.[i] ?? ''
    const half = former.endsWith(PAGE_CUT) ? withoutPageNotes(former).trim() : ''
    const whole = half ? earlier[i] : former || earlier[i]
    kept[i] = reply.isWhole ? reply.text : (whole ?? '')
    if (!reply.isWhole && whole) stale.push(i + 1)
    texts[i] = kept[i] || (half.length > reply.text.length ? half : reply.text)
    done++
    logLine(
      'analysis',
      `转写完成 第${i + 1}/${count}张 ${reply.seconds}s 字数=${reply.text.length}` +
        (reply.finish && ` finish=${reply.finish}`),
    )
    report(`读图 ${done}/${count}`)
  })
  if (emit) {
    logLine('analysis', `边识别边输出 已上屏 ${streamed} 字（0 = 本轮全部命中转写缓存，没读图）`)
  }
  if (count > 0 && texts.every((text) => !text)) {
    throw new Error(
      broken.size === count ? photoBroken(1) : '照片里的内容没能识别出来。请换一张清楚、端正的照片再试一次',
    )
  }
  const unreadable = kept.flatMap((text, i) => (text ? [] : [i + 1]))
  // Nobody can tell what of the text would be missing then. Whatever was read is known to the next try.
  if (!standing && unreadable.length > 0) throw new Error(pagesStale(unreadable))
  const withNote = (text: string, i: number) => {
    if (text) return `${text}\n${PAGE_CUT}`
    return broken.has(i) ? '' : PAGE_UNREAD
  }
  return {
    texts: texts.map((text, i) => (kept[i] ? text : withNote(text, i))),
    cache: { names: [...names], texts: kept, marks, ...(recite && { recite: true }) },
    ...(stale.length > 0 && { problem: pagesStale(stale) }),
  }
}

/** Photos are read side by side, but their text appears page after page. */
class PageOrder {
  private readonly held = new Map<number, string>()
  private readonly ended = new Set<number>()

  constructor(
    private readonly waiting: number[],
    private readonly emit: (chunk: string) => void,
  ) {}

  of(page: number): (chunk: string) => void {
    return (chunk) => {
      if (page === this.waiting[0]) this.emit(chunk)
      else this.held.set(page, (this.held.get(page) ?? '') + chunk)
    }
  }

  end(page: number): void {
    this.ended.add(page)
    while (this.ended.has(this.waiting[0]!)) {
      this.waiting.shift()
      const text = this.held.get(this.waiting[0]!)
      if (text) this.emit(text)
    }
  }
}

/** One photo's text on its way to the pages: in chunks, under its page number, with a note at each new start. */
class LiveText {
  received = 0
  private reported = 0
  private held = ''
  private started = false

  constructor(
    readonly index: number,
    private readonly emit: (chunk: string) => void = () => {},
    private readonly progress: (received: number) => void,
  ) {}

  add(piece: string): void {
    if (!this.started) this.emit(`\n\n${pageMarker(this.index)}\n`)
    this.started = true
    this.received += piece.length
    this.held += piece
    if (this.held.length >= STREAM_FLUSH) this.flush()
    if (this.received - this.reported < PROGRESS_STEP) return
    this.reported = this.received
    this.progress(this.received)
  }

  flush(): void {
    if (this.held) this.emit(this.held)
    this.held = ''
  }

  restart(): void {
    this.flush()
    this.emit(`\n\n（第 ${this.index + 1} 张识别中断，正在重试…）\n`)
  }
}

interface Reading {
  text: string
  /** The photo was read to its end. */
  isWhole: boolean
  /** The photo's file is gone or damaged. */
  isBroken?: boolean
  finish: string
  seconds: string
}

/** Reads a photo; what was refused or cut off is asked for once more, the latter with more room. */
async function readPhoto(
  client: SiliconFlowClient,
  s: AppSettings,
  prompt: string,
  name: string,
  live: LiveText,
  signal: AbortSignal,
): Promise<Reading> {
  if (signal.aborted) throw new Error(CANCELLED)
  const start = Date.now()
  const image = await readPhotoForModel(name)
  if (!image) return { text: '', isWhole: false, isBroken: true, finish: 'broken', seconds: '0' }
  const read = (maxTokens: number) => readOnce(client, s, prompt, image, live, signal, maxTokens)
  let found = await read(TRANSCRIBE_MAX_TOKENS)
  if (!found.isWhole) {
    live.restart()
    const room = (found.text ? 2 : 1) * TRANSCRIBE_MAX_TOKENS
    const again = await askAgain(() => read(room), found.text !== '', signal)
    if (again && (again.isWhole || again.text.length > found.text.length)) found = again
  }
  return { ...found, seconds: ((Date.now() - start) / 1000).toFixed(1) }
}

async function readOnce(
  client: SiliconFlowClient,
  s: AppSettings,
  prompt: string,
  image: string,
  live: LiveText,
  signal: AbortSignal,
  maxTokens: number,
): Promise<Omit<Reading, 'seconds'>> {
  const page = live.index + 1
  const noteRetry = logRetry(`转写第 ${page} 张`)
  let finish = ''
  const request = () =>
    client.chatWithImage(prompt, image, {
      model: transcribeModel(s),
      ...transcribeThinkingParam(s),
      maxTokens,
      signal,
      onDelta: (piece) => live.add(piece),
      onFinish: (reason) => (finish = reason),
    })
  const reply = await withRetry(request, {
    attempts: 3,
    signal,
    onRetry: (...failure) => {
      noteRetry(...failure)
      live.restart()
    },
  })
  live.flush()
  const { text, dropped } = trimTailRepetition(reply, finish)
  if (dropped > 0) {
    const details = `finish=${finish || 'unknown'}，${reply.length}→${text.length}字`
    logLine('analysis', `⚠️转写跑飞：第 ${page} 张尾部重复 ${dropped} 行已剪（${details}）`)
  }
  const own = transcriptIn(text)
  // A loop fills the reply up to its limit when the page has long been read.
  return { text: own, isWhole: own !== '' && (!isCutOff(finish) || dropped > 0), finish }
}

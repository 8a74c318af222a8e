import { tabName } from '../../common/names'
import { photoBroken } from '../../common/assignment/pageNotes'
import type { HomeworkMarkReply } from '../../common/bridge/contract'
import type { Assignment, HomeworkMark, HomeworkMarkPage, MarkUsage } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import { opSubject } from '../jobs/reporting'
import { dataLife, keyOf, unsavedWork } from '../base/dataLife'
import { storedFileText } from '../base/diskError'
import { readPhotoForModel } from '../images/modelImage'
import { appendOp } from '../ledgers/opLog'
import { recordToken } from '../ledgers/tokenLog'
import { KEY_OPENING } from '../services/chatKey'
import { isRetryableError } from '../services/retry'
import { isKeyOpening } from '../settings/secrets'
import { getSettings } from '../settings/store'
import { fetchAssignment, patchAssignment } from '../store/assignments'
import {
  accessOf,
  cacheCorrectedImage,
  handInPage,
  markCredsProblem,
  marksOf,
  PageAnswered,
  TaskRefused,
  type MarkAccess,
  type MarkedPage,
  type MarkTask,
} from './markClient'
import { buildQuestions, type PageResults } from './markReply'
import { withFailure, withVerdicts } from './verdicts'

export const ASSIGNMENT_GONE = '找不到这份作业，可能已经被删掉了'

interface Marked {
  page: HomeworkMarkPage
  results?: PageResults['results']
  usage?: MarkUsage
  isBroken?: true
}

/** Pages of markings that then failed, or couldn't be stored. */
const paidPages = unsavedWork<Marked>()
/** Those that the service was still at work with when the network was lost. */
const paidTasks = unsavedWork<MarkTask>()

const sumOf = (usages: readonly (MarkUsage | undefined)[]): MarkUsage | undefined =>
  usages.reduce(
    (sum, usage) =>
      sum && usage
        ? {
            prompt: sum.prompt + usage.prompt,
            completion: sum.completion + usage.completion,
            total: sum.total + usage.total,
          }
        : (sum ?? usage),
    undefined,
  )

/** Has a page marked, which may be with the service since an earlier try. */
async function marksFor(
  photo: string,
  access: MarkAccess,
  onPoll: () => void,
  signal: AbortSignal,
): Promise<MarkedPage> {
  const key = keyOf(photo)
  const tasks = paidTasks()
  const marksOfTask = async (task: MarkTask) => {
    tasks.set(key, task)
    try {
      const marks = await marksOf(task, access, onPoll, signal)
      tasks.delete(key)
      return marks
    } catch (error) {
      // Without a network, a key or money the page is still being marked, and the next try asks for it. A new key may
      // belong to somebody else, who never gets it.
      const isOver = error instanceof PageAnswered || task.key !== access.key
      if (isOver && !isRetryableError(error)) tasks.delete(key)
      throw error
    }
  }
  const earlier = tasks.get(key)
  if (earlier) {
    try {
      return await marksOfTask(earlier)
    } catch (error) {
      // Refused in the next try too, the task is gone. A refused key or account lets no page be handed in either.
      if (!(error instanceof TaskRefused) || isRetryableError(error)) throw error
    }
  }
  return marksOfTask(await handInPage(photo, access, signal))
}

/** Whether an earlier marking of the same photos found something. */
const hasFound = (earlier: HomeworkMark | null | undefined, { pages }: HomeworkMark): boolean =>
  !!earlier?.questions.length &&
  earlier.pages.map(({ source }) => source).join() === pages.map(({ source }) => source).join()

interface MarkProgress {
  phase: 'submit' | 'poll' | 'done'
  /** Place of the photo in the list. */
  page: number
  pages: number
}

/**
 * Has the photos of the finished work marked, one after the other: the service's rate limit makes parallel
 * pages no faster.
 */
async function markHomework(
  assignment: Assignment,
  settings: AppSettings,
  onProgress: (progress: MarkProgress) => void,
  signal: AbortSignal,
): Promise<{ mark: HomeworkMark; sent: string[] }> {
  const problem = markCredsProblem(settings)
  if (problem) throw new Error(problem)
  const access = accessOf(settings)
  const ts = Date.now()
  const begun = performance.now()
  let usage: MarkUsage | undefined
  const report = (error?: string) =>
    recordToken({
      ts,
      kind: 'homework-mark',
      capability: '卷面批改',
      provider: 'ark-agent',
      model: access.botId,
      promptTokens: usage?.prompt ?? null,
      completionTokens: usage?.completion ?? null,
      totalTokens: usage?.total ?? null,
      latencyMs: Math.round(performance.now() - begun),
      success: error === undefined,
      ...(error !== undefined && { error: error.slice(0, 200) }),
    })

  try {
    const photos = assignment.images?.after ?? []
    if (photos.length === 0)
      throw new Error(`这份作业还没有上交照片（先在「${tabName('submit', assignment.type)}」页上传）`)
    const marked: Marked[] = []
    const earlier = paidPages()
    const sent: string[] = []
    // A photo that the pupil takes away meanwhile is neither paid for nor shown.
    const isThere = async (photo: string) =>
      (await fetchAssignment(assignment.id))?.images.after.includes(photo) !== false
    for (const [page, source] of photos.entries()) {
      if (!(await isThere(source))) continue
      const progress = (phase: MarkProgress['phase']) => onProgress({ phase, page, pages: photos.length })
      progress('submit')
      const photo = await readPhotoForModel(source)
      if (!photo) {
        // The pane says that it doesn't open.
        marked.push({ page: { source }, isBroken: true })
        continue
      }
      const key = keyOf(photo)
      sent.push(key)
      const known = earlier.get(key)
      if (known) {
        marked.push({ ...known, page: { ...known.page, source } })
        continue
      }
      const reply = await marksFor(photo, access, () => progress('poll'), signal)
      const corrected = await cacheCorrectedImage(reply.imageUrl)
      const done: Marked = {
        page: { source, ...(corrected && { corrected }), ...(!reply.isFinal && { unfinished: true }) },
        results: reply.results,
        usage: reply.usage,
      }
      marked.push(done)
      if (reply.isFinal) earlier.set(key, done)
      usage = sumOf([usage, reply.usage])
    }
    onProgress({ phase: 'done', page: photos.length - 1, pages: photos.length })
    const there = await Promise.all(marked.map(({ page }) => isThere(page.source)))
    const kept = marked.filter((_, i) => there[i])
    if (kept.length === 0) throw new Error('批改时照片都被删掉了，传上新照片再批改')
    if (kept.every(({ isBroken }) => isBroken)) throw new Error(photoBroken(1))
    const pages = kept.map(({ page }) => page)
    const questions = buildQuestions(kept.map(({ results }, page) => ({ page, results })))
    report()
    // With what an earlier try has paid for.
    const told = sumOf(marked.map((one) => one.usage))
    return { mark: { pages, questions, at: Date.now(), ...(told && { usage: told }) }, sent }
  } catch (error) {
    report(storedFileText(error))
    throw error
  }
}

type Listener = (progress: MarkProgress) => void

const running = new Map<string, { listeners: Listener[]; reply: Promise<HomeworkMarkReply> }>()

/** Each marking is paid for, so whoever asks while one runs follows that one and gets its answer. */
export function markAndStore(id: string, onProgress: Listener): Promise<HomeworkMarkReply> {
  const run = running.get(id)
  if (run) {
    run.listeners.push(onProgress)
    return run.reply
  }
  const listeners = [onProgress]
  const reply = markOnce(id, (progress) => listeners.forEach((listener) => listener(progress))).finally(() =>
    running.delete(id),
  )
  running.set(id, { listeners, reply })
  return reply
}

/** Marks an assignment and stores the outcome, a failure too, so that its reason is there without paying again. */
async function markOnce(id: string, onProgress: Listener): Promise<HomeworkMarkReply> {
  // Stored with the homework, it would stand there when the key has long been open. The chat key may stand in.
  if (isKeyOpening('homework') || isKeyOpening('llm')) throw new Error(KEY_OPENING)
  const life = dataLife()
  const assignment = await fetchAssignment(id)
  if (!assignment) throw new Error(ASSIGNMENT_GONE)
  const store = (marked: (current: Assignment) => HomeworkMark) =>
    patchAssignment(id, (current) => {
      life.throwIfAborted()
      return { homeworkMark: marked(current) }
    })
  const log = (result: 'ok' | 'fail', detail: string) =>
    appendOp({
      at: Date.now(),
      ...opSubject(assignment),
      action: 'hw.mark',
      result,
      trigger: 'manual',
      detail,
    })

  let stored: Assignment | null = null
  let failure: string | undefined
  try {
    const { mark, sent } = await markHomework(assignment, getSettings(), onProgress, life)
    const isWorse = mark.questions.length === 0 && hasFound(assignment.homeworkMark, mark)
    if (!isWorse) stored = await store((current) => withVerdicts(current, mark))
    // Whoever has everything marked anew wants to know it anew.
    for (const key of sent) paidPages().delete(key)
    if (isWorse) throw new Error('这次没有批出题目，还是原来的结果。请看看照片清不清楚，再试一次')
  } catch (error) {
    const why = (failure = storedFileText(error))
    stored = await store((current) => withFailure(current, Date.now(), why))
  }
  // Deleted while the service was at work: there is nothing left that could show the result.
  const mark = stored?.homeworkMark
  if (!mark) throw new Error(ASSIGNMENT_GONE)
  if (failure !== undefined) {
    log('fail', failure.slice(0, 160))
    return { ok: false, mark, error: failure }
  }
  log('ok', `${mark.pages.length} 页 / ${mark.questions.length} 题`)
  return { ok: true, mark }
}

import { BUTTONS } from '../../common/names'
import { DEFAULT_AUTO_EXEC, resolveAutoExec } from '../../common/assignment/types'
import { photoBroken } from '../../common/assignment/pageNotes'
import { dropBrokenEnd } from '../../common/lecture/growing'
import { findHeadings } from '../../common/lecture/html'
import { parseLectureNav } from '../../common/lecture/report'
import { isSameQuestion } from '../../common/lecture/sameQuestion'
import { applyLectureVerification } from '../../common/lecture/verify'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import type { WrongItem } from '../../common/records/study'
import { whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { broadcastDataChanged } from '../base/windows'
import { readPhotoForModel } from '../images/modelImage'
import type { JobRun } from '../jobs/kinds'
import type { JobContext } from '../jobs/runner'
import { appendOp } from '../ledgers/opLog'
import type { SiliconFlowClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { lectureModel, lectureThinkingParam } from '../services/slots'
import { fetchAssignment, patchAssignment } from '../store/assignments'
import { loadWrongItems, replaceWrongItems } from '../store/wrongItems'
import { askAgain } from './askAgain'
import { gradeModeOf, gradePromptOf, type GradeMode } from './gradeMode'
import { peek } from './lanes'
import { progressLabel } from './names'
import { heartbeat, logRetry, opSubject, triggerOf } from '../jobs/reporting'
import { hasQuestions, readReportPage, withoutLastQuestion, type ReportPage } from './reportPage'
import { ReportPublisher } from './reportPublisher'
import { buildCopyErrorsFromReport, buildWrongFromReport, wrongItemId } from './wrongFromReport'

/** Enough for one page, since right answers get a short entry; with less, pages break off. */
const PAGE_MAX_TOKENS = 6144

const log = (message: string) => logLine('analysis', message)

interface GradeWork {
  client: SiliconFlowClient
  settings: AppSettings
  assignment: Assignment
  photos: string[]
  mode: GradeMode
  ctx: JobContext
  job: Job
}

/** Turns the photos of finished work into the report on the board, and a paper's report into wrong items. */
export const runGrade: JobRun = async (client, settings, assignment, ctx, job) => {
  const photos = assignment.images?.after ?? []
  if (photos.length === 0) throw new Error('这份作业还没有上传答后的照片')
  const start = Date.now()
  const switches = job.meta?.force ? DEFAULT_AUTO_EXEC : resolveAutoExec(assignment, settings)
  const mode = gradeModeOf(assignment.type)
  const work = { client, settings, assignment, photos, mode, ctx, job }
  report(work, 0, mode.startPhase)
  const model = lectureModel(settings, assignment.subject)
  log(`作后检查开始 类型=${mode.type} model=${model} 答后照片=${photos.length}张`)

  let lists: AssignmentPatch = {}
  if (switches.lectureReport) {
    const written = await writeReport(work).catch((error: unknown) => {
      throw new Error(`讲评报告没生成：${errorText(error).slice(0, 140)}`, { cause: error })
    })
    lists = await renewLists(written, mode, assignment.id)
  } else {
    log('这趟没有讲评报告 → 错题库保持原样（不清空、不重建）')
  }
  const done = { ...lists, analysisStatus: 'done', jobId: job.id } as const
  // Deleted meanwhile: there is nothing left to explain.
  if (!(await patchAssignment(assignment.id, done))) return
  if (switches.lectureReport && switches.lectureWrong && mode.isPaper) void queueWrongLecture(assignment.id)
  const seconds = ((Date.now() - start) / 1000).toFixed(1)
  log(`讲评完成 ${seconds}s 报告=${switches.lectureReport ? '已生成' : '未生成'}`)
}

function report({ ctx, job, photos }: GradeWork, done: number, phase: string): void {
  ctx.progress(done, photos.length, progressLabel(job.kind, done, photos.length, phase))
}

interface Written {
  html: string
  /** Every page is there to its end. */
  isWhole: boolean
}

interface Report {
  html: string
  /** The photos whose page isn't there to its end. */
  unread: string[]
  /** By heading, the photos up to the one that shows the question. */
  photosOf: ReadonlyMap<string, string[]>
}

/** Makes the report, shows it as it grows and answers its final text. */
async function writeReport(work: GradeWork): Promise<Report> {
  const { assignment, photos, mode, ctx, job } = work
  const publisher = new ReportPublisher(assignment.id, ctx)
  const prompt = gradePromptOf(mode.type, assignment.subject)
  const written = await Promise.all(
    photos.map(async (name, i) => {
      const page = await writePage(work, prompt, name, i)
      // A page that only says what is missing must not replace an earlier report by itself.
      if (page.isUsable) publisher.put(i, page.html)
      else publisher.hold(i, page.html)
      report(work, i + 1, `第 ${i + 1} 页讲评完成`)
      return page
    }),
  )
  // What the pupil took away while the model was reading it is no work of his any more.
  const left = (await fetchAssignment(assignment.id))?.images.after ?? photos
  photos.forEach((name, i) => {
    if (!left.includes(name)) publisher.drop(i)
  })
  if (!photos.some((name, i) => written[i]?.isUsable && left.includes(name))) {
    const broken = written.findIndex(({ isBroken }) => isBroken)
    throw new Error(broken < 0 ? '模型这次各页都没有按格式产出讲评' : photoBroken(broken + 1))
  }
  const pages = publisher.text

  const { html, downgraded } = applyLectureVerification(pages)
  if (downgraded > 0) log(`作后检查 ${downgraded} 道题结论与过程不一致，已降级为存疑`)
  const shown = photos.filter((name) => left.includes(name))
  const stored = await publisher.finish(html, shown)
  log(`作后检查报告 共${photos.length}页 ${mode.kind}=${pages.length}字 分发了${publisher.count}次`)
  if (stored) {
    appendOp({
      at: Date.now(),
      ...opSubject(assignment),
      action: 'lecture.report',
      result: 'ok',
      trigger: triggerOf(job),
      detail: `${mode.kind} ${pages.length} 字（${photos.length} 页）`,
    })
  }
  const photosOf = new Map(
    publisher.named.flatMap((page, i) =>
      parseLectureNav(page).map(({ heading }) => [heading, shown.slice(0, i + 1)] as const),
    ),
  )
  const unread = shown.filter((name) => !written[photos.indexOf(name)]!.isWhole)
  return { html, unread, photosOf }
}

/** The HTML of one page. What the model didn't write is asked for once more; what is missing then is said there. */
async function writePage(
  work: GradeWork,
  prompt: string,
  name: string,
  i: number,
): Promise<Written & { isUsable: boolean; isBroken?: boolean }> {
  const { isPaper } = work.mode
  const isUsable = (page: ReportPage | null): page is ReportPage =>
    !!page?.html && (!isPaper || hasQuestions(page.html))
  const image = await readPhotoForModel(name)
  if (!image) {
    log(`讲评·第 ${i + 1} 张照片打不开，跳过`)
    return { html: note(i, `${photoBroken(i + 1)}。`), isWhole: false, isUsable: false, isBroken: true }
  }
  const ask = async (request: string) => {
    const { reply, isCut } = await askForPage(work, request, image, i + 1)
    const read = readReportPage(reply)
    const page = read && { ...read, isCut: read.isCut || (isCut && !reply.includes('```')) }
    if (!isUsable(page)) log(`讲评·第 ${i + 1} 页没抠到讲评，回复开头：${peek(reply)}`)
    return page
  }

  let page = await ask(prompt)
  if (!isUsable(page) || page.isCut) {
    const begun = isPaper && isUsable(page) ? withoutLastQuestion(page.html) : null
    const request = begun ? `${prompt}\n\n${restOf(begun.last)}` : prompt
    const more = await askAgain(() => ask(request), isUsable(page), work.ctx.signal)
    page = isUsable(more) ? withMore(page, begun?.html ?? '', more) : (page ?? more)
  }
  if (!isUsable(page)) return { html: note(i, MISSING), isWhole: false, isUsable: false }
  if (!page.isCut) return { html: page.html, isWhole: true, isUsable: true }
  return { html: `${dropBrokenEnd(page.html)}\n${note(i, CUT)}`, isWhole: false, isUsable: true }
}

const CUT = `这一页后面的内容这次没有写完。想看完整的，可以点「${BUTTONS.generate}」再检查一次。`
const MISSING = `这一页没能检查出来。要是上面有作业，可以点「${BUTTONS.generate}」再检查一次；照片不清楚的话，先重新拍一张。`
/** Under a heading of its own, or it would belong to the question before it. */
const note = (i: number, text: string) => `<h2>第 ${i + 1} 页</h2>\n<p>${text}</p>`

const restOf = (last: string) =>
  `【接着写】这一页已经讲评到「${last}」，后面的还没有写。这次只讲评它后面的题，从它的下一题开始，格式不变；已经讲评过的题不要再写。`

/** Both replies as one page; the second one may have begun anew all the same. */
function withMore(first: ReportPage | null, begun: string, more: ReportPage): ReportPage {
  const [a, b] = [findHeadings(first?.html ?? ''), findHeadings(more.html)]
  if (!first || !a[0]) return more
  if (a[0].text !== b[0]?.text) return begun ? { ...more, html: `${begun}\n${more.html}` } : more
  return !more.isCut || b.length > a.length ? more : first
}

async function askForPage(
  { client, settings, assignment, photos, mode, ctx, job }: GradeWork,
  prompt: string,
  image: string,
  page: number,
): Promise<{ reply: string; isCut: boolean }> {
  let finish = ''
  const caption = (count: string) =>
    progressLabel(job.kind, page, photos.length, `${mode.writePhase} ${count}`)
  const reply = await withRetry(
    () =>
      client.chatWithImages(prompt, [image], {
        model: lectureModel(settings, assignment.subject),
        ...lectureThinkingParam(settings, assignment.subject),
        maxTokens: PAGE_MAX_TOKENS,
        signal: ctx.signal,
        onDelta: heartbeat(ctx, page, photos.length, caption),
        onFinish: (reason) => (finish = reason),
      }),
    { attempts: 3, signal: ctx.signal, onRetry: logRetry(`讲评·第 ${page} 页解析`) },
  )
  return { reply, isCut: finish === 'length' }
}

/** Brings the wrong-item book in line with the new report; answers the assignment's own lists. */
async function renewLists(
  report: Report,
  { type, isPaper }: GradeMode,
  id: string,
): Promise<AssignmentPatch> {
  const assignment = await fetchAssignment(id)
  if (!assignment) return {}
  const { html, photosOf } = report
  const found = (isPaper ? buildWrongFromReport(html, assignment) : []).map((item) => {
    const photos = photosOf.get(item.questionText)
    return photos ? { ...item, photos } : item
  })
  const isPartial = isPaper && report.unread.length > 0
  const items = isPartial ? await whenFree(() => withUnseen(found, report, assignment)) : found
  await replaceWrongItems(id, items)
  broadcastDataChanged(['wrong'])
  const wrongItemIds = items.map((item) => item.id)
  if (type !== 'copy') return { wrongItemIds }
  const copyErrors = buildCopyErrorsFromReport(html)
  log(`抄写检查：收集到 ${copyErrors.length} 处抄写错误（写进 copyErrors）`)
  return { wrongItemIds, copyErrors }
}

/** The report's items and the earlier ones of questions that it doesn't tell of, since a page is missing in it. */
function withUnseen(
  items: WrongItem[],
  { html, unread, photosOf }: Report,
  { id, images }: Assignment,
): WrongItem[] {
  const seen = parseLectureNav(html).map(({ label, heading }) => ({
    question: label,
    questionText: heading,
    photos: photosOf.get(heading),
  }))
  const isUnread = (photo: string | undefined) =>
    !photo || (unread.includes(photo) && images.after.includes(photo))
  const unseen = loadWrongItems().filter(
    (item) =>
      item.assignmentId === id &&
      isUnread(item.photos?.at(-1)) &&
      !seen.some((question) => isSameQuestion(question, item)),
  )
  return [...items, ...unseen.map((item, i) => ({ ...item, id: wrongItemId(id, items.length + i) }))]
}

/** Asks for the short lecture on the wrong questions, to follow this job. */
async function queueWrongLecture(id: string): Promise<void> {
  // The queue runs this very job, so it is reached only when it is needed.
  const queue = await import('../jobs/queue').catch(() => null)
  if (!queue) return log('加载 jobQueue 失败，跳过自动排队作后检查脚本')
  try {
    await queue.enqueue('tutor', id, 1, { pane: 'lesson', mode: 'fast' })
  } catch (error) {
    log(`自动排队作后检查脚本失败 fast：${errorText(error).slice(0, 120)}`)
  }
}

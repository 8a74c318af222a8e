import { hasReport, uncheckedPhotos } from '../../common/assignment/checked'
import { photoBroken } from '../../common/assignment/pageNotes'
import { DEFAULT_AUTO_EXEC, resolveAutoExec } from '../../common/assignment/types'
import { buildCopyErrorsFromReport, COPY_ERRORS_MAX, copyPages } from '../../common/lecture/copyErrors'
import { settleUnanswered } from '../../common/lecture/answerSheets'
import { isNoted, withNotesOf } from '../../common/lecture/pageNotes'
import {
  lectureAsked,
  parseLectureNav,
  parseLectureSections,
  pickLectureItem,
} from '../../common/lecture/report'
import { sameQuestions, type Asked } from '../../common/lecture/sameQuestion'
import { applyLectureVerification } from '../../common/lecture/verify'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { broadcastDataChanged } from '../base/windows'
import type { JobRun } from '../jobs/kinds'
import { opSubject, triggerOf } from '../jobs/reporting'
import { appendOp } from '../ledgers/opLog'
import { lectureModel } from '../services/slots'
import { fetchAssignment, patchAssignment } from '../store/assignments'
import { loadWrongItems, replaceWrongItems } from '../store/wrongItems'
import { gradeModeOf, gradePromptOf } from './gradeMode'
import { noteStored, sheetsOf, writeSheet, type GradedPage, type GradeWork } from './gradePage'
import { progressLabel } from './names'
import { hasQuestions } from './reportPage'
import { ReportPublisher } from './reportPublisher'
import { buildWrongFromReport, wrongItemId } from './wrongFromReport'

const log = (message: string) => logLine('analysis', message)

/** Turns the photos of finished work into the report on the board, and a paper's report into wrong items. */
export const runGrade: JobRun = async (client, settings, assignment, ctx, job) => {
  // The same file may have been chosen twice.
  const photos = [...new Set(assignment.images?.after)]
  if (photos.length === 0) throw new Error('这份作业还没有上传答后的照片')
  const start = Date.now()
  const switches = job.meta?.force ? DEFAULT_AUTO_EXEC : resolveAutoExec(assignment, settings)
  const mode = gradeModeOf(assignment.type)
  const isAnew = Boolean(job.meta?.force) || uncheckedPhotos(assignment).length === 0
  const work: GradeWork = {
    client,
    settings,
    assignment,
    photos,
    left: photos,
    isAnew,
    done: 0,
    keys: [],
    mode,
    ctx,
    job,
  }
  report(work, mode.startPhase)
  const model = lectureModel(settings, assignment.subject)
  log(`作后检查开始 类型=${mode.type} model=${model} 答后照片=${photos.length}张`)

  if (switches.lectureReport) {
    await writeReport(work).catch((error: unknown) => {
      throw new Error(`讲评报告没生成：${errorText(error).slice(0, 140)}`, { cause: error })
    })
  } else {
    log('这趟没有讲评报告 → 错题库保持原样（不清空、不重建）')
  }
  const now = await patchAssignment(assignment.id, { analysisStatus: 'done', jobId: job.id })
  // Deleted meanwhile: there is nothing left to explain.
  if (!now) return
  // A photo may come while the rest is being stored, too.
  if (now.images.after.some((name) => !photos.includes(name)))
    return runGrade(client, settings, now, ctx, job)
  noteStored(work)
  if (switches.lectureReport && switches.lectureWrong && mode.isPaper) void queueWrongLecture(assignment.id)
  const seconds = ((Date.now() - start) / 1000).toFixed(1)
  log(`讲评完成 ${seconds}s 报告=${switches.lectureReport ? '已生成' : '未生成'}`)
}

function report({ ctx, job, photos, done }: GradeWork, phase: string): void {
  ctx.progress(done, photos.length, progressLabel(job.kind, done, photos.length, phase))
}

interface Report {
  html: string
  /** The photos whose page isn't there to its end. */
  unread: string[]
  /** By heading, the photos up to the one that shows the question. */
  photosOf: ReadonlyMap<string, string[]>
}

/** Makes the report, shows it as it grows and stores it with the mistakes that it names. */
async function writeReport(work: GradeWork): Promise<void> {
  const { assignment, photos, mode, ctx, job } = work
  const earlier = coveredBefore(work)
  const marked = await photosWithMistakes(assignment.id)
  const written = new Map<string, GradedPage>()
  // What is whole stays until the next one is.
  const publisher = new ReportPublisher(assignment.id, ctx, earlier.length === 0)
  const fetchLeft = async () => (await fetchAssignment(assignment.id))?.images.after ?? photos
  const prompt = gradePromptOf(mode.type, assignment.subject)
  const write = async (names: readonly string[]) => {
    const first = photos.indexOf(names[0]!)
    const pages = await writeSheet(work, prompt, names, first).catch(async (error: unknown) => {
      const there = await fetchLeft()
      if (ctx.signal.aborted || names.every((name) => there.includes(name))) throw error
    })
    if (!pages) return
    for (const [at, page] of pages.entries()) {
      const name = names[at]!
      written.set(name, { ...page, isWhole: page.isWhole && (page.isUsable || !marked.has(name)) })
      // A page that only says what is missing must not replace an earlier report by itself.
      const place = photos.indexOf(name)
      if (page.isUsable) publisher.put(place, page.html)
      else publisher.hold(place, page.html)
    }
    work.done = written.size
    report(work, `第 ${first + 1} 页讲评完成`)
  }
  /** With which others a photo was looked at last. */
  const asked = new Map<string, string>()
  for (;;) {
    // What the pupil added meanwhile belongs to the same work, and may change what is looked at together.
    const sheets = sheetsOf(
      photos.filter((name) => work.left.includes(name)),
      mode,
    ).filter((names) => names.some((name) => asked.get(name) !== names.join()))
    if (sheets.length === 0) break
    if (asked.size > 0) report(work, mode.writePhase)
    for (const names of sheets) for (const name of names) asked.set(name, names.join())
    await Promise.all(sheets.map(write))
    work.left = await fetchLeft()
    photos.push(...work.left.filter((name) => !photos.includes(name)))
  }
  const { left } = work
  // What he took away while the model was reading it is no work of his any more.
  photos.forEach((name, i) => {
    if (!left.includes(name)) publisher.drop(i)
  })
  const shown = photos.filter((name) => left.includes(name))
  if (shown.length === 0) throw new Error('检查时照片都被删掉了，传上新照片再检查')
  const read = shown.filter((name) => written.get(name)?.isWhole)
  const placesOf = (problem: GradedPage['problem']) =>
    shown.flatMap((name, i) => (written.get(name)?.problem === problem ? i + 1 : []))
  const [broken] = placesOf('broken')
  if (!shown.some((name) => written.get(name)?.isUsable)) {
    if (broken) throw new Error(photoBroken(broken))
    const unclear = placesOf('unclear')
    if (unclear.length > 0) throw new Error(`第 ${unclear.join('、')} 张照片看不清，请重新拍一张`)
    const isEmpty = read.length === shown.length
    throw new Error(isEmpty ? '照片上没有找到要检查的内容' : '模型这次各页都没有按格式产出讲评')
  }
  const unread = shown.filter((name) => !read.includes(name))
  if (unread.length > 0 && shown.every((name) => earlier.includes(name))) {
    const places = unread.map((name) => shown.indexOf(name) + 1).join('、')
    const missed = broken ? photoBroken(broken) : `第 ${places} 页没能检查完，照片不清楚的话重新拍一张`
    throw new Error(`${missed}。原来的检查还留着`)
  }
  // A photo that is there twice was looked at once, but the pupil counts both.
  const pages = withNotesOf(publisher.text, shown, left)

  // On a photo that could not be read, the answers may stand.
  const settled = mode.isPaper && unread.length === 0 ? settleUnanswered(pages) : pages
  const { html, downgraded } = applyLectureVerification(settled)
  if (downgraded > 0) log(`作后检查 ${downgraded} 道题结论与过程不一致，已降级为存疑`)
  const photosOf = new Map(
    publisher.named.flatMap((page, i) =>
      parseLectureNav(page).map(({ heading }) => [heading, shown.slice(0, i + 1)] as const),
    ),
  )
  // First the mistakes: without them, the finished report would pass for flawless work, and earn its stars.
  const stored = await publisher.finish(html, read, await renewLists({ html, unread, photosOf }, work))
  log(`作后检查报告 共${photos.length}页 ${mode.kind}=${pages.length}字 分发了${publisher.count}次`)
  if (stored) {
    appendOp({
      at: publisher.shownAt,
      ...opSubject(assignment),
      action: 'lecture.report',
      result: 'ok',
      trigger: triggerOf(job),
      detail: `${mode.kind} ${pages.length} 字（${photos.length} 页）`,
    })
  }
}

/** The photos that are still there of those that the report before covers. One of another type says nothing of them. */
function coveredBefore({ assignment: { board }, photos, mode }: GradeWork): string[] {
  if (!hasReport(board) || hasQuestions(board.lectureReport!) !== mode.isPaper) return []
  return photos.filter((name) => board.lecturePhotos?.includes(name) ?? true)
}

/** The photos of this homework that have mistakes in the book, and so can't be empty, whatever the model says now. */
async function photosWithMistakes(id: string): Promise<Set<string>> {
  const items = await whenFree(loadWrongItems)
  return new Set(items.flatMap(({ assignmentId, photos }) => (assignmentId === id && photos?.at(-1)) || []))
}

/** Brings the wrong-item book in line with the new report; answers the assignment's own lists. */
async function renewLists(report: Report, { assignment: before, mode }: GradeWork): Promise<AssignmentPatch> {
  const { id } = before
  const { type, isPaper } = mode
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
  const errors = [...buildCopyErrorsFromReport(html), ...errorsBefore(before, report.unread)]
  const copyErrors = [...new Set(errors)].slice(0, COPY_ERRORS_MAX)
  log(`抄写检查：收集到 ${copyErrors.length} 处抄写错误（写进 copyErrors）`)
  return { wrongItemIds, copyErrors }
}

/** The copying errors that nobody has looked at again, because their photos were not read this time, or not since. */
function errorsBefore({ board, copyErrors = [] }: Assignment, unread: readonly string[]): string[] {
  if (unread.length === 0) return []
  const pages = copyPages(board?.lectureReport ?? '').filter((page) => !isNoted(page))
  const covered = board?.lecturePhotos ?? []
  if (pages.length !== covered.length) return copyErrors
  const errors = pages.map(buildCopyErrorsFromReport)
  return [
    ...errors.filter((_, i) => unread.includes(covered[i]!)).flat(),
    ...copyErrors.filter((one) => !errors.flat().includes(one)),
  ]
}

/** The report's items and the earlier ones of questions that it doesn't tell of, since a page is missing in it. */
function withUnseen(
  items: WrongItem[],
  { html, unread, photosOf }: Report,
  { id, images }: Assignment,
): WrongItem[] {
  const told = parseLectureSections(html).map(({ label, heading, body }) => ({
    question: label,
    asked: lectureAsked(heading, body),
    right: pickLectureItem(body, '正确答案'),
    photos: photosOf.get(heading),
  }))
  const isUnread = (photo: string | undefined) =>
    !photo || (unread.includes(photo) && images.after.includes(photo))
  const kept = loadWrongItems().filter((item) => item.assignmentId === id && isUnread(item.photos?.at(-1)))
  const seen = new Set(sameQuestions<Asked>(kept, told).values())
  const unseen = kept.filter((item) => !seen.has(item))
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

import { DEFAULT_AUTO_EXEC, resolveAutoExec } from '../../common/assignment/types'
import { dropBrokenEnd } from '../../common/lecture/growing'
import { applyLectureVerification } from '../../common/lecture/verify'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import { errorText, logLine } from '../base/log'
import { broadcastDataChanged } from '../base/windows'
import { readImageAsModelInput } from '../images/modelImage'
import type { JobRun } from '../jobs/kinds'
import type { JobContext } from '../jobs/runner'
import { appendOp } from '../ledgers/opLog'
import type { SiliconFlowClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { lectureModel, lectureThinkingParam } from '../services/slots'
import { getAssignment, patchAssignment } from '../store/assignments'
import { replaceWrongItems } from '../store/wrongItems'
import { gradeModeOf, gradePromptOf, type GradeMode } from './gradeMode'
import { peek } from './lanes'
import { progressLabel } from './names'
import { extractFencedLoose } from './reply'
import { heartbeat, logRetry, opSubject, triggerOf } from '../jobs/reporting'
import { ReportPublisher } from './reportPublisher'
import { buildCopyErrorsFromReport, buildWrongFromReport } from './wrongFromReport'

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
    const html = await writeReport(work).catch((error: unknown) => {
      throw new Error(`讲评报告没生成：${errorText(error).slice(0, 140)}`, { cause: error })
    })
    lists = await renewLists(html, mode, assignment.id)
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

/** Makes the report, shows it as it grows and answers its final text. */
async function writeReport(work: GradeWork): Promise<string> {
  const { assignment, photos, mode, ctx, job } = work
  const publisher = new ReportPublisher(assignment.id, ctx)
  const prompt = gradePromptOf(mode.type, assignment.subject)
  await Promise.all(
    photos.map(async (name, i) => {
      const html = await writePage(work, prompt, name, i)
      if (!html) return
      publisher.put(i, html)
      report(work, i + 1, `第 ${i + 1} 页讲评完成`)
    }),
  )
  // What the pupil took away while the model was reading it is no work of his any more.
  const left = getAssignment(assignment.id)?.images.after ?? photos
  photos.forEach((name, i) => {
    if (!left.includes(name)) publisher.drop(i)
  })
  const pages = publisher.text
  if (!pages.trim()) throw new Error('模型这次各页都没有按格式产出讲评')

  const { html, downgraded } = applyLectureVerification(pages)
  if (downgraded > 0) log(`作后检查 ${downgraded} 道题结论与过程不一致，已降级为存疑`)
  const stored = await publisher.finish(html)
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
  return html
}

/** The HTML of one page, or nothing when the model didn't write any. */
async function writePage(work: GradeWork, prompt: string, name: string, i: number): Promise<string> {
  const { client, settings, assignment, photos, mode, ctx, job } = work
  const page = i + 1
  const image = await readImageAsModelInput(name)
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
      }),
    { attempts: 3, signal: ctx.signal, onRetry: logRetry(`讲评·第 ${page} 页解析`) },
  )
  const html = dropBrokenEnd(extractFencedLoose(reply, 'html').text)
  if (!html) log(`讲评·第 ${page} 页没抠到 html，回复开头：${peek(reply)}`)
  return html
}

/** Brings the wrong-item book in line with the new report; answers the assignment's own lists. */
async function renewLists(html: string, { type, isPaper }: GradeMode, id: string): Promise<AssignmentPatch> {
  const assignment = getAssignment(id)
  if (!assignment) return {}
  const items = isPaper ? buildWrongFromReport(html, assignment) : []
  await replaceWrongItems(id, items)
  broadcastDataChanged(['wrong'])
  const wrongItemIds = items.map((item) => item.id)
  if (type !== 'copy') return { wrongItemIds }
  const copyErrors = buildCopyErrorsFromReport(html)
  log(`抄写检查：收集到 ${copyErrors.length} 处抄写错误（写进 copyErrors）`)
  return { wrongItemIds, copyErrors }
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

import { BUTTONS, tabName } from '../../common/names'
import { isOwnText, textChangedAt, textMark } from '../../common/assignment/ownText'
import { planAnalysis, type AnalysisPlan } from '../../common/assignment/plan'
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { stampAfter } from '../../common/time/stampAfter'
import { errorText, logLine } from '../base/log'
import { ASSIGNMENT_GONE, type JobRun } from '../jobs/kinds'
import type { JobContext } from '../jobs/runner'
import { appendOp } from '../ledgers/opLog'
import { isInterrupted } from '../operations/ops'
import { analysisModel } from '../services/slots'
import { patchAssignment } from '../store/assignments'
import { queue } from '../store/queue'
import { assignments, knowledge } from '../store/tables'
import { BoardWriter, MISSING_MAP } from './boardWriter'
import { LANES, NoTaskError, runLane, type Lane } from './lanes'
import { progressLabel } from './names'
import { nameByPhotos } from './nameByPhotos'
import { opSubject, triggerOf } from '../jobs/reporting'
import { forgetUnsaved, transcribeImages } from './transcribe'
import { addedPages, joinTranscripts, pagesOf, type ReadPages } from './transcripts'

const NO_PHOTO = '这份作业还没有上传题目照片'

const log = (message: string) => logLine('analysis', message)

/** Turns the photos of an assignment into its text, and the text into the material of its board. */
export const runAnalyze: JobRun = async (client, settings, assignment, ctx, job) => {
  const plan = planAnalysis(job.meta, assignment, settings)
  refuseEmpty(plan, job, assignment)

  let body = assignment.content ?? ''
  let textAt = stampAfter(textChangedAt(assignment))
  if (!plan.reusesContent) {
    const pages = await transcribeImages(client, settings, assignment, ctx, job, plan.total, ctx.stream)
    textAt = stampAfter(textAt)
    body = await storeContent(assignment, pages, textAt, ctx)
    // The other pages are known to the next try.
    if (pages.problem) throw new Error(pages.problem)
    forgetUnsaved(pages.cache)
  }

  const naming = plan.reusesContent ? undefined : nameByPhotos(settings, assignment.id, ctx)
  const report = (done: number, phase: string) =>
    ctx.progress(done, plan.total, progressLabel(job.kind, done, plan.total, phase))
  report(plan.photos, '作业分析')
  const start = Date.now()
  log(`生成开始（四路并行）model=${analysisModel(settings)} 转写=${body.length}字`)
  const lanes = LANES.filter((lane) => plan.switches[lane.switch])
  const wanted = lanes.map(({ key }) => key)
  const board = new BoardWriter(assignment.id, assignment.board, textAt, wanted, ctx)
  const work = { client, settings, ctx, job, plan, body, board }
  const outcomes = await Promise.allSettled(lanes.map((lane) => runLane(lane, work)))
  await board.settled()
  await naming
  if (isInterrupted(ctx.signal) && outcomes.some(({ status }) => status === 'rejected')) {
    throw new Error('中断时还没有做完')
  }
  const isNoTask = (outcome: PromiseSettledResult<void>) =>
    outcome.status === 'rejected' && outcome.reason instanceof NoTaskError
  if (lanes.length > 0 && outcomes.every(isNoTask)) {
    // Nobody asked for it, and homework that was written down in a line is no failure.
    if (plan.regenPane || job.meta?.practicePane) throw new NoTaskError()
    log('作业内容里没有题目，不整理知识点')
    await patchAssignment(assignment.id, { analysisStatus: 'done', jobId: job.id })
    return
  }
  noteLanes(lanes, board, assignment, job)
  report(plan.total, '整理结果')

  const failures = failuresOf(lanes, outcomes)
  if (failures.length > 0) log(`四路里有失败：${failures.join('；')}`)
  if (!board.hasNewContent && lanes.length > 0) {
    throw new Error(
      failures.length > 0
        ? `这一轮没能生成出内容（${failures.join('；')}）`
        : '模型这次没有按格式产出作业分析内容，请重试',
    )
  }
  const isMapMissing = !board.get('knowledgeMap')
  if (lanes.length > 0 && isMapMissing) {
    log(`只生成出部分内容，缺：${MISSING_MAP}（已落盘，学生可在卡片上重试补齐）`)
  }
  const ended = await patchAssignment(assignment.id, ({ board: stored }) => ({
    analysisStatus: 'done',
    jobId: job.id,
    ...(stored && { board: { ...stored, ...board.kept(stored) } }),
  }))
  // Deleted meanwhile: nothing may be stored any more that only the deletion would have removed.
  if (!ended) return
  if (lanes.length === 0) return log(nothingGenerated(job))
  await storeKnowledge(assignment.id, board)
  log(
    `生成完成 ${((Date.now() - start) / 1000).toFixed(1)}s 思维导图=${board.get('knowledgeMap').length}字 ` +
      `知识清单=${board.get('previewBrief').length}字 缺=${isMapMissing ? MISSING_MAP : '无'}`,
  )
}

/** Each reason once, behind the parts that it has cost. */
function failuresOf(lanes: readonly Lane[], outcomes: readonly PromiseSettledResult<void>[]): string[] {
  const parts = new Map<string, string[]>()
  outcomes.forEach((outcome, i) => {
    if (outcome.status === 'fulfilled') return
    const reason = errorText(outcome.reason).slice(0, 140)
    parts.set(reason, [...(parts.get(reason) ?? []), lanes[i]!.failure])
  })
  return [...parts].map(([reason, names]) => `${names.join('、')}：${reason}`)
}

function refuseEmpty(plan: AnalysisPlan, { meta }: Job, { type, content }: Assignment): void {
  // Without a photo, reading anew would only wipe the text that is there.
  if (!plan.reusesContent && plan.photos === 0) throw new Error(NO_PHOTO)
  if ((plan.regenPane || meta?.preserveContent) && !content?.trim()) {
    throw new Error(`这份作业还没有可依据的作业内容——先在「${tabName('content', type)}」页写好内容`)
  }
}

/**
 * Stored before anything is generated, so that the pupil can begin and no photo has to be paid for again. Answers
 * the text that the assignment has now.
 */
async function storeContent(
  { id, transcripts }: Assignment,
  read: ReadPages,
  readAt: number,
  ctx: JobContext,
): Promise<string> {
  const stored = await patchAssignment(id, (now) => {
    const pages = pagesOf(now.images.before, read)
    if (pages.texts.length === 0) throw new Error(NO_PHOTO)
    // The pupil's own words are worth more than a reading, but new pages stand in no text yet.
    const isOwn = isOwnText(now)
    const content = isOwn
      ? [now.content, addedPages(transcripts, pages)].filter(Boolean).join('\n\n')
      : joinTranscripts(pages.texts)
    return {
      transcripts: pages.cache,
      contentRecognized: !pages.problem,
      content,
      ...(!isOwn && { readText: textMark(content) }),
      ...(content !== now.content && { contentReadAt: readAt }),
    }
  })
  if (!stored) throw new Error(ASSIGNMENT_GONE)
  ctx.block('content')
  return stored.content ?? ''
}

function noteLanes(lanes: Lane[], board: BoardWriter, assignment: Assignment, job: Job): void {
  for (const { action, key } of lanes) {
    appendOp({
      // The pupil may have looked at it while the others were still being written.
      at: board.madeAt(key) ?? Date.now(),
      ...opSubject(assignment),
      action,
      result: board.get(key) ? 'ok' : 'fail',
      trigger: triggerOf(job),
    })
  }
}

function nothingGenerated({ meta }: Job): string {
  if (meta?.contentOnly)
    return `「${BUTTONS.recognize}」完成：已重读照片并写入作业内容，未连带生成知识大纲/预习/讲评`
  return meta?.preserveContent
    ? '口述登记分析完成：沿用作前已写好的作业正文，按配置没有需要生成的内容'
    : '用户关闭了全部生成项，仅完成题目照片转写（不生成图谱/预习）'
}

/** The assignment's entry in the knowledge base; a new analysis replaces it and keeps its first date. */
async function storeKnowledge(id: string, board: BoardWriter): Promise<void> {
  const entryId = `kb-${id}`
  try {
    await queue(() => {
      // Looked up in the same task: a deletion in between could never remove the entry.
      const assignment = assignments.find(id)
      if (!assignment) return
      knowledge.put({
        id: entryId,
        subject: assignment.subject,
        scope: 'day',
        period: assignment.date,
        title: assignment.title,
        sourceIds: [id],
        knowledgeMap: board.get('knowledgeMap'),
        lessonPlan: board.get('lessonPlan'),
        createdAt: knowledge.find(entryId)?.createdAt ?? Date.now(),
      })
    })
  } catch (error) {
    log(`知识库条目写入失败（不影响分析结果）：${errorText(error).slice(0, 160)}`)
  }
}

/*
 * Turns one pane of an assignment's board into a script to be read aloud. The job picks the pane's
 * material, puts notes before it if it is a report, asks the model, checks the reply and stores
 * the script under its pane and mode. Any failure on the way throws before the store is touched,
 * so an earlier script stays. The log entry and the final progress follow only once the script is
 * stored.
 */
import { reportGap } from '../../common/assignment/checked'
import { TUTOR_MINUTES } from '../../common/assignment/tutorMinutes'
import type { Assignment, TutorMode, TutorPane } from '../../common/records/assignment'
import { stampAfter } from '../../common/time/stampAfter'
import { errorText } from '../base/log'
import type { JobRun } from '../jobs/kinds'
import { appendOp, tutorAction } from '../ledgers/opLog'
import { fillPrompt } from '../prompts/fill'
import { standsInPrompt } from '../prompts/ownExample'
import { resolvePrompt } from '../settings/resolvePrompt'
import { throughSleep } from '../services/retry'
import { analysisModel, analysisThinkingParam } from '../services/slots'
import { patchAssignment } from '../store/assignments'
import { emptyBoard } from './emptyBoard'
import { hasQuestions } from './reportPage'
import { heartbeat, opSubject, triggerOf } from '../jobs/reporting'
import { numberTutorHeadings, parseTutorScript, selectTutorContent } from './tutorScript'

/**
 * Names the script in the first progress label and in the log: map with 5 gives 5分钟思维导图, while a
 * lesson is named by its mode and shows no minutes.
 */
function scopeOf(pane: TutorPane, mode: TutorMode, minutes: number): string {
  if (pane === 'lesson') return mode === 'fast' ? '作后检查错点快讲' : '作后检查全篇详讲'
  return `${minutes}分钟${pane === 'map' ? '思维导图' : '知识清单'}`
}

/** What the prompt, which goes by the verdicts on each question, would get wrong about a report. */
function notesOn(assignment: Assignment, report: string): string {
  const gap = reportGap(assignment)
  const notes = [
    // Nothing wrong in a part would be told as nothing wrong at all.
    gap && `${gap.text}。概述里照实说出来，绝不说「这次全对」。`,
    !hasQuestions(report) && WITHOUT_VERDICTS,
  ]
  // Both notes can apply at once; each becomes a paragraph of its own ahead of the report. With
  // neither, the result is empty and the material goes out as it is.
  return notes.flatMap((note) => (note ? `【注意】${note}\n\n` : [])).join('')
}

/**
 * It also has the headings copied from the report's sections, with the page's title where several
 * pages share a section name, since a repeated heading would not tell the player which one is
 * meant.
 */
const WITHOUT_VERDICTS =
  '这份报告没有逐题的判定：后面按判定挑题、按题号讲的规定都不适用，也不说「做对几题」和「这次全对」。' +
  '只讲错点时，讲的就是报告指出的每一处错误和不足（错别字、漏项、病句、要注意的地方等），一处不漏，讲清错在哪里、怎么改；报告里一处都没有指出，才说没有发现错误。' +
  'heading 照抄那一处所在小节的标题；几页都有同名的小节，就写那一页的标题（如「第 2 页 · 抄写检查」）。'

/** Writes the script of a spoken lecture on one pane; the player reads it aloud later. */
export const runTutor: JobRun = async (client, settings, assignment, ctx, job) => {
  // The cast checks nothing; the defaults step in only where a member is absent.
  const { pane = 'map', mode = 'fast' } = (job.meta ?? {}) as { pane?: TutorPane; mode?: TutorMode }
  // Throws when the pane has no material, before any request is made.
  const material = selectTutorContent(assignment.board, pane)
  const content = (pane === 'lesson' ? notesOn(assignment, material) : '') + material
  const isFast = mode === 'fast'
  const minutes = TUTOR_MINUTES[mode]
  const prompt = pane === 'lesson' && isFast ? 'assignment.tutorWrong' : 'assignment.tutor'
  const scope = scopeOf(pane, mode, minutes)
  ctx.progress(0, 1, `生成${scope}讲课脚本`)
  const write = () =>
    client.chat(
      [
        {
          role: 'system',
          content: fillPrompt(resolvePrompt(prompt), { content, minutes: String(minutes) }),
        },
        { role: 'user', content: '请基于上面的备课素材，生成讲课脚本。' },
      ],
      {
        model: analysisModel(settings),
        ...analysisThinkingParam(settings),
        maxTokens: isFast ? 6144 : 12288,
        signal: ctx.signal,
        onDelta: heartbeat(ctx, 0, 1, (count) => `生成讲课脚本 ${count}`),
      },
    )
  // The message is cut to 160 characters for display; the whole error stays reachable as the
  // cause.
  const reply = await throughSleep(write, { signal: ctx.signal }).catch((error: unknown) => {
    throw new Error(`生成讲课脚本失败：${errorText(error).slice(0, 160)}`, { cause: error })
  })

  const script = parseTutorScript(reply, pane, mode, minutes)
  // Refuses a reply that merely gives back the example from the prompt. One segment of its own is
  // enough to pass.
  if (script.segments.every(({ text }) => standsInPrompt(text, resolvePrompt(prompt))))
    throw new Error('老师这次没有讲这份作业，请再试一次')
  // In a report the headings are what the player finds the sections by.
  if (pane !== 'lesson') numberTutorHeadings(script.segments)
  // The board is the one stored now, not the one the job began with, so what other work added in
  // the meantime is kept. Only the entry of this pane and mode is replaced, and the parser's
  // generatedAt of 0 gets its real stamp here.
  const stored = await patchAssignment(assignment.id, ({ board = emptyBoard() }) => {
    const made = { ...script, generatedAt: stampAfter(board.lectureReportAt) }
    return {
      board: { ...board, tutorScripts: { ...board.tutorScripts, [`${pane}:${mode}`]: made } },
      analysisStatus: 'done',
    }
  })
  // Deleted meanwhile.
  if (!stored) return
  ctx.block('tutor')
  appendOp({
    at: Date.now(),
    ...opSubject(assignment),
    action: tutorAction(pane, mode),
    result: 'ok',
    trigger: triggerOf(job),
    detail: `${script.segments.length} 段 · ${scope}`,
  })
  ctx.progress(1, 1, '讲课脚本已生成')
}

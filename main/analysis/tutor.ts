import { reportGap } from '../../common/assignment/checked'
import type { TutorMode, TutorPane } from '../../common/records/assignment'
import { errorText } from '../base/log'
import type { JobRun } from '../jobs/kinds'
import { appendOp, tutorAction } from '../ledgers/opLog'
import { fillPrompt } from '../prompts/fill'
import { resolvePrompt } from '../settings/resolvePrompt'
import { withRetry } from '../services/retry'
import { analysisModel, analysisThinkingParam } from '../services/slots'
import { patchAssignment } from '../store/assignments'
import { emptyBoard } from './emptyBoard'
import { heartbeat, opSubject, triggerOf } from '../jobs/reporting'
import { numberTutorHeadings, parseTutorScript, selectTutorContent } from './tutorScript'

function scopeOf(pane: TutorPane, mode: TutorMode, minutes: number): string {
  if (pane === 'lesson') return mode === 'fast' ? '作后检查错点快讲' : '作后检查全篇详讲'
  return `${minutes}分钟${pane === 'map' ? '思维导图' : '知识清单'}`
}

/** Writes the script of a spoken lecture on one pane; the player reads it aloud later. */
export const runTutor: JobRun = async (client, settings, assignment, ctx, job) => {
  const { pane = 'map', mode = 'fast' } = (job.meta ?? {}) as { pane?: TutorPane; mode?: TutorMode }
  const gap = pane === 'lesson' && reportGap(assignment)
  const content =
    // Nothing wrong in a part would be told as nothing wrong at all.
    (gap ? `【注意】${gap.text}。概述里照实说出来，绝不说「这次全对」。\n\n` : '') +
    selectTutorContent(assignment.board, pane)
  const isFast = mode === 'fast'
  const minutes = isFast ? 5 : 10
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
  const reply = await withRetry(write, { attempts: 1, signal: ctx.signal }).catch((error: unknown) => {
    throw new Error(`生成讲课脚本失败：${errorText(error).slice(0, 160)}`, { cause: error })
  })

  const script = { ...parseTutorScript(reply, pane, mode, minutes), generatedAt: Date.now() }
  // In a report the headings are what the player finds the sections by.
  if (pane !== 'lesson') numberTutorHeadings(script.segments)
  const stored = await patchAssignment(assignment.id, ({ board = emptyBoard() }) => ({
    board: { ...board, tutorScripts: { ...board.tutorScripts, [`${pane}:${mode}`]: script } },
    analysisStatus: 'done',
  }))
  // Deleted meanwhile.
  if (!stored) return
  ctx.block('tutor')
  appendOp({
    at: script.generatedAt,
    ...opSubject(assignment),
    action: tutorAction(pane, mode),
    result: 'ok',
    trigger: triggerOf(job),
    detail: `${script.segments.length} 段 · ${scope}`,
  })
  ctx.progress(1, 1, '讲课脚本已生成')
}

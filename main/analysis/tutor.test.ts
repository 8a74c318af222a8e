/*
 * Drives the script job through the queue, with a chat whose replies a test can choose. A case
 * stores assignment 'a' with a board, enqueues the job, waits for its end and then compares what
 * the model was asked with what the board, the op log and the job hold. A success may change one
 * script and the status; a failure, a cancellation or a deletion must leave no new script. The bed
 * is opened anew before each test, so no stored state is meant to pass from one to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AssignmentBoard, TutorScript } from '../../common/records/assignment'
import { registerJobs } from '../jobs/kinds'
import { cancel, enqueue } from '../jobs/queue'
import { addAssignment, boardOf, ended, fakeWindows, idle, openTestBed, type TestBed } from '../jobs/testBed'
import { loadOpLog } from '../ledgers/opLog'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { getAssignment, removeAssignment } from '../store/assignments'
import { loadJobs } from '../store/jobs'
import { readReportPage } from './reportPage'
import { runTutor } from './tutor'

const { events, windows, labels } = fakeWindows()
// Vitest lifts this call above the imports, so `windows` may not be set yet when the factory runs.
// The arrow function reads it later, when the window list is asked for; a plain property would
// read it too early.
vi.mock('electron', async (original) => ({
  ...(await original<object>()),
  BrowserWindow: { getAllWindows: () => windows },
}))

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
  registerJobs({ tutor: runTutor })
})

/**
 * Without segments and with the stamp 1 it can't be mistaken for a script that a test has just
 * made.
 */
const old: TutorScript = { pane: 'map', mode: 'fast', minutes: 5, segments: [], generatedAt: 1 }
const BOARD: AssignmentBoard = {
  // All of these mean something to a careless replacement.
  knowledgeMap: "- 导图 $$x^2$$ $& $1 $' {minutes} {content}",
  previewBrief: '<h2>清单</h2>',
  lectureReport: '<h2>第 2 题</h2>',
  tutorScripts: { 'map:fast': old },
}

/**
 * With neither argument the job gets no meta at all, which leaves the choice of map and fast to
 * the job's defaults.
 */
const script = (pane?: string, mode?: string) =>
  ended(enqueue('tutor', 'a', 1, pane || mode ? { pane, mode } : undefined))

// The columns after pane and mode are the scope in labels and log, the log's action, the board
// member used as material, and the first two headings.
test.each([
  ['map', 'fast', '5分钟思维导图', 'map.fast', 'knowledgeMap', ['概述', '一、勾股定理']],
  ['map', 'deep', '10分钟思维导图', 'map.deep', 'knowledgeMap', ['概述', '一、勾股定理']],
  ['preview', 'fast', '5分钟知识清单', 'preview.fast', 'previewBrief', ['概述', '一、勾股定理']],
  ['preview', 'deep', '10分钟知识清单', 'preview.deep', 'previewBrief', ['概述', '一、勾股定理']],
  ['lesson', 'fast', '作后检查错点快讲', 'lecture.wrong', 'lectureReport', ['概述', '第 2 题']],
  ['lesson', 'deep', '作后检查全篇详讲', 'lecture.deep', 'lectureReport', ['概述', '勾股定理']],
] as const)('a %s:%s script explains its own pane', async (pane, mode, scope, action, key, headings) => {
  await addAssignment('a', { board: BOARD })
  // The number is taken out of the sample's heading, so that the 一、 expected for map and preview
  // has to come from the numbering step. For lesson:deep the same reply must keep its bare 勾股定理.
  // Only lesson:fast is left to the bed's own reply.
  if (!(pane === 'lesson' && mode === 'fast')) {
    bed.chat.when(
      () => true,
      SAMPLE_REPLIES['assignment.tutor']!.replace('"一、勾股定理",\n', '"勾股定理",\n'),
    )
  }
  expect(await script(pane, mode)).toMatchObject({ status: 'done' })
  const minutes = mode === 'fast' ? 5 : 10
  const [ask] = bed.chat.asks
  // The material has to arrive character for character. Put in as a plain replacement string, its
  // `$&` would become the matched placeholder, and a second pass would fill the `{minutes}` that
  // belongs to the material.
  expect(ask?.system).toContain(`\n---\n${BOARD[key]}\n---\n`)
  expect(ask?.system).toContain(`目标时长：${minutes} 分钟。`)
  expect(ask).toMatchObject({
    user: '请基于上面的备课素材，生成讲课脚本。',
    max_tokens: mode === 'fast' ? 6144 : 12288,
  })
  const { tutorScripts, ...board } = boardOf('a')
  // Everything on the board but the scripts must be untouched, so the old scripts are put back in
  // for the comparison.
  expect({ ...board, tutorScripts: BOARD.tutorScripts }).toEqual(BOARD)
  const made = tutorScripts?.[`${pane}:${mode}`]
  expect(made).toMatchObject({ pane, mode, minutes })
  expect(made?.segments.slice(0, 2).map(({ heading }) => heading)).toEqual(headings)
  // The key is pane:mode, so the old script gives way to map:fast alone and survives the other
  // five.
  if (action !== 'map.fast') expect(tutorScripts?.['map:fast']).toEqual(old)
  expect(getAssignment('a')?.analysisStatus).toBe('done')
  // The newest entry comes first; the one for creating the assignment lies behind it.
  expect(loadOpLog()[0]).toMatchObject({
    action,
    result: 'ok',
    trigger: 'auto',
    detail: `${made?.segments.length} 段 · ${scope}`,
  })
  const progress = labels()
  expect(progress[0]).toBe(`生成${scope}讲课脚本`)
  expect(progress[1]).toMatch(/^生成讲课脚本 \d字·\ds$/)
  expect(progress.at(-1)).toBe('讲课脚本已生成')
})

// Two photos were handed in and the report covers 1.jpg alone, so the gap to be named is photo 2.
test('a lecture on half a check is told so, or it would praise for the other half', async () => {
  await addAssignment('a', {
    images: { before: [], after: ['1.jpg', '2.jpg'] },
    board: { ...BOARD, lecturePhotos: ['1.jpg'] },
  })
  await script('lesson', 'fast')
  expect(bed.chat.asks[0]?.system).toContain('第 2 张照片还没有检查完')
})

test.each(['assignment.checkCopy', 'assignment.checkEssay'] as const)(
  'a lecture on the report of %s tells the errors that it names, though it judges no question',
  async (id) => {
    // These reports have no question headings with verdicts, which is what brings the extra note
    // into the prompt.
    const lectureReport = readReportPage(SAMPLE_REPLIES[id]!)!.html
    await addAssignment('a', { board: { ...BOARD, lectureReport } })
    await script('lesson', 'fast')
    expect(bed.chat.asks[0]?.system).toContain(`讲的就是报告指出的每一处错误和不足`)
    expect(bed.chat.asks[0]?.system).toContain(lectureReport)
  },
)

test.each([
  ['lesson', '作后检查报告还没生成，先上交作业生成讲评后再来讲课'],
  ['preview', '知识清单还没生成，先生成后再来讲课'],
  [undefined, '思维导图还没生成，先生成后再来讲课'],
])('without material for %s nothing is asked', async (pane, error) => {
  // A map of blanks counts as missing, and the filled summary is not taken in its place. The row
  // without a pane passes no mode either and ends at the map's message.
  await addAssignment('a', { board: { knowledgeMap: ' ', summary: '有' } })
  expect((await script(pane, pane && 'fast')).error).toBe(error)
  expect(bed.chat.asks).toEqual([])
})

test.each([
  [{ status: 503, error: 'busy' }, /^生成讲课脚本失败：HTTP 503 /],
  [{ text: '{"segments":[{"text":"好"},{"text":""}]}' }, /^讲课脚本第 2 段正文为空/],
])('after the reply %o the script that was there stays', async (reply, error) => {
  await addAssignment('a', { board: BOARD })
  bed.chat.when(() => true, reply)
  expect((await script('map', 'fast')).error).toMatch(error)
  // Neither the 503 nor the unusable script leads to a second request.
  expect(bed.chat.asks).toHaveLength(1)
  expect(boardOf('a')).toEqual(BOARD)
  expect(loadOpLog()[0]).toMatchObject({ action: 'map.fast', result: 'fail' })
})

test('a cancelled script and one of a deleted assignment leave nothing', async () => {
  await addAssignment('a', { board: BOARD })
  // The reply never finishes, so the job is certain to be still running when it is cancelled.
  bed.chat.when(() => true, { ending: 'stall' })
  const asked = (count: number) => vi.waitFor(() => expect(bed.chat.asks).toHaveLength(count))
  const { id } = await enqueue('tutor', 'a', 1)
  await asked(1)
  await cancel(id)
  await idle()
  // Cancelling puts the assignment back to pending instead of marking it as failed.
  expect([loadJobs()[0]?.error, getAssignment('a')?.analysisStatus]).toEqual(['已取消', 'pending'])

  // This reply is a complete one, so it is the deletion that keeps the script out, not a lack of
  // an answer.
  bed.chat.when(() => true, { text: SAMPLE_REPLIES['assignment.tutor']!, piece: 10_000, everyMs: 50 })
  await enqueue('tutor', 'a', 1)
  await asked(2)
  await removeAssignment('a')
  await vi.waitFor(() => expect(events[0]!.at(-1)).toMatchObject({ type: 'job-end' }))
  expect([getAssignment('a'), loadJobs()]).toEqual([null, []])
  // Creating the assignment is the one thing logged: neither the cancelled run nor the one cut
  // short by the deletion adds an entry.
  expect(loadOpLog().map(({ action }) => action)).toEqual(['assign.create'])
})

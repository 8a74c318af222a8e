/*
 * Checks what stays on record when quitting begins while one job is half done and a second waits.
 * The first job keeps its written map and its running state, and the second stays queued.
 */
import { expect, test } from 'vitest'
import { runAnalyze } from '../analysis/analyze'
import { loadOpLog } from '../ledgers/opLog'
import { beginQuitting } from '../operations/quitting'
import { PROMPT_DEFAULTS } from '../prompts/catalog'
import { getAssignment } from '../store/assignments'
import { loadJobs, removeJob } from '../store/jobs'
import { registerJobs } from './kinds'
import { enqueue, queueSnapshot } from './queue'
import { addAssignment, isAsked, openTestBed, until } from './testBed'

test('quitting leaves a half-done job to the next start and begins no other', async () => {
  const bed = await openTestBed()
  registerJobs({ 'analyze-assignment': runAnalyze })
  for (const id of ['a', 'b']) await addAssignment(id, { content: '1. 求斜边。' })
  // One block comes at once, the other is still being written when the application ends.
  bed.chat.when(/./, { text: '```html', ending: 'stall' })
  bed.chat.when(
    ({ system }) => system === PROMPT_DEFAULTS.get('assignment.map'),
    '```markmap\n# 勾股定理\n```',
  )
  const jobs = [
    await enqueue('analyze-assignment', 'a', 2, { regenPane: 'map' }),
    await enqueue('analyze-assignment', 'b', 2, { regenPane: 'map' }),
  ]
  // Both requests of job a must have arrived before quitting begins, or the job would not be half
  // done.
  await isAsked(bed, () => bed.chat.asks.length > 1)
  await until(() => expect(getAssignment('a')?.board?.knowledgeMap).toContain('勾股定理'))
  beginQuitting()
  await until(() => expect(queueSnapshot().running).toBeNull())
  // The runner skips its closing write for an interrupted job, so the record still says running.
  expect(loadJobs().map(({ id, status }) => [id, status])).toEqual([
    [jobs[0]!.id, 'running'],
    [jobs[1]!.id, 'queued'],
  ])
  expect(getAssignment('a')).toMatchObject({ analysisStatus: 'running', jobId: jobs[0]!.id })
  expect(loadOpLog().map(({ action }) => action)).toEqual(['assign.create', 'assign.create'])
  // The cleanup of the test bed waits until no stored job is running, which this record would keep
  // from ever happening.
  await removeJob(jobs[0]!.id)
})

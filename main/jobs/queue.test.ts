/*
 * Runs the real queue, runner and stores in a test bed, with only the work itself and the windows
 * faked. A test puts a function for an assignment into `work`, enqueues jobs, and waits with
 * `idle` or `until` before it reads the result. What happened is judged by `order`, which notes
 * each start, by the stored jobs and assignments, and by the events that reached the windows. The
 * tests cover order, reuse, stopping, retrying, and recovery after a crash, an import or a disk
 * error.
 */
import fs from 'node:fs'
import path from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Job } from '../../common/records/job'
import { loadOpLog } from '../ledgers/opLog'
import { ops } from '../operations/ops'
import { getAssignment, removeAssignment } from '../store/assignments'
import { enqueueJob, loadJobs, patchJob } from '../store/jobs'
import { failedAction } from './execute'
import { registerJobs, type JobRun } from './kinds'
import {
  cancel,
  clearQueued,
  enqueue,
  holdQueue,
  JOB_HARD_TIMEOUT_MS,
  queueSnapshot,
  releaseQueue,
  retry,
  startQueue,
} from './queue'
import { queuePosition, shortError } from './rules'
import type { JobContext } from './runner'
import { addAssignment, fakeWindows, idle, openTestBed, until, type TestBed } from './testBed'

const { events, windows } = fakeWindows()
// Vitest moves this mock above the imports, so its factory can run before `windows` has a value.
// The arrow function reads it only when a broadcast asks for the windows.
vi.mock('electron', async (original) => ({
  ...(await original<object>()),
  BrowserWindow: { getAllWindows: () => windows },
}))

const jobOf = (id: string) => loadJobs().find((job) => job.id === id)
const eventsOf = (id: string) => events[0]!.filter((event) => event.id === id)
const settledAs = (id: string) => {
  const { status, error, progress } = jobOf(id)!
  return { status, error, progress }
}

let bed: TestBed
/** What each analysis does, by assignment; the others succeed at once. */
let work: Record<string, (ctx: JobContext, job: Job) => Promise<void> | void>
/**
 * Ids of assignments, not of jobs: a second "a" means that work on it began again.
 */
let order: string[]
const run: JobRun = async (_client, _settings, assignment, ctx, job) => {
  order.push(assignment.id)
  await work[assignment.id]?.(ctx, job)
}
/** Works until it is stopped, then fails as a broken connection does. */
const untilStopped = (ctx: JobContext) =>
  new Promise<void>((_, reject) => {
    // The message says nothing of stopping, so a job that ends as cancelled or timed out must have
    // got that from the signal and not from this error.
    ctx.signal.addEventListener('abort', () => reject(new TypeError('fetch failed')))
  })
const running = ({ targetId }: Job) => until(() => expect(order.at(-1)).toBe(targetId))

beforeEach(async () => {
  bed = await openTestBed()
  work = {}
  order = []
  registerJobs({ 'analyze-assignment': run, 'grade-assignment': run, tutor: run })
  for (const id of ['a', 'b', 'c']) await addAssignment(id)
})

test('jobs run one after the other in every window’s sight, and a failure stops nothing', async () => {
  // The empty chunk must send no event, so the list below holds a single "job-stream".
  work.a = (ctx) => {
    ctx.progress(1, 9, '分析·读图 1/2')
    ctx.block('content')
    ctx.stream('')
    ctx.stream('字')
  }
  // The spaces are trimmed before the cut: 200 characters become the first 120 and an ellipsis,
  // both as the error and as the label.
  work.b = () => Promise.reject(new Error(` ${'长'.repeat(200)} `))
  const [a, b, c] = [
    await enqueue('analyze-assignment', 'a', 4),
    await enqueue('analyze-assignment', 'b', 2),
    await enqueue('analyze-assignment', 'c'),
  ]
  await idle()
  expect(order).toEqual(['a', 'b', 'c'])
  // The end shows 4 of 4, the total given to `enqueue`, although the run last reported 1 of 9.
  expect(settledAs(a.id)).toEqual({ status: 'done', progress: { done: 4, total: 4, label: '已完成' } })
  const error = `${'长'.repeat(120)}…`
  expect(settledAs(b.id)).toEqual({ status: 'failed', error, progress: { done: 0, total: 2, label: error } })
  expect(jobOf(c.id)?.status).toBe('done')

  const { id } = a
  expect(eventsOf(id)).toEqual([
    { type: 'job-start', id, kind: 'analyze-assignment', targetId: 'a', status: 'queued', label: '排队中' },
    { type: 'job-start', id, kind: 'analyze-assignment', targetId: 'a' },
    { type: 'job-progress', id, done: 1, total: 9, label: '分析·读图 1/2' },
    { type: 'job-block', id, block: 'content' },
    { type: 'job-stream', id, targetId: 'a', chunk: '字', which: 'before' },
    { type: 'job-end', id, status: 'done', targetId: 'a' },
  ])
  expect(events[1]).toEqual(events[0])
  expect(getAssignment('b')?.analysisStatus).toBe('failed')
  expect(loadOpLog()[0]).toMatchObject({
    assignmentId: 'b',
    assignmentTitle: '勾股定理练习',
    action: 'analyze.all',
    result: 'fail',
    trigger: 'auto',
  })
})

test('work that is already waiting or running is never queued twice', async () => {
  work.a = untilStopped
  const tutor = (pane: string, mode: string) => enqueue('tutor', 'a', 1, { pane, mode })
  // All seven calls start before any has ended. Looking up and adding happen in one task of the
  // store's queue, so each call finds the rows of those before it, and four jobs result.
  const jobs = await Promise.all([
    enqueue('analyze-assignment', 'a', 3),
    enqueue('analyze-assignment', 'a', 3),
    enqueue('analyze-assignment', 'a', 1, { practicePane: 'map' }),
    enqueue('grade-assignment', 'a', 3),
    tutor('map', 'fast'),
    tutor('preview', 'deep'),
    tutor('preview', 'deep'),
  ])
  const numbers = jobs.map((job) => loadJobs().findIndex(({ id }) => id === job.id))
  expect(numbers).toEqual([0, 0, 0, 1, 2, 3, 3])
  await running(jobs[0]!)
  // `pending` counts the running job too, hence 4, while `ids` holds just the three that wait. The
  // tutor job for the map has the running one and the check before it, so its position is 2.
  expect(queueSnapshot()).toEqual({
    running: jobs[0]!.id,
    pending: 4,
    ids: loadJobs()
      .slice(1)
      .map(({ id }) => id),
  })
  expect(queuePosition(loadJobs(), jobs[0]!.id)).toBe(0)
  expect(queuePosition(loadJobs(), jobs[4]!.id)).toBe(2)
  expect(await clearQueued()).toBe(3)
  expect(await clearQueued()).toBe(0)
})

test('cancelling ends the running job as cancelled and takes a waiting one out', async () => {
  work.a = untilStopped
  const a = await enqueue('grade-assignment', 'a', 2)
  const b = await enqueue('analyze-assignment', 'b')
  await running(a)
  expect(getAssignment('a')?.analysisStatus).toBe('running')
  expect(await cancel(b.id)).toBe(true)
  // A waiting job is removed outright and leaves no failed row. The windows still hear of an end,
  // so that a card can stop waiting.
  expect(jobOf(b.id)).toBeUndefined()
  expect(eventsOf(b.id).at(-1)).toEqual({ type: 'job-end', id: b.id, status: 'failed', error: '已取消' })
  expect([await retry(a.id), await cancel('nobody')]).toEqual([false, false])
  expect(await cancel(a.id)).toBe(true)
  await idle()
  expect(settledAs(a.id)).toMatchObject({ status: 'failed', error: '已取消' })
  // `noteFailure` puts a stopped assignment back to "pending" and returns before it writes to the
  // operation log.
  expect(getAssignment('a')?.analysisStatus).toBe('pending')
  // Stopping is no failure in the record of work.
  expect(loadOpLog().map(({ action }) => action)).not.toContain('lecture.report')
  expect(await cancel(a.id)).toBe(false)
})

test('a retried job takes its old place before newer ones', async () => {
  // An error without text must still give the pupil a reason, here the general one.
  work.a = () => Promise.reject(new Error(''))
  const a = await enqueue('analyze-assignment', 'a', 5)
  await idle()
  expect(jobOf(a.id)?.error).toBe('未知原因')
  work.b = untilStopped
  const b = await enqueue('analyze-assignment', 'b')
  await running(b)
  const c = await enqueue('analyze-assignment', 'c')
  delete work.a
  // The first call turns the row to "queued", so the second no longer finds a failed job and
  // answers false. The row itself is never moved, which is why "a" runs before the newer "c".
  expect(await Promise.all([retry(a.id), retry(a.id)])).toEqual([true, false])
  expect(settledAs(a.id)).toEqual({
    status: 'queued',
    progress: { done: 0, total: 5, label: '等待重新开始' },
  })
  await cancel(b.id)
  await idle()
  expect(order).toEqual(['a', 'b', 'a', 'c'])
  expect(jobOf(c.id)?.status).toBe('done')
})

test('what is left of a failed run can neither write nor show anything', async () => {
  let left!: JobContext
  work.a = (ctx) => {
    left = ctx
    throw new Error('第二张照片坏了')
  }
  const a = await enqueue('analyze-assignment', 'a', 2)
  await idle()
  const seen = eventsOf(a.id).length
  left.progress(1, 2, '分析·读图 1/2')
  left.block('content')
  left.stream('迟到的字')
  // `executeJob` aborts the run's own signal as soon as the run settles, also after a failure, so
  // requests still open in it are told to stop.
  expect(left.signal.aborted).toBe(true)
  expect(eventsOf(a.id)).toHaveLength(seen)
  expect(jobOf(a.id)?.progress.label).toBe('第二张照片坏了')
})

test('whoever reads the jobs while one is silent finds its last report', async () => {
  work.a = (ctx) => {
    ctx.progress(1, 9, '分析·读图 1/2')
    // No report comes after this one, so the stored job has to catch up without another call from
    // the run.
    ctx.progress(2, 9, '分析·读图 2/2')
    return untilStopped(ctx)
  }
  const a = await enqueue('analyze-assignment', 'a')
  await until(() => expect(jobOf(a.id)?.progress).toEqual({ done: 2, total: 9, label: '分析·读图 2/2' }))
})

test('deleting an assignment stops its running job at the next sign of life', async () => {
  work.a = async (ctx) => {
    // The listener must stand before the report below aborts the signal. Added afterwards it would
    // never fire, and the run would hang.
    const stopped = untilStopped(ctx)
    await removeAssignment('a')
    ctx.progress(1, 2, '分析·读图 1/2')
    await stopped
  }
  const a = await enqueue('analyze-assignment', 'a', 2)
  await idle()
  expect(eventsOf(a.id).at(-1)).toMatchObject({ type: 'job-end', error: '已取消' })
  expect([jobOf(a.id), getAssignment('a')]).toEqual([undefined, null])
  // `enqueue` doesn't ask whether the assignment exists. The job is stored and fails once
  // `executeJob` finds nothing under its id.
  const gone = await enqueue('analyze-assignment', 'a')
  await idle()
  expect(jobOf(gone.id)?.error).toBe('这份作业已经不存在了（可能被删除）')
})

test('while the data is replaced nothing runs, and what was interrupted begins anew', async () => {
  work.a = untilStopped
  const a = await enqueue('analyze-assignment', 'a')
  await running(a)
  await holdQueue('正在导入备份')
  // An interrupted job gets no end in the store. Its row still says "running", which marks it as
  // work to begin anew.
  expect([queueSnapshot().running, jobOf(a.id)?.status]).toEqual([null, 'running'])
  // Storing a job wakes the queue even while it is held. That round resets the stale row of "a" to
  // "queued" but is given no jobs, so neither begins.
  const b = await enqueue('analyze-assignment', 'b')
  await until(() => expect(jobOf(a.id)?.status).toBe('queued'))
  expect(order).toEqual(['a'])
  work = {}
  releaseQueue()
  await idle()
  expect(order).toEqual(['a', 'a', 'b'])
  expect([a, b].map(({ id }) => jobOf(id)?.status)).toEqual(['done', 'done'])
})

test('a job that takes too long is stopped', async () => {
  // `setImmediate` stays real, so the loops below can let pending work proceed while the clock
  // stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    work.a = untilStopped
    const a = await enqueue('analyze-assignment', 'a')
    while (!order.includes('a')) await new Promise(setImmediate)
    // One millisecond before the limit the operation is still open; the next one ends it with the
    // timeout text in place of "fetch failed".
    vi.advanceTimersByTime(JOB_HARD_TIMEOUT_MS - 1)
    expect(ops.analysisSize).toBe(1)
    vi.advanceTimersByTime(1)
    while (queueSnapshot().running) await new Promise(setImmediate)
    expect(jobOf(a.id)?.error).toBe('本次分析耗时过久，已自动停止；可以稍后重试')
  } finally {
    vi.useRealTimers()
  }
})

// The key is asked for before the assignment is marked, so "a" keeps its "done". "b" was left
// running by the very job that now fails and becomes "failed"; "c" names another job and isn't
// touched.
test('without a key every job fails, and only what a killed run left behind changes', async () => {
  bed.configure({ llmApiKey: '' })
  await addAssignment('a', { analysisStatus: 'done' })
  await addAssignment('b', { analysisStatus: 'running', jobId: 'killed' })
  await addAssignment('c', { analysisStatus: 'running', jobId: 'other' })
  const a = await enqueue('analyze-assignment', 'a')
  await idle()
  // Put straight into the table as running, as a killed process leaves it. `startQueue` then
  // resets it to "queued" and it runs into the missing key.
  const killed = { ...jobOf(a.id)!, id: 'killed', targetId: 'b', status: 'running' as const }
  await patchJob(a.id, { status: 'done' })
  await enqueueJob(killed)
  await enqueueJob({ ...killed, id: 'next', targetId: 'c' })
  startQueue()
  await idle()
  expect(loadJobs().map(({ error }) => error)).toEqual(
    Array(3).fill('未配置火山方舟 API Key，请先在"设置"中填写并保存'),
  )
  expect(['a', 'b', 'c'].map((id) => getAssignment(id)?.analysisStatus)).toEqual([
    'done',
    'failed',
    'running',
  ])
})

test('a killed run that is taken out of the queue leaves no assignment running', async () => {
  work.a = untilStopped
  const a = await enqueue('analyze-assignment', 'a')
  await running(a)
  await addAssignment('b', { analysisStatus: 'running', jobId: 'killed' })
  // `a` is the job as `enqueue` answered it, still "queued", so the copy waits and can be cleared
  // while the real one runs.
  await enqueueJob({ ...a, id: 'killed', targetId: 'b' })
  await clearQueued()
  expect(getAssignment('b')?.analysisStatus).toBe('pending')
})

test('a job whose end can’t be written runs again once the disk is back', async () => {
  const table = path.join(bed.dir, 'jobs', 'index.json')
  // A directory in place of the table makes the write of the job's end fail, though the work
  // itself succeeded.
  work.a = () => {
    fs.renameSync(table, `${table}.away`)
    fs.mkdirSync(table)
  }
  const a = await enqueue('analyze-assignment', 'a', 3)
  await until(() => expect([order, ops.analysisSize]).toEqual([['a'], 0]))
  fs.rmdirSync(table)
  fs.renameSync(`${table}.away`, table)
  expect(jobOf(a.id)?.status).toBe('running')
  delete work.a
  // The old row is found and answered again. `enqueue` starts the queue for a reused job too, and
  // the new round resets the stale row before it runs.
  expect((await enqueue('analyze-assignment', 'a', 3)).id).toBe(a.id)
  await idle()
  expect(jobOf(a.id)?.status).toBe('done')
})

test('work that is asked for together with new homework fails with it when the disk refuses that', async () => {
  const table = path.join(bed.dir, 'assignments', 'index.json')
  // Stands in the way of every write.
  fs.mkdirSync(`${table}.tmp`)
  // Neither call is awaited before the other, so the homework and its job are written together and
  // are refused together. Nothing of them may stay in memory either.
  const asked = [addAssignment('new'), enqueue('analyze-assignment', 'new')]
  expect((await Promise.allSettled(asked)).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect([getAssignment('new'), loadJobs(), order]).toEqual([null, [], []])
  fs.rmdirSync(`${table}.tmp`)
  await Promise.all([addAssignment('new'), enqueue('analyze-assignment', 'new')])
  await idle()
  expect(order).toEqual(['new'])
})

// A tutor job without meta counts as the fast map, and an unknown kind as an analysis, just as
// `runOf` chooses its work.
test.each([
  [{ kind: 'tutor', meta: { pane: 'lesson', mode: 'deep' } }, 'lecture.deep'],
  [{ kind: 'tutor', meta: { pane: 'lesson', mode: 'fast' } }, 'lecture.wrong'],
  [{ kind: 'tutor' }, 'map.fast'],
  [{ kind: 'grade-assignment' }, 'lecture.report'],
  [{ kind: 'something-newer' }, 'analyze.all'],
])('the failure of %o is logged as %s', (job, action) => expect(failedAction(job as Job)).toBe(action))

// A text of exactly 120 characters is left whole, and one of spaces alone counts as no text.
test.each([
  [new Error(' 断网 '), '断网'],
  [{ message: '  ' }, '未知原因'],
  ['字'.repeat(120), '字'.repeat(120)],
  [undefined, '未知原因'],
])('the short text of %o', (error, text) => expect(shortError(error)).toBe(text))

test('a job that an import brought as running goes on once the queue is free', async () => {
  work.a = untilStopped
  const a = await enqueue('analyze-assignment', 'a')
  await running(a)
  await enqueueJob({ ...jobOf(a.id)!, id: 'imported', targetId: 'b' })
  // Does nothing by itself, since the queue is already draining. When "a" ends, the loop in
  // `drainOnce` still counts the imported row, resets it and runs it in another round.
  startQueue()
  await cancel(a.id)
  await idle()
  expect([order, jobOf('imported')?.status]).toEqual([['a', 'b'], 'done'])
})

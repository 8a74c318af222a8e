/*
 * Checks what becomes of work that is asked for while the same homework already has a job. The
 * fake run notes its meta in `begun` and then hangs until the test calls `end` or the signal
 * aborts, so a test decides what arrives during a job and how that job ends. Requests go through
 * the real queue, which keeps them in the job's `next` and looks at them again at the end. The
 * order in `begun` and the stored jobs show what followed.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Job, JobKind, JobMeta } from '../../common/records/job'
import { getAssignment, patchAssignment, removeAssignment } from '../store/assignments'
import { loadJobs } from '../store/jobs'
import { registerJobs, type JobRun } from './kinds'
import { cancel, enqueue, holdQueue, releaseQueue, retry } from './queue'
import { addAssignment, idle, openTestBed, until } from './testBed'

const READING: JobMeta = { contentOnly: true }
/**
 * Differs from `LIST` in its items alone. Metas are compared as JSON, so the two stand as separate
 * promises.
 */
const MAP: JobMeta = { regenPane: 'map', regenItems: { brief: true } }
const LIST: JobMeta = { regenPane: 'map', regenItems: { list: true } }
const LECTURE: JobMeta = { pane: 'lesson', mode: 'fast' }

/** What has begun, in its order. */
let begun: (JobMeta | undefined)[]
/** Ends the job that runs, which otherwise works on. */
let end: (error?: Error) => void
/**
 * The photos as they were when the latest run began. `storeReading` saves them as read, so a photo
 * added later remains unread.
 */
let seen: { names: string[]; texts: string[] }
const run: JobRun = async (_client, _settings, { images }, { signal }, { meta }) => {
  begun.push(meta)
  seen = { names: images.before, texts: images.before }
  await new Promise<void>((resolve, reject) => {
    end = (error) => (error ? reject(error) : resolve())
    // Lets `cancel` and `holdQueue` end a run that would otherwise hang. After a normal end the
    // late rejection changes nothing.
    signal.addEventListener('abort', () => reject(new Error('aborted')))
  })
}

beforeEach(async () => {
  await openTestBed()
  begun = []
  registerJobs({ 'analyze-assignment': run, 'grade-assignment': run, tutor: run })
  await addAssignment('a', { images: { before: ['1.jpg'], after: [] } })
})

const hasBegun = (...works: (JobMeta | undefined)[]) => until(() => expect(begun).toEqual(works))
/**
 * Fits the first job of a test, since it waits for exactly one entry in `begun`.
 */
async function start(kind: JobKind, meta?: JobMeta): Promise<Job> {
  const job = await enqueue(kind, 'a', 1, meta)
  await until(() => expect(begun).toHaveLength(1))
  return job
}
const ask = (meta: JobMeta, kind: JobKind = 'analyze-assignment') => enqueue(kind, 'a', 2, meta)
const storeReading = () => patchAssignment('a', { transcripts: seen })
const active = () => loadJobs().filter(({ status }) => status === 'queued' || status === 'running')

test('what is asked for during other work follows it once, one job at a time, a reading first', async () => {
  const reading = await start('analyze-assignment', READING)
  // The running reading gathers three promises, MAP, LIST and READING. The second MAP equals one
  // that is there, while READING is kept because the run took its photo list before this request.
  for (const meta of [MAP, LIST, MAP, READING]) expect((await ask(meta)).id).toBe(reading.id)
  expect(active()).toHaveLength(1)
  await storeReading()
  await patchAssignment('a', { images: { before: ['1.jpg', '2.jpg'], after: [] } })
  end()
  // The second photo is unread, so the promised reading is due and sorted before MAP and LIST. It
  // becomes the new job, and the other two are promised to it in turn.
  await hasBegun(READING, READING)
  expect(active()).toHaveLength(1)
  await storeReading()
  end()
  await hasBegun(READING, READING, MAP)
  end()
  await hasBegun(READING, READING, MAP, LIST)
  end()
  await idle()
  expect(loadJobs().map(({ status, next }) => [status, next])).toEqual(Array(4).fill(['done', undefined]))
})

test('photos that a running reading has seen are not read again', async () => {
  await start('analyze-assignment', READING)
  await ask(READING)
  await storeReading()
  end()
  await idle()
  expect(begun).toEqual([READING])
})

// The stored content is what lets MAP follow the failed reading here; without any text it would be
// held back.
test('it survives the end of the application, and a failure of the work before it', async () => {
  await patchAssignment('a', { content: '已经有的题目' })
  await start('analyze-assignment', READING)
  await ask(MAP)
  await holdQueue('退出')
  releaseQueue()
  await hasBegun(READING, READING)
  end(new Error('HTTP 503'))
  await hasBegun(READING, READING, MAP)
  end()
  await idle()
})

// The failed job keeps MAP in `next`, and `retry` takes away only its error, so the promise is
// still there when the second reading succeeds.
test('what needs the text waits until a reading that failed has been tried again', async () => {
  const { id } = await start('analyze-assignment', READING)
  await ask(MAP)
  end(new Error('HTTP 503'))
  await idle()
  expect(begun).toEqual([READING])
  await retry(id)
  await hasBegun(READING, READING)
  await storeReading()
  end()
  await hasBegun(READING, READING, MAP)
  end()
  await idle()
})

// Each way leaves `afterJob` with nothing to go on: the first ends the job with the cancelled
// error, the second leaves no homework to work on.
test.each<[string, (job: Job) => Promise<unknown>]>([
  ['the pupil stops the work', ({ id }) => cancel(id)],
  ['the homework is deleted', () => removeAssignment('a').then(() => end())],
])('it is dropped when %s', async (_, stop) => {
  const job = await start('analyze-assignment', READING)
  await ask(MAP)
  await stop(job)
  await idle()
  expect(begun).toEqual([READING])
})

// The lecture is of another kind than the check, yet is promised to it. It needs a check that
// ended as done, a report, and a photo list that isn't empty, so the failure at first only keeps
// it.
test('a lecture on the mistakes waits for the check, also for one that is tried again', async () => {
  const check = await start('grade-assignment')
  expect((await ask(LECTURE, 'tutor')).id).toBe(check.id)
  end(new Error('HTTP 503'))
  await idle()
  expect(begun).toEqual([undefined])
  await retry(check.id)
  await hasBegun(undefined, undefined)
  await patchAssignment('a', { board: { lectureReport: '<h2>第 1 题</h2>', lecturePhotos: ['9.jpg'] } })
  end()
  await hasBegun(undefined, undefined, LECTURE)
  end()
  await idle()
  expect(getAssignment('a')?.board?.lectureReport).toBeTruthy()
})

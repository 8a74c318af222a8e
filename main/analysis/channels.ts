import type { JobMeta } from '../../common/records/job'
import { runAnalyze } from './analyze'
import { runGrade } from './grade'
import { runTutor } from './tutor'
import { handle, handleRead } from '../ipc/handle'
import { registerJobs, type JobRuns } from '../jobs/kinds'
import { cancel, clearQueued, enqueue, queueSnapshot, retry } from '../jobs/queue'

const RUNS: JobRuns = {
  'analyze-assignment': runAnalyze,
  'grade-assignment': runGrade,
  tutor: runTutor,
}

/** Binds the entries to the queue; each answers as soon as the job is stored. */
export function registerJobChannels(): void {
  registerJobs(RUNS)

  handle('job:analyze', (_from, id, photos, force, contentOnly, preserveContent) => {
    const meta: JobMeta = {
      ...(force && { force }),
      ...(contentOnly && { contentOnly }),
      ...(preserveContent && { preserveContent }),
    }
    return enqueue('analyze-assignment', id, (photos ?? 0) + 1, Object.keys(meta).length ? meta : undefined)
  })
  handle('job:regen-pane', (_from, id, pane, items) =>
    enqueue('analyze-assignment', id, 2, { regenPane: pane, ...(items && { regenItems: items }) }),
  )
  handle('job:practice', (_from, id, pane) => enqueue('analyze-assignment', id, 1, { practicePane: pane }))
  handle('job:grade', (_from, id, photos, force) =>
    enqueue('grade-assignment', id, (photos ?? 0) + 1, force ? { force } : undefined),
  )
  handle('job:tutor', (_from, id, pane, mode) => enqueue('tutor', id, 1, { pane, mode }))

  handle('job:cancel', (_from, id) => cancel(id))
  handle('job:retry', (_from, id) => retry(id))
  handle('job:clear-queued', () => clearQueued())
  handleRead('job:snapshot', () => queueSnapshot())
}

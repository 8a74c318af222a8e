import type { JobMeta } from '../../common/records/job'
import { runAnalyze } from './analyze'
import { runGrade } from './grade'
import { runTutor } from './tutor'
import { handleRead, handleRecords } from '../ipc/handle'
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

  handleRecords('job:analyze', (_from, id, photos, force, contentOnly, preserveContent) => {
    const meta: JobMeta = {
      ...(force && { force }),
      ...(contentOnly && { contentOnly }),
      ...(preserveContent && { preserveContent }),
    }
    return enqueue('analyze-assignment', id, (photos ?? 0) + 1, Object.keys(meta).length ? meta : undefined)
  })
  handleRecords('job:regen-pane', (_from, id, pane, items) =>
    enqueue('analyze-assignment', id, 2, { regenPane: pane, ...(items && { regenItems: items }) }),
  )
  handleRecords('job:practice', (_from, id, pane) =>
    enqueue('analyze-assignment', id, 1, { practicePane: pane }),
  )
  handleRecords('job:grade', (_from, id, photos, force) =>
    enqueue('grade-assignment', id, (photos ?? 0) + 1, force ? { force } : undefined),
  )
  handleRecords('job:tutor', (_from, id, pane, mode) => enqueue('tutor', id, 1, { pane, mode }))

  handleRecords('job:cancel', (_from, id) => cancel(id))
  handleRecords('job:retry', (_from, id) => retry(id))
  handleRecords('job:clear-queued', () => clearQueued())
  handleRead('job:snapshot', () => queueSnapshot())
}

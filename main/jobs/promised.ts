import { hasReport } from '../../common/assignment/checked'
import { rewritesContent } from '../../common/assignment/plan'
import { isLeftUnread } from '../../common/assignment/unread'
import type { Assignment } from '../../common/records/assignment'
import { CANCELLED, type Job, type PromisedWork } from '../../common/records/job'

/**
 * A homework has one job of a kind at a time. What is asked for meanwhile stands with that job as promised, and is
 * looked at again when it has ended.
 */

const isEqual = (a: object | undefined, b: object | undefined) =>
  JSON.stringify(a ?? {}) === JSON.stringify(b ?? {})

/** Whether a job does all that is asked for. */
function does(job: Job, asked: PromisedWork): boolean {
  if (job.kind !== asked.kind) return false
  if (job.kind !== 'analyze-assignment' || isEqual(job.meta, asked.meta)) return true
  const readsOnly = !!job.meta?.contentOnly && !asked.meta?.contentOnly
  return rewritesContent(job) && rewritesContent(asked) && !readsOnly
}

/** The job with what it leaves to be done. A reading that runs took its list of photos at its start. */
export function promising(job: Job, asked: PromisedWork): Job {
  const { next = [] } = job
  const isCovered = does(job, asked) && (job.status === 'queued' || !rewritesContent(asked))
  return isCovered || next.some((one) => isEqual(one, asked)) ? job : { ...job, next: [...next, asked] }
}

/** Whether promised work is still to be done, now that the job has ended. */
function isDue(asked: PromisedWork, ended: Job, homework: Assignment): boolean {
  if (asked.kind === 'tutor') {
    // The lecture is about the new report. A check that failed half-way leaves the pages that it came to.
    const { board } = homework
    return ended.status === 'done' && hasReport(board) && board.lecturePhotos?.length !== 0
  }
  // Nothing can be made of a text that never came; why it didn't is what the card says.
  const isTextMissing = ended.status === 'failed' && !rewritesContent(asked) && !homework.content?.trim()
  return !isTextMissing && (!does(ended, asked) || isLeftUnread(homework))
}

/**
 * What follows a job that has ended, and what a failed one keeps for when it is tried again. Whoever stops a job wants
 * nothing of it.
 */
export function afterJob(
  ended: Job,
  homework: Assignment | undefined,
): { due: PromisedWork[]; left: PromisedWork[] } {
  if (!ended.next || !homework || ended.error === CANCELLED) return { due: [], left: [] }
  const due = ended.next.filter((asked) => isDue(asked, ended, homework))
  return {
    // A text is read before anything is made of it.
    due: [...due].sort((a, b) => Number(rewritesContent(b)) - Number(rewritesContent(a))),
    left: ended.status === 'failed' ? ended.next.filter((asked) => !due.includes(asked)) : [],
  }
}

/** What was asked to be generated and is not under way yet, for the buttons that start it. */
import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { currentJobs, useJobs } from '../window/jobs'
import { isJobActive } from '../assignment/display'
import { useWorkOn, type Product } from '../assignment/products'

type Request = { id: string; pane: 'map' | 'lesson'; sent: boolean }

const useRequests = create<{ list: readonly Request[] }>(() => ({ list: [] }))

/** A request that was sent can only be waiting while the assignment has work that goes before it. */
function dropSettled(jobs: readonly Job[]) {
  const works = ({ id }: Request) => jobs.some((job) => job.targetId === id && isJobActive(job))
  const { list } = useRequests.getState()
  const left = list.filter((request) => !request.sent || works(request))
  if (left.length < list.length) useRequests.setState({ list: left })
}
useJobs.subscribe(({ jobs }) => dropSettled(jobs))

/** `run` ends when the job list is up to date, and answers false when nothing was started. */
export async function request(
  id: string,
  pane: Request['pane'],
  run: () => Promise<boolean | void>,
): Promise<void> {
  const sending: Request = { id, pane, sent: false }
  const replace = (by: Request[]) =>
    useRequests.setState(({ list }) => ({ list: [...list.filter((one) => one !== sending), ...by] }))
  replace([sending])
  let started: boolean | void = false
  try {
    started = await run()
  } finally {
    replace(started === false ? [] : [{ ...sending, sent: true }])
    dropSettled(currentJobs())
  }
}

const MADE: Readonly<Record<Request['pane'], readonly Product[]>> = {
  map: ['map', 'preview', 'practice'],
  lesson: ['report', 'lessonScript'],
}

export function usePaneBusy(assignment: Assignment, pane: Request['pane']): boolean {
  const { id } = assignment
  const requested = useRequests(({ list }) => list.some((one) => one.id === id && one.pane === pane))
  const works = useWorkOn(assignment, ...MADE[pane])
  return requested || !!works
}

/** What background work makes for its homework. Whoever says that something comes, or waits for it, asks here. */
import { planAnalysis, rewritesContent } from '../../common/assignment/plan'
import { resolveAutoExec } from '../../common/assignment/types'
import type { Assignment, TutorPane } from '../../common/records/assignment'
import type { Job, JobKind } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import { currentJobs, useJobs } from '../window/jobs'
import { currentSettings } from '../window/settings'
import { isJobActive } from './display'

export type Product = 'content' | 'map' | 'preview' | 'practice' | 'report' | `${TutorPane}Script`

type Switched = Pick<Assignment, 'images' | 'autoExec'>
type Settings = Pick<AppSettings, 'autoExec'> | undefined
type Work = Pick<Job, 'kind' | 'meta'>

const PRODUCTS: Readonly<
  Record<JobKind, (job: Work, homework: Switched, settings: Settings) => readonly (Product | false)[]>
> = {
  'analyze-assignment': (job, homework, settings) => {
    const { mapBrief, previewBrief, practiceMap, practicePreview } = planAnalysis(
      job.meta,
      homework,
      settings,
    ).switches
    return [
      rewritesContent(job) && 'content',
      mapBrief && 'map',
      previewBrief && 'preview',
      (practiceMap || practicePreview) && 'practice',
    ]
  },
  'grade-assignment': ({ meta }, homework, settings) => [
    (meta?.force || resolveAutoExec(homework, settings).lectureReport) && 'report',
  ],
  tutor: ({ meta }) => [`${(meta?.pane ?? 'map') as TutorPane}Script`],
}

const makesItself = (
  job: Work,
  homework: Switched,
  wanted: readonly Product[],
  settings: Settings,
): boolean => {
  // Whatever this version doesn't know is done as an analysis.
  const kind = Object.hasOwn(PRODUCTS, job.kind) ? job.kind : 'analyze-assignment'
  return PRODUCTS[kind](job, homework, settings).some((made) => made && wanted.includes(made))
}

/** Itself, or by what is promised to follow it. */
export const makes = (
  job: Job,
  homework: Switched,
  wanted: readonly Product[],
  settings: Settings = currentSettings(),
): boolean => [job, ...(job.next ?? [])].some((work) => makesItself(work, homework, wanted, settings))

type Homework = Switched & Pick<Assignment, 'id'>

/** The job that makes one of these, or will; one that runs comes first. */
export function workOn(jobs: readonly Job[], homework: Homework, ...wanted: Product[]): Job | undefined {
  const works = jobs.filter(
    (job) => job.targetId === homework.id && isJobActive(job) && makes(job, homework, wanted),
  )
  return works.find(({ status }) => status === 'running') ?? works[0]
}

/** Whether the answers are being checked, or will be. */
export const isBeingChecked = (homework: Homework): boolean => !!workOn(currentJobs(), homework, 'report')

/** How far that work is; nothing where there is none. */
export const useWorkOn = (homework: Homework, ...wanted: Product[]): 'queued' | 'running' | undefined =>
  useJobs(({ jobs }) => {
    const job = workOn(jobs, homework, ...wanted)
    const isUnderWay = job?.status === 'running' && makesItself(job, homework, wanted, currentSettings())
    return job && (isUnderWay ? 'running' : 'queued')
  })
